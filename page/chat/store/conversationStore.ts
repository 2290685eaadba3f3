import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { renewInTurn } from '@/im/channels/renewInTurn';
import { lastMessageInSpace } from '@/im/model/spaceRules';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { wait } from '@/im/services/wait';
import { addImChannelInfoListener } from '@/imClient/cache/channelInfo';
import { addImSubscriberChangeListener } from '@/imClient/cache/subscribers';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import { systemClock } from '@/imClient/clock';
import { ConnectStatus } from '@/imClient/connectManager';
import { isImConnected } from '@/imClient/connectStatusListener';
import type { ImClient } from '@/imClient/ImClient';
import type { Unsubscribe } from '@/imClient/listeners';
import type { ImConversation, Message } from '@/imClient/records';
import { ConversationList } from './conversationList';
import { createConversationRealtimeHandlers } from './realtimeHandlers';
import { attemptSync } from './syncAttempt';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'conversation-list-refreshed': undefined;
  }
}

interface RefreshOptions {
  /** Silent: the list doesn't turn to loading. */
  reload?: boolean;
  /** Joins the running refresh. */
  reusePending?: boolean;
}

const TRIES_PER_CYCLE = 3;
const RECONCILE_WAIT_MS = 1000;
const RETRY_MS = 10_000;

/**
 * The conversation list of the current space: synced from the service, then kept in step with the IM client. It runs
 * while somebody holds it. A sync may take as long as the REST client lets it, whatever arrives in the meantime.
 */
export class CurrentImConversationStore extends ConversationList {
  readonly sdk: ImClient;
  readonly #holders = new Set<object>();
  readonly #cleanups: Unsubscribe[] = [];
  /** Whether account, space and service still are those of the list. */
  #contextIsCurrent = captureCurrentImConversationSyncContext();
  #hadLine = false;
  #running?: Promise<void>;
  /** Ends the last refresh, and whatever has followed from it. */
  #overtaking = new AbortController();

  constructor(sdk: ImClient) {
    super();
    this.sdk = sdk;
  }

