// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { debounce } from './debounce';
import { throttle } from './throttle';

it.each([
  ['debounce runs the last call of a burst', debounce, ['c at 180', 'd at 500']],
  [
    'throttle runs the first call at once and the second at the end',
    throttle,
    ['a at 0', 'b at 100', 'd at 400', 'e at 600'],
  ],
])('%s, and nothing that was cancelled', (_, limit, expected) => {
  vi.useFakeTimers();
  const start = Date.now();
  const runs: string[] = [];
  const limited = limit((name: string) => runs.push(`${name} at ${Date.now() - start}`), 100);

  // Each number is the pause after its call, so the calls come at 0, 40, 80, 400, 600 and 610 ms.
  // Throttling holds b until 100 and drops c; debouncing runs only c, at 80 + 100.
  for (const [name, pauseAfter] of Object.entries({ a: 40, b: 40, c: 320, d: 200, e: 10, f: 10 })) {
    limited(name);
    vi.advanceTimersByTime(pauseAfter);
  }
  // At 620 ms f still waits under either limit, until 710 debounced or 700 throttled.
  limited.cancel();
  vi.runAllTimers();
  expect(runs).toEqual(expected);
});
