/*
 * Checks how installed npm packages are recognised and how system packages get installed. The
 * first tests compare two lists written into a temporary folder. The last one points PATH at a
 * folder of fake apt scripts, so the real package manager is not run.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { hasPackages, installSystemPackages } from './install.js';

/**
 * `other-system` is in none of the installed lists below, yet the first row passes because it is
 * optional; `b` is marked as dev and must still be present.
 */
const LOCKED = {
  '': { version: '1.19.0' },
  'node_modules/a': { version: '2.0.0' },
  'node_modules/b': { version: '1.0.0', dev: true },
  'node_modules/other-system': { version: '1.0.0', optional: true },
};
const [a, b] = [{ version: '2.0.0' }, { version: '1.0.0' }];

test.for([
  ['all that this system needs', { 'node_modules/a': a, 'node_modules/b': b }, true],
  ['an old version', { 'node_modules/a': { version: '1.9.0' }, 'node_modules/b': b }, false],
  ['nothing that only developers need', { 'node_modules/a': a }, false],
  ['nothing', undefined, false],
] as const)('a folder into which npm has put %s', ([, packages, isEnough]) => {
  const folder = mkdtempSync(join(tmpdir(), 'install-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, 'node_modules'));
  writeFileSync(join(folder, 'package-lock.json'), JSON.stringify({ packages: LOCKED }));
  // Without this list `hasPackages` answers false before it reads the lock file.
  if (packages) writeFileSync(join(folder, 'node_modules/.package-lock.json'), JSON.stringify({ packages }));
  expect(hasPackages(folder)).toBe(isEnough);
});

test('a name that apt does not know keeps nothing else from being installed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'apt-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The fake `apt-get` fails if chromium is among its arguments; otherwise `install` copies the
  // script itself to `ffmpeg`, so that a program of that name exists. `/bin/cp` is a full path
  // because PATH will hold nothing but this folder.
  const scripts = {
    // Of a name that only other packages mention it shows nothing, and calls that a success.
    'apt-cache': '[ "$2" = chromium ] || echo "Package: $2"',
    'apt-get': `case "$*" in *chromium*) exit 100;; install*) /bin/cp "$0" '${folder}/ffmpeg';; esac`,
  };
  for (const [name, script] of Object.entries(scripts)) {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  }
  vi.stubEnv('PATH', folder);
  vi.stubEnv('ZUNO_BROWSER', undefined);
  // Installing is tried only as root, with `apt-get` to be found.
  vi.spyOn(process, 'getuid').mockReturnValue(0);

  // The list no longer names the other one.
  await expect(installSystemPackages(['chromium', 'ffmpeg'])).rejects.toThrow('apt-get install chromium (on Ubuntu');
});
