// `npm run exchange -- <steps> <seed>` plays the random exchange for as long as one asks.

import { Program } from './Program';
import { playRound } from './playRound';

/** Each round begins with a fresh service, so that the last one is as fast as the first. */
const STEPS_OF_ROUND = 5000;

const [page = '', service = '', steps = '100000', firstSeed = String(Math.ceil(Math.random() * 1e9))] =
  process.argv.slice(2);
const programs = { page: new Program<never>(page), service: new Program<never>(service) };
const failed: number[] = [];

let played = 0;
for (let seed = Number(firstSeed); played < Number(steps); seed++) {
  const length = Math.min(STEPS_OF_ROUND, Number(steps) - played);
  const started = performance.now();
  const failure: unknown = await playRound(programs, seed, length).then(
    () => undefined,
    (error) => error ?? 'failed',
  );
  played += length;
  if (failure) failed.push(seed);
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  console.log(`${played} steps, seed ${seed}: ${failure ? 'FAILED' : 'in step'} (${seconds} s)`);
  if (failure) console.log(failure);
}
const advice = `\`npm run exchange -- ${STEPS_OF_ROUND} <seed>\` repeats one`;
console.log(failed.length > 0 ? `Seeds that failed: ${failed.join(', ')}; ${advice}.` : 'Nothing was lost.');
process.exit(failed.length > 0 ? 1 : 0);
