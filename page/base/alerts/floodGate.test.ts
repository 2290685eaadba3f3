/*
 * Floods one key of a gate with a limit of two: jobs 1 and 2 start, 5 replaces 3 and 4, and runs
 * although 2 has failed.
 */
import { expect, test } from 'vitest';
import { FloodGate } from './floodGate';

test('of a flood only the first few and the newest run, also after a failure, and other keys don’t wait', async () => {
  const gate = new FloodGate(2);
  const ran: string[] = [];
  const run = (key: string, name: string) =>
    gate.run(key, async () => {
      ran.push(name);
      if (name === '2') throw new Error('refused');
    });

  await Promise.allSettled([...['1', '2', '3', '4', '5'].map((name) => run('busy', name)), run('calm', 'other')]);
  await run('busy', 'later');
  expect(ran).toEqual(['1', '2', 'other', '5', 'later']);
});
