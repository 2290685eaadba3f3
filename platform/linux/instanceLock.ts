import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, readlinkSync, realpathSync, statSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { basename, dirname, join, resolve } from 'node:path';
import { isHeldBySingletonLock } from './singletonLock';

const MAX_NAMES = 1000;

/**
 * The lock is a socket in the abstract namespace: it has no file that could go stale, and the system frees it when
 * its process ends. A launch that finds it taken knocks; the knock carries nothing, so there is nothing to trust.
 *
 * Any account can take such a name, and would keep the program from starting. So the lock has a row of names, and
 * only a holder of our own account counts.
 */
export function takeInstanceLock(directory: string, onKnock: () => void): { held: boolean; settled: Promise<void> } {
  if (isHeldBySingletonLock(directory)) return { held: false, settled: Promise.resolve() };
  const digest = createHash('sha256')
    .update(canonicalPath(resolve(directory)))
    .digest('hex');
  const prefix = `instance-${process.getuid?.()}-${digest}-`;

  let holder = findOwnName(prefix);
  for (let number = 0; !holder && number < MAX_NAMES; number++) {
    if (bind(prefix + number, onKnock)) return { held: true, settled: Promise.resolve() };
    // Another launch may have come in between.
    holder = findOwnName(prefix);
  }
  return { held: false, settled: holder ? knock(holder) : Promise.resolve() };
}

function bind(name: string, onKnock: () => void): boolean {
  const server = createServer((socket) => {
    socket.destroy();
    onKnock();
  });
  // Binding happens inside `listen`; only the report of a failure comes later.
  const { listening } = server.on('error', () => {}).listen(`\0${name}`);
  // Nobody hears a knock from then on, and the system may take a while to end the process.
  if (listening) process.once('exit', () => server.close());
  return listening;
}

function knock(name: string): Promise<void> {
  return new Promise((done) => {
    const socket = connect(`\0${name}`, () => socket.destroy());
    socket.on('error', () => {}).once('close', () => done());
  });
}

/** The name with this prefix that a process of our own account holds. */
function findOwnName(prefix: string): string | undefined {
  const inodeAndName = new RegExp(` (\\d+) @(${prefix}\\d+)@*$`, 'gm');
  const taken = [...readFileSync('/proc/net/unix', 'utf8').matchAll(inodeAndName)];
  // A program with special rights hides its files even from its own account; then any holder has to count.
  const isHidden = statSync('/proc/self/fd').uid !== process.getuid?.();
  if (taken.length === 0 || isHidden) return taken[0]?.[2];
  const ownFiles = new Set(readdirSync('/proc').filter(Number).flatMap(openFilesIfOwn));
  return taken.find(([, inode]) => ownFiles.has(`socket:[${inode}]`))?.[2];
}

function openFilesIfOwn(processId: string): string[] {
  const folder = `/proc/${processId}/fd`;
  const descriptors = unlessGone(() => (statSync(folder).uid === process.getuid?.() ? readdirSync(folder) : []));
  return descriptors.flatMap((descriptor) => unlessGone(() => [readlinkSync(join(folder, descriptor))]));
}

/** Processes end and close their files while they are being looked at. */
function unlessGone(read: () => string[]): string[] {
  try {
    return read();
  } catch {
    return [];
  }
}

/** Resolves links without creating the directory, which may not exist yet. */
function canonicalPath(path: string): string {
  return existsSync(path) ? realpathSync(path) : join(canonicalPath(dirname(path)), basename(path));
}
