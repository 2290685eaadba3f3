import { setTimeout as delay } from 'node:timers/promises';

/** Asks again and again for something that no event announces. Undefined when the time is up. */
export async function poll<Value>(ask: () => Promise<Value | undefined>, limitMs: number): Promise<Value | undefined> {
  const deadline = Date.now() + limitMs;
  for (;;) {
    const value = await ask();
    if (value !== undefined || Date.now() > deadline) return value;
    await delay(10);
  }
}

/** Runs jobs one after another. A job that fails doesn't stop those behind it. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return <Value>(job: () => Value | Promise<Value>): Promise<Value> => {
    const result = last.then(job);
    last = result.catch(() => {});
    return result;
  };
}

/** Tells whether one more recovery is worth trying: three within a minute are a loop. */
export function createRecoveryBudget(): () => boolean {
  let times: number[] = [];
  return () => {
    times = [...times.filter((time) => Date.now() - time < 60_000), Date.now()];
    return times.length <= 3;
  };
}
