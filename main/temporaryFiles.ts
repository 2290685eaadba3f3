import { createHash, randomUUID } from 'node:crypto';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Shell } from './shell';

/**
 * Gives new paths in the system's temporary directory. What lies there ends with the process, and if that was killed,
 * at the next start: the name tells the profile, on which only one shell runs at a time.
 */
export function setUpTemporaryFiles(
  kind: string,
  { platform, userData, atExit }: Pick<Shell, 'platform' | 'userData' | 'atExit'>,
): (ending?: string) => string {
  const directory = platform.app.directory('temp');
  const profile = createHash('sha256').update(userData).digest('hex').slice(0, 12);
  const start = `zuno-${kind}-${profile}-`;

  function clear(): void {
    const names = existsSync(directory) ? readdirSync(directory) : [];
    for (const name of names) if (name.startsWith(start)) discard(join(directory, name));
  }

  clear();
  atExit(clear);
  return (ending = '') => join(directory, start + randomUUID() + ending);
}

export function discard(path: string): void {
  try {
    // A program that has just been killed may hold its files for a moment longer.
    rmSync(path, { recursive: true, force: true, maxRetries: 3 });
  } catch {
    // What stays is gone at the next start.
  }
}
