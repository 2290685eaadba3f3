import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, type TestContext } from 'vitest';

/** An empty folder that goes with the test. */
export function scratchFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'zuno-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** An empty volume that really fills up. Skips the test where mounting isn't allowed. */
export function smallVolume(skip: TestContext['skip'], bytes: number): string {
  const folder = scratchFolder();
  const mounted = spawnSync('mount', ['-t', 'tmpfs', '-o', `size=${bytes}`, 'tmpfs', folder]).status === 0;
  skip(!mounted, 'a small volume needs the right to mount a tmpfs');
  onTestFinished(() => void spawnSync('umount', ['--lazy', folder]));
  return folder;
}
