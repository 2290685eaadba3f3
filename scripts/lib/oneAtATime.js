import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';

const RETRY_MS = 200;

/**
 * Does a piece of work while no other process on this machine does one of the same name. The lock is a name to listen
 * on, which the system frees when its holder ends, even if it was killed. macOS has no such names and goes without.
 * @param {string} name
 * @param {() => Promise<void>} work
 */
export async function oneAtATime(name, work) {
  const id = `zuno-${createHash('sha256').update(name).digest('hex')}`;
  /** @type {Partial<Record<NodeJS.Platform, string>>} */
  const addresses = { linux: `\0${id}`, win32: `\\\\.\\pipe\\${id}` };
  const address = addresses[process.platform];
  const lock = createServer();
  if (address) await listenWhenFree(lock, address);
  try {
    await work();
  } finally {
    lock.close();
  }
}

/**
 * @param {import('node:net').Server} lock
 * @param {string} address
 */
async function listenWhenFree(lock, address) {
  for (let tries = 0; ; tries++) {
    try {
      await once(lock.listen(address), 'listening');
      return;
    } catch (error) {
      if (!(error instanceof Error && 'code' in error && error.code === 'EADDRINUSE')) throw error;
    }
    if (tries === 0) console.log('Another command is installing or building; waiting for it.');
    await delay(RETRY_MS);
  }
}
