import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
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

/** Leaves all else in the profile as it is. One that a browser still holds has its turn at the next try. */
export function setPreferences(profileDirectory: string): void {
  if (isHeldBySingletonLock(profileDirectory)) return;
  const file = join(profileDirectory, 'Default', 'Preferences');
  const wanted = merge(readPreferences(file), PREFERENCES);
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(`${file}.new`, JSON.stringify(wanted), { mode: 0o600 });
  renameSync(`${file}.new`, file);
}

/** The browser would begin anew with a broken file too. */
function readPreferences(file: string): unknown {
  if (!existsSync(file)) return undefined;
  const text = readFileSync(file, 'utf8');
  try {
    // Earlier versions turned the spelling off. Only without the whole entry does the browser choose a dictionary itself.
    return JSON.parse(text, (key, value) =>
      key === 'spellcheck' && `${value?.dictionaries ?? 'none'}` === 'none' ? undefined : value,
    );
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
