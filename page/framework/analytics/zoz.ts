/*
 * Gathers usage records and posts them in batches, though with the default runtime the tracker
 * stays off and `track` and `pageView` return at once. When it runs, both first see to the launch
 * record and then go through `#record`, which adds ids, time and current page and hands the result
 * to the queue. The queue decides when to send and calls back into `#post`. `#lastPage` is shared
 * by page views, record stamping and the handling of a hidden page, so the order of its changes
 * matters.
 */
import { lateCode } from '../late/lateCode';
import { fetchWithinOrigin } from '../rest/fetchWithinOrigin';
import { safeLocalStorage } from '../session/safeStorage';
import type { Collectors, Tracker } from './collectors/tracker';
import { BATCH_PATH, EventQueue, type PostBatch } from './eventQueue';
import { type EventRecord, sanitizeProps, type TrackProps } from './eventRecord';
import { guarded } from './guarded';

const FLUSH_INTERVAL_MS = 5000;
/**
 * The id under this key outlives a reload, unlike `sessionId`, which is new for each tracker.
 */
const DEVICE_ID_KEY = 'zuno_track_device_id';

export interface ZozRuntime {
  isSupportedRuntime(): boolean;
  fetch(path: string, init: RequestInit): Promise<{ ok: boolean }>;
  /** The collectors and their rule tables are fetched only by a tracker that runs. */
  loadCollectors(tracker: Tracker): Promise<Collectors>;
}

const collectorsCode = lateCode(() => import('./collectors/createCollectors').then((m) => m.createCollectors));

const pageRuntime: ZozRuntime = {
  // This client reports no usage, whatever the service's configuration asks for.
  isSupportedRuntime: () => false,
  fetch: fetchWithinOrigin,
  loadCollectors: async (tracker) => (await collectorsCode.load())(tracker),
};

/**
 * Joins four random 32-bit numbers in base 36. The parts are not padded, so the length varies: 35,
 * 36, 0 and 1 would give `z1001`.
 */
const randomId = () => crypto.getRandomValues(new Uint32Array(4)).reduce((id, part) => id + part.toString(36), '');

export class ZozImpl implements Tracker {
  readonly sessionId = randomId();

  readonly #runtime: ZozRuntime;
  /**
   * The arrow function puts off reading `#post`, which is initialised further down. Passing
   * `this.#post` itself would throw while the instance is being built.
   */
  readonly #queue = new EventQueue((events, options) => this.#post(events, options));
  readonly #disableHooks: (() => void)[] = [];
  #enabled = false;
  #flushTimer?: ReturnType<typeof setInterval>;
  #started = false;
  /**
   * Is not reset on disabling, so a tracker reports one launch at most.
   */
  #launchTracked = false;
  #deviceId?: string;
  #tokenProvider?: () => string | undefined;
  #collectors?: Promise<Collectors>;
  /**
   * `settled` means that the leave is already recorded, which keeps `visibilitychange` followed by
   * `pagehide` from reporting it twice.
   */
  #lastPage?: { pageId: string; enteredAt: number; settled: boolean };

  constructor(runtime: Partial<ZozRuntime> = {}) {
    this.#runtime = { ...pageRuntime, ...runtime };
  }

