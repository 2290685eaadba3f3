import { HttpError } from '@/framework/rest/http';
import { ApiFailure } from '@/framework/rest/normalizeApiError';
import type { Clock } from '@/imClient/clock';
import { isOffline } from '@/imClient/link';
import { canBeRead, type Upload, type UploadScope } from './upload';

/** What a proxy says while the service behind it restarts. */
const SERVICE_IS_AWAY = [502, 503, 504];
const PATIENCE_MS = 30_000;
const LONGEST_PAUSE_MS = 8000;

/** Whether the request got no answer of the service. Then nothing was refused. */
export function isUnanswered(failure: unknown): boolean {
  return transportErrorOf(failure) !== undefined && refusalOf(failure) === undefined;
}

/** The status with which the service itself has refused the request. */
export function refusalOf(failure: unknown): number | undefined {
  const status = transportErrorOf(failure)?.response?.status;
  return status && SERVICE_IS_AWAY.includes(status) ? undefined : status;
}

/**
 * Outlasts a lost line and a service that restarts: what gets no answer is sent again for half a minute, which doesn't
 * run while the browser is offline. What the service refuses is tried only as often as `tries` says, and a file that
 * can't be read any more never again.
 */
export async function untilAnswered<Answer>(
  { file, signal }: Upload,
  { clock }: UploadScope,
  send: () => Promise<Answer>,
  tries = 1,
): Promise<Answer> {
  let failures = 0;
  let silenceMs = 0;
  for (;;) {
    const begunAt = clock.now();
    try {
      return await send();
    } catch (failure) {
      const isLost = isUnanswered(failure);
      if (isLost && isOffline()) failures = silenceMs = 0;
      else if (transportErrorOf(failure)?.code === 'ECONNABORTED') silenceMs += clock.now() - begunAt;
      failures++;
      const goesOn = failures < tries || (isLost && silenceMs < PATIENCE_MS);
      const isReadable = await canBeRead(file);
      if (signal.aborted || !goesOn || !isReadable) throw failure;
      const pauseMs = Math.min(1000 * 2 ** (failures - 1), LONGEST_PAUSE_MS);
      silenceMs += pauseMs;
      await pause(pauseMs, clock, signal);
    }
  }
}

/** Ends early when the browser is back online, and never while it is offline. */
function pause(ms: number, clock: Clock, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const listening = new AbortController();
    const cancel = clock.after(ms, () => isOffline() || end(resolve));
    const end = (settle: () => void) => {
      cancel();
      listening.abort();
      settle();
    };
    globalThis.window?.addEventListener('online', () => end(resolve), { signal: listening.signal });
    signal.addEventListener('abort', () => end(() => reject(signal.reason)), { signal: listening.signal });
  });
}

function transportErrorOf(failure: unknown): HttpError | undefined {
  const error = failure instanceof ApiFailure ? failure.error : failure;
  return error instanceof HttpError ? error : undefined;
}
