import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { oneAtATime } from './oneAtATime.js';

/**
 * Does a piece of work unless its stamp file says that it was last done, to its end, for the same inputs. A command
 * that comes while another is at the same work waits for it, and then has nothing left to do.
 * @param {string} stampFile
 * @param {unknown} inputs
 * @param {() => Promise<void>} work
 */
export async function unlessUpToDate(stampFile, inputs, work) {
  const digest = createHash('sha256').update(JSON.stringify(inputs)).digest('hex');
  const isUpToDate = () => existsSync(stampFile) && readFileSync(stampFile, 'utf8') === digest;
  if (isUpToDate()) return;
  await oneAtATime(stampFile, async () => {
    if (isUpToDate()) return;
    rmSync(stampFile, { force: true });
    await work();
    writeFileSync(stampFile, digest);
  });
}
