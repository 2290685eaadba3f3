import type { Clock } from '@/imClient/clock';
import { isJsonObject } from '@/imClient/frames';
import { wait } from './wait';

const FIRST_PAUSE_MS = 1000;
const LAST_PAUSE_MS = 30_000;

/**
 * Makes a request again, after longer and longer pauses, until it gets its answer. It gives up when the service refuses
 * it, which a repetition wouldn't change, or when the signal is aborted.
 */
export async function insist<Answer>(clock: Clock, ask: () => Promise<Answer>, signal?: AbortSignal): Promise<Answer> {
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(pause * 2, LAST_PAUSE_MS)) {
    try {
      return await ask();
    } catch (failure) {
      if (!isRetryable(failure)) throw failure;
      await wait(clock, clock.spread?.(pause) ?? pause, signal);
    }
  }
}

export function isRetryable(failure: unknown): boolean {
  if (!isJsonObject(failure)) return true;
  if (failure.retryable === false) return false;
  const status = Number(failure.status);
  return !status || status === 408 || status === 429 || status >= 500;
}
