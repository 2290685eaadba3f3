/*
 * Wraps a function that fetches channel info so that callers asking for the same channel get the
 * same promise. The returned function clears out stale entries, then hands back the stored promise
 * or begins a new exchange. Successes are forgotten once they settle, while failures stay in the
 * map until they expire.
 */
import { systemClock } from '@/imClient/clock';
import type { Channel, ChannelInfo } from '@/imClient/records';
import { isRetryable } from '../../services/insist';
import { wait } from '../../services/wait';

/**
 * The length sets the number of retries: three attempts at most, with pauses of 300 and 1000 ms
 * between them.
 */
const RETRY_DELAYS_MS = [300, 1000];
const FAILURE_COOLDOWN_MS = 30_000;

export class InvalidChannelInfoError extends Error {
  override readonly name = 'InvalidChannelInfoError';
  readonly retryable = false;
}

export type ChannelInfoRequest = (channel: Channel, insist?: boolean) => Promise<ChannelInfo>;

interface Entry {
  current(): boolean;
  expiresAt: number;
  promise: Promise<ChannelInfo>;
}

/**
 * Protects the service from a screen full of rows that all want a name: requests for one channel share an exchange,
 * a passing failure is tried again, and a lasting one is the answer for a while, unless the caller insists.
 */
export function createChannelInfoRequest(
  fetchInfo: ChannelInfoRequest,
  captureContext: () => () => boolean,
  clock = systemClock,
): ChannelInfoRequest {
  const entries = new Map<string, Entry>();

  async function attempt(channel: Channel, current: () => boolean, number = 0): Promise<ChannelInfo> {
    const requireCurrent = () => {
      if (!current()) throw new InvalidChannelInfoError('Channel info context expired');
    };
    requireCurrent();
    try {
      // The check runs after success and failure alike, so an answer that arrives in an expired
      // context is replaced by the error.
      return await fetchInfo(channel).finally(requireCurrent);
    } catch (error) {
      const delay = RETRY_DELAYS_MS[number];
      if (delay === undefined || !isRetryable(error)) throw error;
      await wait(clock, delay);
      return attempt(channel, current, number + 1);
    }
  }

  function begin(key: string, channel: Channel): Entry {
    const current = captureContext();
    // An infinite expiry marks an exchange still under way. A failure at 5000 sets it to 35000,
    // and a request from then on starts afresh.
    const entry = { current, expiresAt: Number.POSITIVE_INFINITY, promise: attempt(channel, current) };
    entries.set(key, entry);
    entry.promise.then(
      () => {
        // The entry may have been swept and replaced meanwhile; a late success must not remove its
        // successor.
        if (entries.get(key) === entry) entries.delete(key);
      },
      () => {
        entry.expiresAt = clock.now() + FAILURE_COOLDOWN_MS;
      },
    );
    return entry;
  }

  return (channel, insist) => {
    const now = clock.now();
    for (const [key, { current, expiresAt }] of entries) if (expiresAt <= now || !current()) entries.delete(key);
    const key = channel.getChannelKey();
    // A missing entry gives undefined, which is not finite, so insisting drops a remembered
    // failure but still joins a pending exchange.
    const hasFailed = Number.isFinite(entries.get(key)?.expiresAt);
    if (insist && hasFailed) entries.delete(key);
    return (entries.get(key) ?? begin(key, channel)).promise;
  };
}
