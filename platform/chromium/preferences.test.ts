/*
 * Runs setPreferences on throwaway profiles and reads the Preferences file back from disk. The
 * cases cover a missing file, a broken one, stored entries that must survive the merge, and a
 * profile that is locked.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { setPreferences } from './preferences';

function makeProfile(preferences?: string) {
  const directory = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(directory, { recursive: true }));
  const file = join(directory, 'Default/Preferences');
  mkdirSync(join(directory, 'Default'));
  if (preferences !== undefined) writeFileSync(file, preferences);
  return { directory, read: () => JSON.parse(readFileSync(file, 'utf8')) };
}

test.each([
  ['a new profile', undefined, {}],
  ['a broken file', '{"profile":{"na', {}],
  [
    'a profile of an earlier version, which gets its spelling back and keeps all else',
    '{"profile":{"name":"Ann","password_manager_leak_detection":true},"spellcheck":{"dictionaries":["none"]},"zoom":[1.5]}',
    { profile: { name: 'Ann' }, zoom: [1.5] },
  ],
  [
    'a profile with a chosen language',
    '{"spellcheck":{"dictionaries":["de"]}}',
    { spellcheck: { dictionaries: ['de'] } },
  ],
  ['a profile that has no dictionaries since the last version', '{"spellcheck":{"dictionary":""}}', {}],
])('the browser is told whom not to ask in %s', (_, preferences, kept) => {
  const { directory, read } = makeProfile(preferences);
  setPreferences(directory);
  expect(read()).toMatchObject({ profile: { password_manager_leak_detection: false } });
  expect(read()).toMatchObject(kept);
  // toMatchObject overlooks surplus entries, so this line is what proves the removal: where `kept`
  // names no spellcheck, the entry must be gone altogether.
  expect(read().spellcheck).toEqual(Object(kept).spellcheck);
});

test('a profile that a browser still holds is left to it', () => {
  const { directory, read } = makeProfile('{}');
  // The link names this host and a process that is surely running, the test's own, so the lock
  // counts as held.
  symlinkSync(`${hostname()}-${process.pid}`, join(directory, 'SingletonLock'));
  setPreferences(directory);
  // Still the bare object from above: setPreferences returned before it merged anything.
  expect(read()).toEqual({});
});
