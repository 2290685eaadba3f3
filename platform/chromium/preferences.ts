import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { isHeldBySingletonLock } from '../linux/singletonLock';

/**
 * A browser's offers to translate, fill in or save, and its list of downloads, have no place in an application's window.
 * Nor may it ask its maker whether a password has leaked or why a page failed, or the network for hosts ahead of time.
 */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_leak_detection: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  download_bubble: { partial_view_enabled: false },
  alternate_error_pages: { enabled: false },
  net: { network_prediction_options: 2 },
};

/** Otherwise the browser fetches a dictionary from its maker as soon as somebody writes, even with the check off. */
const NO_SPELLING = { spellcheck: { dictionaries: ['none'], blocked_dictionaries: ['none'] } };

/** Leaves all else in the profile as it is. One that a browser still holds has its turn at the next try. */
export function setPreferences(profileDirectory: string): void {
  if (isHeldBySingletonLock(profileDirectory)) return;
  const file = join(profileDirectory, 'Default', 'Preferences');
  const stored = readPreferences(file);
  const wanted = merge(stored, hasDictionary(profileDirectory) ? PREFERENCES : { ...PREFERENCES, ...NO_SPELLING });
  if (isDeepStrictEqual(stored, wanted)) return;
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(`${file}.new`, JSON.stringify(wanted), { mode: 0o600 });
  renameSync(`${file}.new`, file);
}

/** Whoever has one from an earlier version keeps it. */
function hasDictionary(profileDirectory: string): boolean {
  const directory = join(profileDirectory, 'Dictionaries');
  return existsSync(directory) && readdirSync(directory).some((name) => name.endsWith('.bdic'));
}

/** The browser would begin anew with a broken file too. */
function readPreferences(file: string): unknown {
  if (!existsSync(file)) return undefined;
  const text = readFileSync(file, 'utf8');
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function merge(stored: unknown, wanted: object): object {
  const merged: Record<string, unknown> = isRecord(stored) ? { ...stored } : {};
  for (const [name, value] of Object.entries(wanted)) {
    merged[name] = isRecord(value) ? merge(merged[name], value) : value;
  }
  return merged;
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
