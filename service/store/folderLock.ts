import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { realpathSync, rmSync, statSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { makePrivateFolder } from './files';

const ANSWER_WAIT_MS = 5000;

export class FolderInUse extends Error {
  /** Where the service that holds the folder answers; unknown while it is still starting. */
  readonly origin: string | undefined;

  constructor(folder: string, origin: string | undefined) {
    super(`Another service is running on ${folder}. End that one first.`);
    this.origin = origin;
  }
}

interface FolderLock {
  /** From now on, whoever finds the folder taken is told this origin. */
  announce(origin: string): void;
  release(): void;
}

/**
 * Keeps a second service away from a data folder, since each would overwrite what the other has saved. The lock is
 * a listening socket: unlike a file with a process id, it is never mistaken for alive after its holder was killed.
 */
export async function lockFolder(folder: string): Promise<FolderLock> {
  makePrivateFolder(folder);
  const address = lockAddressOf(folder);
  let ownOrigin = '';
  const lock = createServer((socket) => socket.on('error', () => {}).end(ownOrigin));
  const listen = () => once(lock.listen(address), 'listening');
  try {
    await listen();
  } catch {
    const answer = await askHolder(address);
    if (answer !== undefined) throw new FolderInUse(folder, (isOwn(address) && answer) || undefined);
    rmSync(address, { force: true });
    await listen();
  }
  return {
    announce(origin) {
      ownOrigin = origin;
    },
    release: () => lock.close(),
  };
}

/** Not inside the folder, whose path may be longer than that of a socket can be. */
function lockAddressOf(folder: string): string {
  const name = `zuno-service-${createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 32)}`;
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : `/tmp/${name}.lock`;
}

/** Nothing if nobody listens there; empty if the holder says nothing. */
async function askHolder(address: string): Promise<string | undefined> {
  const socket = connect(address);
  try {
    await once(socket, 'connect');
  } catch {
    return undefined;
  }
  socket.setTimeout(ANSWER_WAIT_MS, () => socket.destroy());
  return text(socket).catch(() => '');
}

/** Any account can listen under that name, and the sign-in would go where it says. */
function isOwn(address: string): boolean {
  return process.platform === 'win32' || statSync(address).uid === process.getuid?.();
}
