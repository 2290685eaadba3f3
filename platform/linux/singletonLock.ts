import { lstatSync, readFileSync, readlinkSync, rmSync } from 'node:fs';
import { hostname, uptime } from 'node:os';
import { join } from 'node:path';

const LOCK = 'SingletonLock';
const TICKS_PER_SECOND = 100;
const CLOCK_DRIFT_MS = 60_000;

/**
 * Whether a program built on a browser, such as the former product, runs on this directory. Its lock is a link to
 * "<host>-<process id>". A crash leaves that behind, and the id may since have gone to a younger process.
 */
export function isHeldBySingletonLock(directory: string): boolean {
  const lock = join(directory, LOCK);
  try {
    const [, host, processId] = /^(.*)-(\d+)$/.exec(readlinkSync(lock)) ?? [];
    return host === hostname() && startOf(Number(processId)) <= lstatSync(lock).mtimeMs + CLOCK_DRIFT_MS;
  } catch {
    // No lock, or no such process.
    return false;
  }
}

/** Another computer that has locked the directory, which they may share. This one had that name if it was renamed. */
export function otherComputerOn(directory: string): string | undefined {
  try {
    const host = readlinkSync(join(directory, LOCK)).replace(/-\d+$/, '');
    return host === hostname() ? undefined : host;
  } catch {
    return undefined;
  }
}

export function breakSingletonLock(directory: string): void {
  rmSync(join(directory, LOCK), { force: true });
}

function startOf(processId: number): number {
  const status = readFileSync(`/proc/${processId}/stat`, 'utf8');
  // The 22nd field. The second, the program's name, may hold blanks and brackets.
  const ticksAfterBoot = Number(status.slice(status.lastIndexOf(')') + 2).split(' ')[19]);
  return Date.now() - (uptime() - ticksAfterBoot / TICKS_PER_SECOND) * 1000;
}
