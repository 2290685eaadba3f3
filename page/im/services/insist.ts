import { ApiFailure } from '@/framework/rest/normalizeApiError';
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
      if (isRefusal(failure)) throw failure;
      await wait(clock, pause, signal);
    }
  }
}

function isRefusal(failure: unknown): boolean {
  if (isJsonObject(failure) && failure.retryable === false) return true;
  const status = failure instanceof ApiFailure ? failure.status : undefined;
  return status !== undefined && status >= 400 && status < 500 && status !== 429;
}
