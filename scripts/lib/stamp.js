import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';

/**
 * Does a piece of work unless its stamp file says that it was last done, to its end, for the same inputs.
 * @param {string} stampFile
 * @param {unknown} inputs
 * @param {() => Promise<void>} work
 */
export async function unlessUpToDate(stampFile, inputs, work) {
  const digest = createHash('sha256').update(JSON.stringify(inputs)).digest('hex');
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === digest) return;
  rmSync(stampFile, { force: true });
  await work();
  writeFileSync(stampFile, digest);
}
