/*
 * Checks two program finders against the same folders: a browser whose link resolves to a file
 * called snap must be skipped, and the search must go on to the next folder of PATH.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { findProgram as findForDesktop } from '@platform/linux/programs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findProgram } from './run.js';

test.for([
  ['the commands', findProgram],
  ['the shell', findForDesktop],
] as const)('a browser that is a snap is passed over by %s', ([, find]) => {
  const folder = mkdtempSync(join(tmpdir(), 'programs-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [snaps, others] = [join(folder, 'snap/bin'), join(folder, 'bin')];
  for (const path of [snaps, others]) mkdirSync(path, { recursive: true });
  // The finder in run.js takes only executable files, hence the mode; their content doesn't
  // matter.
  for (const name of ['snap', 'browser']) writeFileSync(join(others, name), '', { mode: 0o755 });
  symlinkSync(join(others, 'snap'), join(snaps, 'browser'));

  vi.stubEnv('PATH', snaps);
  expect(find('browser')).toBeUndefined();
  // The snap's folder comes first, so the right answer shows that the search went past it.
  vi.stubEnv('PATH', [snaps, others].join(delimiter));
  expect(find('browser')).toBe(join(others, 'browser'));
});
