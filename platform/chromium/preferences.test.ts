import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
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
  return { directory, file, read: () => JSON.parse(readFileSync(file, 'utf8')) };
}

const quiet = {
  profile: { password_manager_leak_detection: false },
  spellcheck: { dictionaries: ['none'], blocked_dictionaries: ['none'] },
};

test.each([
  ['a new profile', undefined, {}],
  ['a broken file', '{"profile":{"na', {}],
  [
    'a profile of an earlier version, of which all else stays',
    '{"profile":{"name":"Ann","password_manager_leak_detection":true},"spellcheck":{"dictionaries":["en-US"]},"zoom":[1.5]}',
    { profile: { name: 'Ann' }, zoom: [1.5] },
  ],
])('the browser is told whom not to ask in %s', (_, preferences, kept) => {
  const { directory, file, read } = makeProfile(preferences);
  setPreferences(directory);
  expect(read()).toMatchObject(quiet);
  expect(read()).toMatchObject(kept);

  const { ino } = statSync(file);
  setPreferences(directory);
  expect(statSync(file).ino).toBe(ino);
});

test('a dictionary that is already there stays in use', () => {
  const { directory, read } = makeProfile('{"spellcheck":{"dictionaries":["en-US"]}}');
  mkdirSync(join(directory, 'Dictionaries'));
  writeFileSync(join(directory, 'Dictionaries/en-US-10-1.bdic'), '');
  setPreferences(directory);
  expect(read()).toMatchObject({ ...quiet, spellcheck: { dictionaries: ['en-US'] } });
});

test('a profile that a browser still holds is left to it', () => {
  const { directory, read } = makeProfile('{}');
  symlinkSync(`${hostname()}-${process.pid}`, join(directory, 'SingletonLock'));
  setPreferences(directory);
  expect(read()).toEqual({});
});
