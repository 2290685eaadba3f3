import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { realpathSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { makePrivateFolder } from './files';

/**
 * Keeps a second service away from a data folder, since each would overwrite what the other has saved. The lock is
 * a listening socket: unlike a file with a process id, it is never mistaken for alive after its holder was killed.
 * Returns its release.
 */
export async function lockFolder(folder: string): Promise<() => void> {
  makePrivateFolder(folder);
  const address = lockAddressOf(folder);
  const lock = createServer((socket) => socket.destroy());
  const listen = () => once(lock.listen(address), 'listening');
  try {
    await listen();
  } catch {
    if (await isAnswered(address)) throw new Error(`Another service is running on ${folder}. End that one first.`);
    rmSync(address, { force: true });
    await listen();
  }
  return () => lock.close();
}

/** Not inside the folder, whose path may be longer than that of a socket can be. */
function lockAddressOf(folder: string): string {
  const name = `zuno-service-${createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 32)}`;
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : `/tmp/${name}.lock`;
}

async function isAnswered(address: string): Promise<boolean> {
  const socket = connect(address);
  try {
    await once(socket, 'connect');
    return true;
  } catch {
    return false;
  } finally {
    socket.destroy();
  }
}
