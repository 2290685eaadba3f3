import { MailService } from '../gateway/mailService';

const STATE_POLL_INTERVAL_MS = 10_000;
const FULL_REFRESH_FALLBACK_INTERVAL_MS = 300_000;

interface Listener {
  /** The mailbox may have changed. */
  onChange(): void;
  /** Comes every five minutes, in case the gateway has missed a change. */
  onFallback(): void;
}

/**
 * Finds out that a mailbox has changed, by the state that the gateway gives it. The first answer counts as a change,
 * since nobody knows which state the list shows. A hidden page asks nothing, and catches up when it is uncovered.
 */
export class StatePoll {
  readonly #mailboxContextId: string;
  readonly #listener: Listener;
  readonly #getState: typeof MailService.getState;
  readonly #timers: ReturnType<typeof setInterval>[];
  #stopped = false;
  #state: string | undefined;
  #request: AbortController | undefined;
  #repeat = false;

  constructor(mailboxContextId: string, listener: Listener, getState = MailService.getState) {
    this.#mailboxContextId = mailboxContextId;
    this.#listener = listener;
    this.#getState = getState;
    this.#timers = [
      setInterval(() => void this.#poll(), STATE_POLL_INTERVAL_MS),
      setInterval(() => document.hidden || listener.onFallback(), FULL_REFRESH_FALLBACK_INTERVAL_MS),
    ];
    document.addEventListener('visibilitychange', this.#onVisibilityChange);
  }

  stop(): void {
    this.#stopped = true;
    this.#request?.abort();
    for (const timer of this.#timers) clearInterval(timer);
    document.removeEventListener('visibilitychange', this.#onVisibilityChange);
  }

  readonly #onVisibilityChange = (): void => {
    if (document.hidden) this.#request?.abort();
    else if (this.#request) this.#repeat = true;
    else void this.#poll();
  };

  async #poll(): Promise<void> {
    if (this.#stopped || this.#request || document.hidden) return;
    const request = new AbortController();
    this.#request = request;
    // A failure waits for the next time.
    const state = await this.#getState(this.#mailboxContextId, request.signal).catch(() => undefined);
    this.#request = undefined;
    if (state !== undefined && state !== this.#state && !request.signal.aborted) {
      this.#state = state;
      this.#listener.onChange();
    }
    if (this.#repeat) {
      this.#repeat = false;
      void this.#poll();
    }
  }
}
