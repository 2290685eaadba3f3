import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';

export interface Display {
  /** The value for `DISPLAY`. */
  display: string;
  stop(): Promise<void>;
}

/** Starts a virtual screen of 1440 × 900 with a window manager, on a display number that the server picks itself. */
export async function startDisplay(): Promise<Display> {
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1440x900x24', '-nolisten', 'tcp', '-noreset'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const display = `:${await firstLine(server)}`;
  try {
    const manager = spawn('openbox', ['--sm-disable', '--startup', 'echo ready'], {
      env: { ...process.env, DISPLAY: display },
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    await firstLine(manager);
    return { display, stop: () => end(manager).then(() => end(server)) };
  } catch (error) {
    await end(server);
    throw error;
  }
}

function firstLine(child: ChildProcess & { stdout: Readable }): Promise<string> {
  return new Promise((resolve, reject) => {
    child.stdout.once('data', (chunk) => resolve(String(chunk).trim()));
    child.once('error', reject);
    child.once('exit', (code) => reject(new Error(`${child.spawnfile} ended with code ${code}`)));
  });
}

async function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  child.kill();
  await once(child, 'exit');
}