  /** Starts the flush on leaving, which lasts as long as the page, or until the signal aborts. */
  init(signal?: AbortSignal): void {
    if (this.#started) return;
    this.#started = true;
    const onVisibility = () => (document.visibilityState === 'hidden' ? this.#unloadFlush() : this.#resume());
    document.addEventListener('visibilitychange', onVisibility, { signal });
    window.addEventListener('pagehide', () => this.#unloadFlush(), { signal });
    // The signal removes the two listeners by itself, but not the interval.
    signal?.addEventListener('abort', () => clearInterval(this.#flushTimer));
  }

  /**
   * Switching on acts only on a change from off to on, so a repeated `true` starts no second
   * interval. Switching off runs in full each time, so hooks must bear being called again.
   */
  setEnabled(wanted: boolean): void {
    const wasEnabled = this.#enabled;
    this.#enabled = wanted && this.#runtime.isSupportedRuntime();
    if (!this.#enabled) {
      clearInterval(this.#flushTimer);
      this.#queue.discard();
      // Without this, the same page would count as already seen after the next enabling.
      this.#lastPage = undefined;
      for (const hook of this.#disableHooks) guarded(hook);
    } else if (!wasEnabled) {
      this.#flushTimer = setInterval(() => this.flush(), FLUSH_INTERVAL_MS);
      void this.#installCollectors();
      this.maybeTrackLaunch();
    }
  }

  isEnabled(): boolean {
    return this.#enabled;
  }

  setTokenProvider(provider: () => string | undefined): void {
    this.#tokenProvider = provider;
  }

  onDisabled(hook: () => void): void {
    this.#disableHooks.push(hook);
  }

  track(name: string, props?: TrackProps): void {
    if (!this.#enabled || !name) return;
    this.maybeTrackLaunch();
    this.#record(name, props);
  }

  pageView(pageId: string, props?: TrackProps): void {
    if (!this.#enabled || !pageId) return;
    this.maybeTrackLaunch();
    // Stands after the launch check, so that a repeated view can still report a launch whose token
    // has come meanwhile.
    if (pageId === this.#lastPage?.pageId) return;
    // Must precede the new `#lastPage`, because `#record` takes the page id from there: the leave
    // belongs to the old page, the view to the new one.
    this.#settleLastPage();
    this.#lastPage = { pageId, enteredAt: Date.now(), settled: false };
    this.#record('page_view', props);
  }

  /**
   * Waits for a token. Without one the launch stays open, and the next `track`, new enabling or
   * `pageView` tries again.
   */
  maybeTrackLaunch(): void {
    if (this.#launchTracked || !this.#enabled || !this.#token()) return;
    this.#launchTracked = true;
    this.#record('app_launched');
  }

  flush(): void {
    this.#queue.flush();
  }

  getStats() {
    return { enabled: this.#enabled, queued: this.#queue.length, dropped: this.#queue.droppedCount };
  }

  deviceId(): string {
    this.#deviceId ??= loadOrCreateDeviceId();
    return this.#deviceId;
  }

  async #installCollectors(): Promise<void> {
    try {
      // Keeps the promise, not the result, so that an enabling during the load shares it.
      this.#collectors ??= this.#runtime.loadCollectors(this);
      const collectors = await this.#collectors;
      collectors.install();
      collectors.rescanCurrent();
    } catch {
      // The next enabling tries again.
      this.#collectors = undefined;
    }
  }

  #record(name: string, props?: TrackProps, options?: { immediate: boolean }): void {
    guarded(() => {
      const record: EventRecord = {
        event_name: name,
        client_event_id: randomId(),
        session_id: this.sessionId,
        device_id: this.deviceId(),
        client_ts: Date.now(),
        ...(this.#lastPage && { page_id: this.#lastPage.pageId }),
        ...sanitizeProps(props),
      };
      this.#queue.enqueue(record, options);
    });
  }

  #settleLastPage(): void {
    if (!this.#lastPage || this.#lastPage.settled) return;
    this.#lastPage.settled = true;
    this.#record('page_leave', { duration_ms: Date.now() - this.#lastPage.enteredAt }, { immediate: true });
  }

  #unloadFlush(): void {
    if (!this.#enabled) return;
    // Has to be set before settling, which already enqueues a record for immediate sending.
    this.#queue.unloading = true;
    this.#settleLastPage();
    this.#queue.flushOnUnload();
  }

  /**
   * Restarts the clock so that hidden time is not counted: three seconds visible, a minute hidden
   * and two seconds visible give leaves of 3000 and 2000 ms.
   */
  #resume(): void {
    this.#queue.unloading = false;
    this.#lastPage &&= { ...this.#lastPage, enteredAt: Date.now(), settled: false };
  }

  #token(): string | undefined {
    return guarded(() => this.#tokenProvider?.());
  }

  /**
   * Turns a refused and a failed request alike into `false`, the answer on which the queue
   * retries.
   */
  readonly #post: PostBatch = async (events, { keepalive }) => {
    const token = this.#token();
    const headers = { 'Content-Type': 'application/json', ...(token && { token }) };
    try {
      const body = JSON.stringify({ events });
      // Cookies are left out, so the token header identifies the user. `keepalive` lets the last
      // batch outlive the page.
      return (await this.#runtime.fetch(BATCH_PATH, { method: 'POST', headers, body, credentials: 'omit', keepalive }))
        .ok;
    } catch {
      return false;
    }
  };
}

function loadOrCreateDeviceId(): string {
  // An empty stored value is replaced as well.
  const id = safeLocalStorage.getItem(DEVICE_ID_KEY) || randomId();
  safeLocalStorage.setItem(DEVICE_ID_KEY, id);
  return id;
}

/** The page's usage tracker. Features may call `track` freely: it returns at once while the tracker is off. */
export const Zoz = { shared: new ZozImpl() };
