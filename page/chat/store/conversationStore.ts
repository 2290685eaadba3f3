import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { ConversationWrap } from '@/im/model/conversationWrap';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { addImChannelInfoListener } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_THREAD, type ChannelRef, owningGroupOf } from '@/imClient/channelIds';
import { ConnectStatus } from '@/imClient/connectManager';
import { isImConnected } from '@/imClient/connectStatusListener';
import type { ImClient } from '@/imClient/ImClient';
import type { Unsubscribe } from '@/imClient/listeners';
import type { ImConversation } from '@/imClient/records';
import { ChangeQueue } from './changeQueue';
import { sortConversations } from './conversationRules';
import { renewOutdatedThreads } from './outdatedThreads';
import { createConversationRealtimeHandlers } from './realtimeHandlers';
import { attemptSync } from './syncAttempt';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'conversation-list-refreshed': undefined;
  }
}

/** "space": the list is empty, and a new space or session begins. */
export type ConversationStoreChange = 'data' | 'space' | 'connection';

/** "stale": the list is known to be behind. "unavailable": the last refresh failed and there is no list. */
type Freshness = 'loading' | 'ready' | 'stale' | 'unavailable';

export interface CurrentImConversationSnapshot {
  readonly conversations: readonly ConversationWrap[];
  readonly loading: boolean;
  readonly freshness: Freshness;
  readonly revision: number;
}

interface RefreshOptions {
  /** Silent: the store doesn't turn to loading. */
  reload?: boolean;
  /** Joins the running refresh while that is current. */
  reusePending?: boolean;
}

const LOADING_FALLBACK_MS = 8000;
const TRIES_PER_CYCLE = 3;
const RECONCILE_WAIT_MS = 1000;
const RETRY_MS = 10_000;
const DISPOSED = 'Conversation store disposed';

/**
 * The conversation list of the current space: synced from the service, then kept in step with the IM client. It runs
 * while somebody holds it. A sync may take as long as the REST client lets it, whatever arrives in the meantime.
 */
export class CurrentImConversationStore {
  readonly sdk: ImClient;
  /** Replaced, never changed in place. A conversation that changed has a new wrapper. */
  conversations: readonly ConversationWrap[] = [];
  loading = true;
  freshness: Freshness = 'loading';
  disposed = false;
  /** Of threads that are not listed. */
  readonly lastThreadStatusByChannel = new Map<string, unknown>();

  readonly #changes = new ChangeQueue<ConversationStoreChange>();
  readonly #cleanups: Unsubscribe[] = [];
  #snapshot?: CurrentImConversationSnapshot;
  #revision = 0;
  #hasSnapshot = false;
  #hadLine = false;
  #holders = 0;
  #requestRevision = 0;
  #lifecycleRevision = 0;
  #contextIsCurrent = captureCurrentImConversationSyncContext();
  #snapshotIsCurrent = () => false;
  #pending?: { isCurrent(): boolean; promise: Promise<void> };
  #cancelReconcile?: () => void;
  #retry?: ReturnType<typeof setTimeout>;

  constructor(sdk: ImClient) {
    this.sdk = sdk;
  }

  /** The same object until something changed. */
  readonly getSnapshot = (): CurrentImConversationSnapshot => {
    const { conversations, loading, freshness } = this;
    const held = this.#snapshot;
    // A start and a stop change the freshness without a publication.
    if (held?.revision === this.#revision && held.freshness === freshness) return held;
    this.#snapshot = { conversations, loading, freshness, revision: this.#revision };
    return this.#snapshot;
  };

  readonly subscribe = (listener: (change: ConversationStoreChange) => void): Unsubscribe =>
    this.#changes.subscribe(listener);

  publish(change: ConversationStoreChange): void {
    if (this.disposed) return;
    this.#revision++;
    this.#changes.push(change);
  }

  // The list

  findConversation(channel: ChannelRef): ConversationWrap | undefined {
    return this.conversations.find((wrap) => wrap.channel.isEqual(channel));
  }

  removeConversation(channel: ChannelRef): void {
    this.#remove((wrap) => wrap.channel.isEqual(channel));
  }

  removeThreadsOfParent(groupNo: string): void {
    this.#remove(
      ({ channel }) => channel.channelType === CHANNEL_TYPE_THREAD && owningGroupOf(channel)?.channelID === groupNo,
    );
  }

  /** Sorts a copy of the given list or, without one, the store's own. It publishes nothing. */
  sortConversations(list?: readonly ConversationWrap[]): readonly ConversationWrap[] {
    if (list) return sortConversations(list);
    this.conversations = sortConversations(this.conversations);
    return this.conversations;
  }

