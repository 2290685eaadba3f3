import { isRecent } from '@/imClient/clock';
import { Listeners, type Unsubscribe } from '@/imClient/listeners';
import { QuickMuteApiService, type QuickMuteRequest } from './quickMuteApiService';
import { getStoredScope, scopeStorageKey, storeScope } from './quickMuteScope';
import {
  clockOffset,
  isInForce,
  type NotificationPause,
  parseQuickMuteCMD,
  type QuickMuteScope,
  type QuickMuteState,
} from './quickMuteState';

/** A timer stands still while the machine sleeps, so a long pause looks at the clock every hour. */
const LONGEST_WAIT_MS = 3_600_000;
const CONFIRM_EXPIRY_MS = 5000;
const FRESH_MS = 3000;

/** The account's pause of notifications. A state of a lower revision never replaces the one that is held. */
export class QuickMuteStore {
  readonly #service: typeof QuickMuteApiService;
  readonly #listeners = new Listeners<[QuickMuteState]>();
  #state: QuickMuteState = { active: false, scope: getStoredScope(''), revision: 0 };
  #userId = '';
  #serverOffset = 0;
  #loaded = false;
  #loadedAt = 0;
  /** Raised by a mutation and by a reset: whatever was asked for before is out of date. */
  #version = 0;
  #inFlight?: Promise<QuickMuteState>;
  #expiryTimer?: ReturnType<typeof setTimeout>;

  constructor(service = QuickMuteApiService) {
    this.#service = service;
    // Any window may be the one that alerts, so all have to know what another has chosen.
    globalThis.addEventListener?.('storage', ({ key }) => {
      if (key === scopeStorageKey(this.#userId)) this.#change({ scope: getStoredScope(this.#userId) });
    });
  }

  /** What is held right now, without loading. */
  readonly getSnapshot = (): QuickMuteState => this.#state;

  readonly subscribe = (listener: (state: QuickMuteState) => void): Unsubscribe => this.#listeners.add(listener);

  /** The service has told the state only a moment ago. */
  get isFresh(): boolean {
    return this.#loaded && isRecent(this.#loadedAt, FRESH_MS);
  }

  /** The service's time in milliseconds. Until the service has told it, this computer's. */
  serverNow(): number {
    return Date.now() + this.#serverOffset;
  }

  /** Until the service has told the state, each use asks for it. Never rejects. */
  async getState(): Promise<QuickMuteState> {
    if (!this.#loaded) return this.refresh();
    if (this.#state.active && !isInForce(this.#state, this.serverNow())) this.#change({ active: false });
    return this.#state;
  }

  /** Never rejects: a failure leaves the state as it was. */
  refresh(): Promise<QuickMuteState> {
    if (this.#inFlight) return this.#inFlight;
    const refreshing = this.#applyUnlessOvertaken(this.#service.getState())
      .catch(() => this.#state)
      .finally(() => {
        if (this.#inFlight === refreshing) this.#inFlight = undefined;
      });
    this.#inFlight = refreshing;
    return refreshing;
  }

  setMute(request: QuickMuteRequest): Promise<QuickMuteState> {
    this.#version++;
    return this.#applyUnlessOvertaken(this.#service.setMute(request));
  }

  resume(): Promise<QuickMuteState> {
    this.#version++;
    return this.#applyUnlessOvertaken(this.#service.resume());
  }

  setScope(scope: QuickMuteScope): void {
    storeScope(scope, this.#userId);
    this.#change({ scope });
  }

  /** A change that the service has pushed. Answers whether it was applied. */
  applyRemoteCMD(param: unknown): boolean {
    const pushed = parseQuickMuteCMD(param);
    const held = this.#state.revision;
    const missedChanges = !pushed || (held > 0 && pushed.revision > held + 1);
    if (missedChanges) void this.refresh();
    if (!pushed || pushed.revision <= held) return false;
    this.#apply(pushed);
    return true;
  }

  reset(): void {
    this.#version++;
    clearTimeout(this.#expiryTimer);
    this.#inFlight = undefined;
    this.#loaded = false;
    this.#publish({ active: false, scope: getStoredScope(this.#userId), revision: 0 });
  }

  /** Resets the store for that user. */
  setUserId(uid: string): QuickMuteState {
    this.#userId = uid;
    this.reset();
    return this.#state;
  }

  async #applyUnlessOvertaken(request: Promise<NotificationPause>): Promise<QuickMuteState> {
    const version = this.#version;
    const pause = await request;
    if (version === this.#version) this.#apply(pause);
    return this.#state;
  }

  #apply(pause: NotificationPause): void {
    if (pause.revision < this.#state.revision) return;
    this.#serverOffset = pause.serverOffset ?? clockOffset(pause.serverTime, Date.now()) ?? this.#serverOffset;
    this.#loaded = true;
    this.#loadedAt = Date.now();
    const state = { ...pause, active: isInForce(pause, this.serverNow()), scope: this.#state.scope };
    this.#scheduleExpiry(state);
    this.#publish(state);
  }

  #scheduleExpiry({ active, mode, endAt }: NotificationPause): void {
    clearTimeout(this.#expiryTimer);
    if (!active || mode === 'manual' || !endAt) return;
    const wait = Math.min(Math.max(endAt - this.serverNow(), 0), LONGEST_WAIT_MS);
    this.#expiryTimer = setTimeout(() => void this.#expire(endAt), wait);
  }

  /** The service has the last word. When it can't be reached, the pause ends here all the same. */
  async #expire(endAt: number): Promise<void> {
    const isSamePause = () => this.#state.active && this.#state.endAt === endAt;
    if (!isSamePause()) return;
    if (endAt > this.serverNow()) return this.#scheduleExpiry(this.#state);
    await this.refresh();
    if (!isSamePause()) return;
    clearTimeout(this.#expiryTimer);
    this.#expiryTimer = setTimeout(() => void this.refresh(), CONFIRM_EXPIRY_MS);
    this.#change({ active: false, endAt: undefined });
  }

  #change(fields: Partial<QuickMuteState>): void {
    this.#publish({ ...this.#state, ...fields });
  }

  #publish(state: QuickMuteState): void {
    this.#state = state;
    this.#listeners.emit(state);
  }
}

export const quickMuteStore = new QuickMuteStore();
