import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { pair, words, XConnection } from '@platform/linux/XConnection';
import type { Area } from '@platform/linux/XDisplay';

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

const Randr = { getScreenResources: 25, setMonitor: 43, deleteMonitor: 44 } as const;

/** Has the desktop take its one screen for these monitors. Answers how to make it one again. */
export async function divideScreen(display: string, monitors: readonly Area[]): Promise<() => Promise<void>> {
  const x = await XConnection.open(display);
  const randr = await x.opcodeOf('RANDR');
  const resources = await x.ask(randr, Randr.getScreenResources, words(x.root));
  const output = resources.readUInt32LE(32 + 4 * resources.readUInt16LE(16));
  for (const [index, { left, top, width, height }] of monitors.entries()) {
    // Any number is a name. The first one takes the screen's only output, or that would be a monitor too.
    const [name, outputs] = [index + 1, index === 0 ? [output] : []];
    const area = [pair(left, top), pair(width, height), width, height];
    await x.tell(randr, Randr.setMonitor, words(x.root, name, pair(0, outputs.length), ...area, ...outputs));
  }
  return async () => {
    for (const index of monitors.keys()) await x.tell(randr, Randr.deleteMonitor, words(x.root, index + 1));
  };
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
