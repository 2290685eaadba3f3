/*
 * Plays the part of a browser in which several pages of one user are open, running on virtual time
 * and a given source of random numbers. globalsOf builds the globals for one page. Storage and
 * locks are common to all pages, and what one page posts or stores reaches the others through
 * their Line, which decides whether and when they hear it. When a page goes, forget has to be
 * called, so that its listeners go and its locks pass on.
 */
import type { Random } from '../../conversation/testing/seededRandom';
import type { Line } from './Line';
import type { VirtualTime } from './VirtualTime';

type Listener = (event: object) => void;

/** What the windows of one user share, and the globals that each of their pages finds. */
export class Browser {
  readonly #time: VirtualTime;
  readonly #random: Random;
  readonly #storage = createStorage();
  readonly #locks = new Locks();
  /** Who listens to the other windows, by page: to what they say, or to what they store. */
  readonly #listeners = new Map<Line, [type: string, Listener][]>();

  constructor(time: VirtualTime, random: Random) {
    this.#time = time;
    this.#random = random;
  }

  /** A page is known by its line. */
  globalsOf(page: Line) {
    const [time, random, everybody] = [this.#time, this.#random, this.#listeners];
    // The map holds this very array, so listeners that the page adds later are found too.
    const own: [string, Listener][] = [];
    everybody.set(page, own);
    const addEventListener = (type: string, listener: Listener) => void own.push([type, listener]);
    const tellOthers = (told: string, event: object) => {
      // The recipients are fixed at the moment of sending, so a page opened afterwards doesn't
      // hear of it. Their listeners are looked up only on delivery. The sender is left out, as in
      // a real browser.
      const others = [...everybody].filter(([other]) => other !== page);
      time.after(1, () => {
        for (const [other, listeners] of others) {
          for (const [type, listener] of listeners) if (type === told) other.reach(() => listener(event));
        }
      });
    };
    const setItem = (key: string, newValue: string) => {
      // The value is stored before the others are told, so a listener that reads the storage
      // doesn't find the state from before this write.
      this.#storage.setItem(key, newValue);
      tellOthers('storage', { key, newValue });
    };
    // The platform's own timeout would run on real time. This one follows the page's clock, which
    // stands still while the computer sleeps.
    const abortAfter = (ms: number) => {
      const deadline = new AbortController();
      page.clock.after(ms, () => deadline.abort(new DOMException('', 'TimeoutError')));
      return deadline.signal;
    };
    const getRandomValues = (values: Uint8Array) => {
      // A Uint8Array keeps the lowest eight bits of what is assigned, so 300 would become 44.
      for (const index of values.keys()) values[index] = random.below(2 ** 32);
      return values;
    };
    return {
      fetch: page.fetch,
      // Pages call this with `new`, which an arrow function doesn't allow. The object it returns
      // takes the place of the new instance.
      WebSocket: function WebSocket() {
        return page.openSocket();
      },
      addEventListener,
      localStorage: Object.create(this.#storage, { setItem: { value: setItem } }),
      sessionStorage: createStorage(),
      // The channel's name plays no part: a post reaches the 'message' listeners of all other
      // pages.
      BroadcastChannel: function BroadcastChannel() {
        return { postMessage: (data: unknown) => tellOthers('message', { data }), addEventListener };
      },
      navigator: { languages: ['en'], locks: { request: this.#locks.requestFor(page) } },
      AbortSignal: { any: (signals: AbortSignal[]) => AbortSignal.any(signals), timeout: abortAfter },
      crypto: { subtle: crypto.subtle, getRandomValues },
    };
  }

  forget(page: Line): void {
    this.#listeners.delete(page);
    this.#locks.releaseAllOf(page);
  }
}

interface LockRequest {
  page: object;
  grant(): void;
}

/** As much of the browser's locks as a page uses. Those of a page that has gone pass to whoever waits for them. */
export class Locks {
  /** By name. The first holds the lock. */
  readonly #requests = new Map<string, LockRequest[]>();

  readonly requestFor =
    (page: object) =>
    (name: string, ...rest: unknown[]): Promise<void> =>
      new Promise((resolve, reject) => {
        // Like the platform's, the call takes (name, work) or (name, options, work). For the short
        // form an empty options object is put in front.
        const [{ signal }, work] = (rest.length > 1 ? rest : [{}, ...rest]) as [
          { signal?: AbortSignal },
          () => unknown,
        ];
        // A throw inside the executor rejects the promise, so a request that is already aborted
        // never enters the queue.
        signal?.throwIfAborted();
        const leave = () => this.#change(name, (requests) => requests.filter((other) => other !== request));
        const giveUp = () => {
          leave();
          reject(signal?.reason);
        };
        const request: LockRequest = {
          page,
          async grant() {
            // From here on the lock is held, and an abort must no longer take it away while the
            // work runs.
            signal?.removeEventListener('abort', giveUp);
            await work();
            leave();
            resolve();
          },
        };
        // This has to come before the request is queued. If the lock is free, #change calls grant
        // at once, and grant removes the listener; in the other order it would stay attached.
        signal?.addEventListener('abort', giveUp);
        this.#change(name, (requests) => [...requests, request]);
      });

  releaseAllOf(page: object): void {
    // Granting a lock can start work that asks for further names, so the loop runs over a copy of
    // the keys.
    for (const name of [...this.#requests.keys()]) {
      this.#change(name, (requests) => requests.filter((request) => request.page !== page));
    }
  }

  /**
   * Whoever newly comes to the head of the queue is granted the lock. From [A, B], A's leaving
   * gives [B] and B is granted; if B gives up instead, A stays first and isn't granted twice.
   */
  #change(name: string, change: (requests: LockRequest[]) => LockRequest[]): void {
    const before = this.#requests.get(name) ?? [];
    const after = change(before);
    // The queue is stored before the grant, because the granted work may at once request the same
    // name and must find the current state.
    this.#requests.set(name, after);
    if (after[0] !== before[0]) after[0]?.grant();
  }
}

function createStorage(): Storage {
  const items = new Map<string, string>();
  return {
    get length() {
      return items.size;
    },
    // A Map keeps the order of insertion, so indexes follow it. Beyond the end the answer is null,
    // as the Storage interface requires.
    key: (index) => [...items.keys()][index] ?? null,
    getItem: (key) => items.get(key) ?? null,
    setItem: (key, value) => void items.set(key, value),
    removeItem: (key) => void items.delete(key),
    clear: () => items.clear(),
  };
}
