import { isRecent } from '@/imClient/clock';
import { abortError, withAbort } from './withAbort';

export interface CacheReadOptions {
  /** In place of the cache's own limit. 0 skips the stored value, but still joins a load that is running. */
  maxAgeMs?: number;
  /** Ends this caller's wait only: the load goes on for the others and still fills the cache. */
  signal?: AbortSignal;
}

export interface AsyncCache<Value> {
  get(key: string, loader: () => Promise<Value>, options?: CacheReadOptions): Promise<Value>;
  /** The stored value, however old it is. */
  peek(key: string): Value | undefined;
  /** Forgets one key, or all. A load that is running then stores nothing. */
  invalidate(key?: string): void;
}

interface CacheOptions<Value> {
  ttlMs: number;
  /** Applied to every value handed out. */
  clone?: (value: Value) => Value;
  now?: () => number;
}

export function createAsyncCache<Value>(options: CacheOptions<Value>): AsyncCache<Value> {
  const { ttlMs, clone = (value) => value, now = () => Date.now() } = options;
  const stored = new Map<string, { value: Value; storedAt: number }>();
  const inFlight = new Map<string, Promise<Value>>();

  function startLoad(key: string, loader: () => Promise<Value>): Promise<Value> {
    const isCurrent = () => inFlight.get(key) === load;
    const load: Promise<Value> = loader()
      .then((value) => {
        if (isCurrent()) stored.set(key, { value, storedAt: now() });
        return value;
      })
      .finally(() => isCurrent() && inFlight.delete(key));
    inFlight.set(key, load);
    return load;
  }

  return {
    async get(key, loader, { maxAgeMs = ttlMs, signal } = {}) {
      if (signal?.aborted) throw abortError();
      const entry = stored.get(key);
      if (entry && isRecent(entry.storedAt, maxAgeMs, now())) return clone(entry.value);
      return clone(await withAbort(inFlight.get(key) ?? startLoad(key, loader), signal));
    },
    peek(key) {
      const entry = stored.get(key);
      return entry && clone(entry.value);
    },
    invalidate(key) {
      for (const table of [stored, inFlight]) {
        if (key === undefined) table.clear();
        else table.delete(key);
      }
    },
  };
}
