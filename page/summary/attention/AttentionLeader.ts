import { readStoredJson, type SafeStorage, safeLocalStorage } from '@/framework/session/safeStorage';
import { keepFresh } from '@/framework/timing/keepFresh';
import { isJsonObject } from '@/imClient/frames';

const HEARTBEAT_MS = 3000;
const STALE_AFTER_MS = 2.5 * HEARTBEAT_MS;

interface LeaderOptions {
  /** Windows with another scope elect a leader of their own. */
  scopeId: string;
  onChange(isLeader: boolean): void;
  isVisible?(): boolean;
  storage?: SafeStorage;
}

/**
 * Chooses one of the visible windows of a login, by a lease in the storage that all of them share. Two can believe
 * themselves chosen until the next heartbeat. Where nothing can be stored, each window is its own leader. The lease of a
 * window that is left alone grows old between its heartbeats, so one that is in use takes over.
 */
export class AttentionLeader {
  readonly #id = `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`;
  readonly #key: string;
  readonly #onChange: LeaderOptions['onChange'];
  readonly #isVisible: () => boolean;
  readonly #storage: SafeStorage;
  #isLeader = false;
  #endHeartbeat?: () => void;

  constructor({ scopeId, onChange, isVisible, storage = safeLocalStorage }: LeaderOptions) {
    this.#key = ['zuno:summary-attention-leader', scopeId].filter(Boolean).join(':');
    this.#onChange = onChange;
    this.#isVisible = isVisible ?? (() => document.visibilityState === 'visible');
    this.#storage = storage;
  }

  start(): void {
    this.#endHeartbeat ??= keepFresh(HEARTBEAT_MS, this.#decide);
    document.addEventListener('visibilitychange', this.#decide);
    window.addEventListener('pageshow', this.#decide);
    window.addEventListener('pagehide', this.#resign);
    this.#decide();
  }

  stop(): void {
    this.#endHeartbeat?.();
    this.#endHeartbeat = undefined;
    document.removeEventListener('visibilitychange', this.#decide);
    window.removeEventListener('pageshow', this.#decide);
    window.removeEventListener('pagehide', this.#resign);
    this.#resign();
  }

  readonly #decide = (): void => {
    const holder = this.#readHolder();
    if (!this.#isVisible()) this.#resign();
    else if (holder !== undefined && holder !== this.#id) this.#set(false);
    else this.#set(this.#claim());
  };

  /** The others needn't wait for the lease to grow old. */
  readonly #resign = (): void => {
    if (this.#readHolder() === this.#id) this.#storage.removeItem(this.#key);
    this.#set(false);
  };

  /** Answers whether nobody else has written meanwhile. */
  #claim(): boolean {
    const isStored = this.#storage.setItem(this.#key, JSON.stringify({ id: this.#id, ts: Date.now() }));
    return !isStored || this.#readHolder() === this.#id;
  }

  /** Nobody holds a lease that is old, or dated in the future by a clock that was wrong. */
  #readHolder(): string | undefined {
    const lease = this.#readLease();
    const age = Date.now() - (lease?.ts ?? Number.NEGATIVE_INFINITY);
    return age >= -HEARTBEAT_MS && age <= STALE_AFTER_MS ? lease?.id : undefined;
  }

  #readLease(): { id: string; ts: number } | undefined {
    const lease = readStoredJson(this.#storage, this.#key);
    return isJsonObject(lease) && typeof lease.id === 'string' ? { id: lease.id, ts: Number(lease.ts) } : undefined;
  }

  #set(isLeader: boolean): void {
    if (isLeader === this.#isLeader) return;
    this.#isLeader = isLeader;
    this.#onChange(isLeader);
  }
}