  /** The first holder starts the store, and the last release stops it. */
  retain({ syncOnStart = true } = {}): () => void {
    const holder = {};
    this.#holders.add(holder);
    if (this.#holders.size === 1) this.#start(syncOnStart);
    return () => {
      if (this.#holders.delete(holder) && this.#holders.size === 0) this.#stop();
    };
  }

  /** Takes it from all who hold it. */
  dispose(): void {
    this.#holders.clear();
    this.#stop();
  }

  /** Settles when a sync was committed or has failed, or when something newer has overtaken this refresh. */
  refresh({ reload = false, reusePending = false }: RefreshOptions = {}): Promise<void> {
    if (!this.#isWanted) return Promise.resolve();
    this.#followContext();
    if (reusePending && this.#running) return this.#running;
    if (!reload) this.fallBehind('loading');

    this.#overtake();
    this.#overtaking = new AbortController();
    const running = this.#sync(this.#overtaking.signal).finally(() => {
      if (this.#running === running) this.#running = undefined;
    });
    this.#running = running;
    return running;
  }

  refreshInBackground(reload: boolean): void {
    this.refresh({ reload, reusePending: true }).catch((error) =>
      console.error('[im-conversations] background sync failed', error),
    );
  }

  /** Resolves once the list of the current space is ready. */
  async ensureSnapshot(): Promise<void> {
    if (this.freshness === 'ready' && this.#contextIsCurrent()) return;
    const release = this.retain({ syncOnStart: false });
    try {
      do {
        await this.refresh({ reload: true, reusePending: true });
      } while (this.#running);
    } finally {
      release();
    }
  }

  get #isWanted(): boolean {
    return this.#holders.size > 0 && currentImRuntime() === this.sdk && Boolean(ZERuv.loginInfo.token);
  }

  readonly #isInStep = (): boolean => this.#isWanted && this.#contextIsCurrent();

  #start(syncOnStart: boolean): void {
    const { sdk } = this;
    const handlers = createConversationRealtimeHandlers(sdk, this, this.#isInStep, this.#syncNext);
    this.#cleanups.push(
      handlers.stop,
      sdk.conversationManager.addConversationListener(handlers.conversationListener),
      addImChannelInfoListener(sdk, handlers.channelListener),
      addImSubscriberChangeListener(sdk, handlers.memberListener),
      ZERuv.shared.addMessageDeleteListener((message, last) => this.#onDeleted(message, last)),
      sdk.connectManager.addConnectStatusListener((status) => this.#onConnectStatus(status)),
      subscribeBus('conversations-outdated', () => this.#startOver()),
    );
    for (const event of ['space-changed', 'space-ready', 'vz:auth-state-changed'] as const) {
      this.#cleanups.push(subscribeBus(event, () => this.#followContext() && this.refreshInBackground(false)));
    }
    if (isImConnected(sdk)) this.#hadLine = true;
    else this.fallBehind();
    if (syncOnStart) this.refreshInBackground(true);
  }

  #stop(): void {
    this.#overtake();
    for (const cleanup of this.#cleanups.splice(0)) cleanup();
    this.fallBehind();
  }

  #onDeleted(message: Message, last?: Message): void {
    const manager = this.sdk.conversationManager;
    const conversation = manager.findConversation(message.channel);
    const hasLast = () => conversation !== undefined && lastMessageInSpace(conversation) !== undefined;
    const hadLast = hasLast();
    manager.noteDeleted(message, last);
    // The one before it may be older than what the chat has loaded. Of many that go at once, one empties the row.
    if (hadLast && !hasLast()) this.#startOver();
  }

  #onConnectStatus(status: ConnectStatus): void {
    if (status !== ConnectStatus.connected) {
      this.fallBehind();
      return;
    }
    // At a start there was no line to miss anything on.
    if (this.#hadLine) this.sdk.channelManager.noteOutage();
    this.#hadLine = true;
    // A sync from before the line was up may lack messages that the line will never bring.
    this.#startOver();
  }

  /** Begins anew when space, session or service are no longer those of the list. Answers whether it did. */
  #followContext(): boolean {
    if (this.#contextIsCurrent()) return false;
    this.#contextIsCurrent = captureCurrentImConversationSyncContext();
    this.#overtake();
    this.sdk.conversationManager.conversations = [];
    this.forgetAll();
    return true;
  }

  /** A sync that was asked for earlier doesn't count, but may be the first that there is to show. */
  #startOver(): void {
    if (this.loading && this.#running) {
      void this.#running.catch(() => {}).then(() => this.#startOver());
    } else {
      this.#overtake();
      this.refreshInBackground(true);
    }
  }

  /** After the sync that is under way. Chats may come back one after another, and would put off its answer each time. */
  readonly #syncNext = (): void => {
    void Promise.resolve(this.#running)
      .catch(() => {})
      .then(() => this.refreshInBackground(true));
  };

  #overtake(): void {
    this.#overtaking.abort();
    this.#running = undefined;
  }

  async #sync(signal: AbortSignal): Promise<void> {
    try {
      for (let tries = 1; !signal.aborted; tries++) {
        // Somebody has set the space without an event, and the answer for the one before was dropped.
        if (!this.#isInStep()) return this.refresh();
        const isComplete = await attemptSync({
          im: this.sdk,
          signal,
          onCommit: (list) => this.#adopt(list, signal),
        });
        if (isComplete || signal.aborted) return;
        this.fallBehind();
        if (tries % TRIES_PER_CYCLE === 0) await wait(systemClock, RECONCILE_WAIT_MS, signal);
      }
    } catch (error) {
      if (signal.aborted) return;
      this.fallBehind('unavailable');
      // No later message makes up for what the list has missed.
      wait(systemClock, RETRY_MS, signal).then(
        () => this.refreshInBackground(true),
        () => {},
      );
      throw error;
    }
  }

  #adopt(list: ImConversation[], signal: AbortSignal): void {
    this.replaceAll(list);
    if (signal.aborted) return;
    ZERuv.menus.refresh();
    ZERuv.mittBus.emit('conversation-list-refreshed');
    // A sync tells of people and groups, but not of a thread's name, archiving or muting.
    for (const { channel } of list) {
      const isThread = channel.channelType === CHANNEL_TYPE_THREAD;
      if (isThread && this.sdk.channelManager.isOutdated(channel)) void renewInTurn(this.sdk, channel);
    }
  }
}

const stores = new WeakMap<ImClient, CurrentImConversationStore>();

export function getCurrentImConversationStore(): CurrentImConversationStore {
  const sdk = currentImRuntime();
  const store = stores.get(sdk) ?? new CurrentImConversationStore(sdk);
  stores.set(sdk, store);
  return store;
}
