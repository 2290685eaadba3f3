import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';

/** A real executable of this machine (its shell) with a payload behind it, as an AppImage has. */
export function buildFakeAppImage(version: string): Buffer {
  return Buffer.concat([readFileSync('/bin/sh'), Buffer.alloc(300_000, version), Buffer.from(`\nversion=${version}`)]);
}

/** Undefined for an image that was cut short. */
export function readImageVersion(path: string): string | undefined {
  return /\nversion=([\d.]+)$/.exec(readFileSync(path, 'latin1'))?.[1];
}

/** Executes the image, which runs the script as its application. */
export function startImage(path: string, script: string, env: NodeJS.ProcessEnv, stdio: 'pipe' | 'inherit' = 'pipe') {
  const args = ['-c', 'exec "$0" "$1"', process.execPath, script];
  return spawn(path, args, { argv0: 'sh', env: { ...env, APPIMAGE: path }, stdio });
}
