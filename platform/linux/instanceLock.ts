import { createHash } from 'node:crypto';
import { existsSync, realpathSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { basename, dirname, join, resolve } from 'node:path';

/**
 * The lock is a socket in the abstract namespace: it has no file that could go stale, and the system frees it when
 * its process ends. A launch that finds it taken knocks; the knock carries nothing, so there is nothing to trust.
 */
export function takeInstanceLock(directory: string, onKnock: () => void): { held: boolean; settled: Promise<void> } {
  const digest = createHash('sha256')
    .update(canonicalPath(resolve(directory)))
    .digest('hex');
  const address = `\0instance-${process.getuid?.()}-${digest}`;
  const server = createServer((socket) => {
    socket.destroy();
    onKnock();
  });
  // Binding happens inside `listen`; only the report of a failure comes later.
  server.on('error', () => {}).listen(address);
  if (server.listening) return { held: true, settled: Promise.resolve() };

  const settled = new Promise<void>((done) => {
    const knock = connect(address, () => knock.destroy());
    knock.on('error', () => {}).once('close', () => done());
  });
  return { held: false, settled };
}

/** Resolves links without creating the directory, which may not exist yet. */
function canonicalPath(path: string): string {
  return existsSync(path) ? realpathSync(path) : join(canonicalPath(dirname(path)), basename(path));
}
