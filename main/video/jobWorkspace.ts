import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export interface JobWorkspace {
  folder: string;
  /** Aborted when the job ends; whatever the job starts must die with it. */
  signal: AbortSignal;
}

const runningJobs = new Set<() => void>();

/**
 * Runs a job in a temporary folder of its own. The folder holds the user's video, so it goes, and the encoder with it,
 * however the job ends: also when the process exits in the middle.
 */
export async function withJobWorkspace<T>(job: (workspace: JobWorkspace) => Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'zuno-vc-'));
  const controller = new AbortController();

  // Synchronous, because nothing else runs during an exit.
  function end(): void {
    runningJobs.delete(end);
    if (runningJobs.size === 0) process.off('exit', endAllJobs);
    controller.abort();
    try {
      // An encoder that has just been killed may hold its files for a moment longer.
      rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
    } catch {
      // The job's result matters more; the system clears its temporary directory in the end.
    }
  }

  if (runningJobs.size === 0) process.on('exit', endAllJobs);
  runningJobs.add(end);
  try {
    return await job({ folder, signal: controller.signal });
  } finally {
    end();
  }
}

function endAllJobs(): void {
  for (const end of runningJobs) end();
}