  #remove(isGone: (wrap: ConversationWrap) => boolean): void {
    if (!this.conversations.some(isGone)) return;
    this.conversations = this.conversations.filter((wrap) => !isGone(wrap));
    this.publish('data');
  }

  // Holding

  /** The first holder starts the store, and the last release stops it. */
  retain({ syncOnStart = true } = {}): () => void {
    if (this.disposed) throw new Error(DISPOSED);
    let held = true;
    const release = () => {
      if (!held) return;
      held = false;
      this.#holders--;
      this.stopIfUnowned();
    };
    try {
      if (++this.#holders === 1) this.#start(syncOnStart);
    } catch (error) {
      release();
      throw error;
    }
    return release;
  }

  stopIfUnowned(): void {
    if (this.#holders === 0) this.#stop();
  }

  dispose(): void {
    this.disposed = true;
    this.#stop();
    this.#changes.clear();
    this.#forgetList();
    this.#snapshot = undefined;
  }

  #start(syncOnStart: boolean): void {
    const { sdk } = this;
    const lifecycle = ++this.#lifecycleRevision;
    const isRunning = () => !this.disposed && this.#lifecycleRevision === lifecycle && currentImRuntime() === sdk;
    const gate = () => isRunning() && this.#contextIsCurrent() && Boolean(ZERuv.loginInfo.token);
    const catchUp = () => {
      if (!isRunning() || !ZERuv.loginInfo.token) return;
      this.#followContext();
      if (gate()) this.refreshInBackground(true);
    };
    const onContextEvent = () => {
      if (isRunning() && this.#followContext() && gate()) this.refreshInBackground(false);
    };
    /** A sync that was asked for earlier doesn't count, but may be the first that there is to show. */
    const startOver = () => {
      if (!isRunning()) return;
      const first = this.loading && this.#pending?.isCurrent() && this.#pending.promise;
      if (first) return void first.catch(() => {}).then(startOver);
      this.#requestRevision++;
      catchUp();
    };
    const onConnectStatus = (status: ConnectStatus) => {
      if (!isRunning()) return;
      if (status === ConnectStatus.connected) {
        // At a start there was no line to miss anything on.
        if (this.#hadLine) sdk.channelManager.noteOutage();
        this.#hadLine = true;
        // One from before the line was up may lack messages that the line will never bring.
        startOver();
      } else {
        this.#markStale();
      }
      this.publish('connection');
    };

    this.#followContext();
    this.#listenToRealtime(gate);
    this.#cleanups.push(sdk.connectManager.addConnectStatusListener(onConnectStatus));
    this.#cleanups.push(subscribeBus('conversations-outdated', startOver));
    // The root gate sets the first space without a change event, which drops a sync that is under way.
    for (const event of ['space-changed', 'space-ready', 'vz:auth-state-changed'] as const) {
      this.#cleanups.push(subscribeBus(event, onContextEvent));
    }
    // The first sync is dropped when the space was set meanwhile without an event.
    const fallback = setTimeout(() => this.loading && catchUp(), LOADING_FALLBACK_MS);
    this.#cleanups.push(() => clearTimeout(fallback));

    if (isImConnected(sdk)) this.#hadLine = true;
    else this.#markStale();
    if (syncOnStart) catchUp();
  }

  #listenToRealtime(gate: () => boolean): void {
    const handlers = createConversationRealtimeHandlers(this, gate);
    const gated =
      <Event extends unknown[]>(handle: (...event: Event) => void) =>
      (...event: Event) => {
        if (gate()) handle(...event);
      };
    this.#cleanups.push(
      this.sdk.conversationManager.addConversationListener(gated(handlers.conversationListener)),
      addImChannelInfoListener(this.sdk, gated(handlers.channelListener)),
      ZERuv.shared.addMessageDeleteListener(
        gated((message, last) => this.sdk.conversationManager.noteDeleted(message, last)),
      ),
    );
  }

  #stop(): void {
    this.#lifecycleRevision++;
    this.#abandonWork();
    if (this.#hasSnapshot) this.freshness = 'stale';
    for (const cleanup of this.#cleanups.splice(0).reverse()) {
      try {
        cleanup();
      } catch (error) {
        console.error('[im-conversations] cleanup failed', error);
      }
    }
  }

  /** Begins anew when space, session or service are no longer those of the list. Answers whether it did. */
  #followContext(): boolean {
    if (this.#contextIsCurrent()) return false;
    this.#contextIsCurrent = captureCurrentImConversationSyncContext();
    this.#abandonWork();
    this.sdk.conversationManager.conversations = [];
    this.#forgetList();
    this.publish('space');
    return true;
  }

  #abandonWork(): void {
    this.#requestRevision++;
    this.#pending = undefined;
    this.#cancelReconcile?.();
    clearTimeout(this.#retry);
    this.lastThreadStatusByChannel.clear();
  }

  #forgetList(): void {
    this.conversations = [];
    this.#hasSnapshot = false;
    this.loading = true;
    this.freshness = 'loading';
  }

  #markStale(): void {
    if (this.freshness === 'ready') this.freshness = 'stale';
  }

  // Refreshing

  /** Settles when a sync was committed or has failed, or when something newer has overtaken this refresh. */
  refresh({ reload = false, reusePending = false }: RefreshOptions = {}): Promise<void> {
    if (this.disposed) return Promise.reject(new Error(DISPOSED));
    // The root gate sets the space without an event. Unnoticed, that would leave the new list deaf to live changes.
    this.#followContext();
    if (reusePending && this.#pending?.isCurrent()) return this.#pending.promise;

    this.#cancelReconcile?.();
    const request = ++this.#requestRevision;
    const contextIsCurrent = captureCurrentImConversationSyncContext();
    const isCurrent = () =>
      !this.disposed && this.#requestRevision === request && contextIsCurrent() && currentImRuntime() === this.sdk;
    if (!reload) this.#publishBehind({ loading: true, withoutList: 'loading' });
    if (!isCurrent()) return Promise.resolve();

    const promise = this.#runRefresh(isCurrent).finally(() => {
      if (this.#pending?.promise === promise) this.#pending = undefined;
    });
    this.#pending = { isCurrent, promise };
    return promise;
  }

  refreshInBackground(reload: boolean): void {
    this.refresh({ reload, reusePending: true }).catch((error) =>
      console.error('[im-conversations] background sync failed', error),
    );
  }

  /** Resolves once the list of the current space is ready. */
  async ensureSnapshot(): Promise<void> {
    if (this.freshness === 'ready' && this.#snapshotIsCurrent()) return;
    const release = this.retain({ syncOnStart: false });
    try {
      let awaited: Promise<void> | undefined = this.refresh({ reload: true, reusePending: true });
      while (awaited) {
        await awaited;
        awaited = this.#pending?.isCurrent() ? this.#pending.promise : undefined;
      }
    } finally {
      release();
    }
  }

  async #runRefresh(isCurrent: () => boolean): Promise<void> {
    try {
      for (let tries = 1; isCurrent(); tries++) {
        const committed = await attemptSync({
          im: this.sdk,
          canCommit: isCurrent,
          onCommit: (list) => this.#adopt(list, isCurrent),
        });
        if (committed) return;
        if (tries % TRIES_PER_CYCLE > 0 || !isCurrent()) continue;
        this.#publishBehind({ loading: !this.#hasSnapshot, withoutList: 'loading' });
        if (isCurrent()) await this.#waitForReconcile();
      }
    } catch (error) {
      if (!isCurrent()) return;
      this.#publishBehind({ loading: false, withoutList: 'unavailable' });
      this.#retryLater();
      throw error;
    }
  }

  /** No later message makes up for what the list has missed. */
  #retryLater(): void {
    clearTimeout(this.#retry);
    if (this.#holders === 0) return;
    this.#retry = setTimeout(() => this.freshness !== 'ready' && this.refreshInBackground(true), RETRY_MS);
  }

  #adopt(list: ImConversation[], isCurrent: () => boolean): void {
    this.conversations = sortConversations(list.map((conversation) => new ConversationWrap(conversation)));
    this.loading = false;
    this.freshness = 'ready';
    this.#hasSnapshot = true;
    this.#snapshotIsCurrent = captureCurrentImConversationSyncContext();
    this.publish('data');
    if (!isCurrent()) return;
    ZERuv.menus.refresh();
    ZERuv.mittBus.emit('conversation-list-refreshed');
    void renewOutdatedThreads(this.sdk, list, isCurrent);
  }

  #publishBehind({ loading, withoutList }: { loading: boolean; withoutList: Freshness }): void {
    this.loading = loading;
    this.freshness = this.#hasSnapshot ? 'stale' : withoutList;
    this.publish('data');
  }

  /** Whoever cancels the wait has overtaken the refresh that waits. */
  #waitForReconcile(): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        this.#cancelReconcile = undefined;
        resolve();
      };
      const timer = setTimeout(end, RECONCILE_WAIT_MS);
      this.#cancelReconcile = end;
    });
  }
}

const stores = new WeakMap<ImClient, CurrentImConversationStore>();

export function getCurrentImConversationStore(): CurrentImConversationStore {
  const sdk = currentImRuntime();
  const known = stores.get(sdk);
  if (known && !known.disposed) return known;
  const store = new CurrentImConversationStore(sdk);
  stores.set(sdk, store);
  return store;
}
