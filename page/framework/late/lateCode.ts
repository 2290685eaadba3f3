import { ListenerList } from '../registry/listenerList';

const FIRST_RETRY_MS = 1000;
const LONGEST_RETRY_MS = 30_000;
const IDLE_LIMIT_MS = 2000;

const holds = new Set<Promise<void>>();

/**
 * Puts off whatever can wait until the answered function is called. It would compete with what the user waits for, and
 * running a large script stalls an animation.
 */
export function holdFetchingAhead(): () => void {
  let release = () => {};
  const hold = new Promise<void>((resolve) => {
    release = resolve;
  });
  holds.add(hold);
  return () => {
    holds.delete(hold);
    release();
  };
}

/** For what can wait. A hold that begins later doesn't count: the first tour may stay open for as long as it likes. */
export async function untilNothingIsHeld(): Promise<void> {
  await Promise.all(holds);
}

/**
 * Code or texts that the page downloads only when they are needed. Everybody shares the running download; a failed one
 * is forgotten, and made again by itself for as long as somebody waits for it.
 */
export class LateCode<Code> {
  readonly #download: () => Promise<Code>;
  readonly #listeners = new ListenerList();
  #state: { code?: Code; failures: number } = { failures: 0 };
  #running?: Promise<Code>;
  #waiting = 0;
  #cancelRetry?: () => void;

  constructor(download: () => Promise<Code>) {
    this.#download = download;
  }

  get current(): Code | undefined {
    return this.#state.code;
  }

  readonly getSnapshot = () => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener);

  /** One try, for an action that reports its own failure. */
  readonly load = (): Promise<Code> => {
    this.#cancelRetry?.();
    this.#running ??= this.#download().then(
      (code) => {
        this.#publish({ code, failures: 0 });
        return code;
      },
      (error: unknown) => {
        console.error('[late] a download failed', error);
        this.#running = undefined;
        this.#publish({ failures: this.#state.failures + 1 });
        if (this.#waiting > 0) this.#planRetry();
        throw error;
      },
    );
    return this.#running;
  };

  /** One try whose failure shows in the snapshot only. */
  readonly retry = (): void => void this.load().catch(() => undefined);

  /** Keeps trying until the code is there or the answered function is called. */
  want(): () => void {
    this.#waiting++;
    if (!this.#cancelRetry) this.retry();
    return () => {
      if (--this.#waiting === 0) this.#cancelRetry?.();
    };
  }

  /** Tries at once, and waits through any number of failures. */
  whenLoaded(): Promise<Code> {
    return new Promise((resolve) => {
      if (this.current !== undefined) return resolve(this.current);
      const release = this.want();
      this.retry();
      const stop = this.subscribe(() => {
        if (this.current === undefined) return;
        stop();
        release();
        resolve(this.current);
      });
    });
  }

  /** Downloads when the page has nothing else to do, so that the first use doesn't wait. */
  fetchAhead(): void {
    // Safari has no idle callbacks.
    const whenIdle = globalThis.requestIdleCallback ?? ((run) => setTimeout(run, IDLE_LIMIT_MS));
    const fetch = () => void (holds.size > 0 ? untilNothingIsHeld().then(() => this.fetchAhead()) : this.whenLoaded());
    whenIdle(fetch, { timeout: IDLE_LIMIT_MS });
  }

  #planRetry(): void {
    const timer = setTimeout(this.retry, Math.min(FIRST_RETRY_MS * 2 ** (this.#state.failures - 1), LONGEST_RETRY_MS));
    globalThis.window?.addEventListener('online', this.retry);
    this.#cancelRetry = () => {
      this.#cancelRetry = undefined;
      clearTimeout(timer);
      globalThis.window?.removeEventListener('online', this.retry);
    };
  }

  #publish(state: { code?: Code; failures: number }): void {
    this.#state = state;
    this.#listeners.call();
  }
}

/** `lateCode(() => import('./x'))`. The bundler's loader brings the style sheets, and fails when one of them does. */
export function lateCode<Code>(download: () => Promise<Code>): LateCode<Code> {
  return new LateCode(download);
}
