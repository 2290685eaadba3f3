/*
 * Listens for the window gaining focus or becoming visible, then requests the remote config and
 * announces the foreground on the bus. Config requests are held apart by a pause, while the
 * announcement goes out each time.
 */
import { isRecent } from '@/imClient/clock';
import type { Bus } from './bus';

const REFRESH_PAUSE_MS = 5000;

interface Collaborators {
  bus: Bus;
  requestConfig(): Promise<void>;
  resetTyping(): void;
}

/** Catches up with what happened while the window was in the background. */
export class ForegroundRefresh {
  readonly #with: Collaborators;
  #listening: AbortController | undefined;
  #lastRefreshAt = 0;

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
  }

  start(): void {
    // A second call while listening adds no second pair of listeners.
    if (this.#listening || !globalThis.window || !globalThis.document) return;
    this.#listening = new AbortController();
    const { signal } = this.#listening;

    const onVisibilityChange = () => {
      if (document.visibilityState !== 'visible') return;
      this.#onForeground();
      this.#with.resetTyping();
    };
    window.addEventListener('focus', () => this.#onForeground(), { signal });
    document.addEventListener('visibilitychange', onVisibilityChange, { signal });
  }

  stop(): void {
    // The shared signal removes both listeners, and clearing the field lets `start` work again.
    this.#listening?.abort();
    this.#listening = undefined;
  }

  refreshRemoteConfig(): void {
    if (isRecent(this.#lastRefreshAt, REFRESH_PAUSE_MS)) return;
    // Set before the answer arrives, so a failed request also counts towards the pause.
    this.#lastRefreshAt = Date.now();
    this.#with.requestConfig().catch((error) => console.warn('[VZRemoteConfig] foreground refresh failed', error));
  }

  #onForeground(): void {
    this.refreshRemoteConfig();
    this.#with.bus.emit('vz:app-foreground');
  }
}
