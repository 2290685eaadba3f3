/*
 * Runs a chat session over adapters that supply the transport: it connects, opens conversations,
 * subscribes to their channels and undoes these steps again. The work goes through one promise
 * queue, and counters raised meanwhile let running work see that it is out of date. What the
 * connection and the current conversation still hold is kept in flags that fall only when the
 * undoing succeeds, so a later stop or start repeats just what is left. Callers learn the outcome
 * from promises, listeners from status and error events. After a failed teardown the client takes
 * no new conversation until it is stopped and started.
 */
import {
  type ChatBootstrap,
  type ChatChannelRef,
  type ChatConnectionAdapter,
  type ChatConnectionContext,
  type ChatConversationAdapter,
  type ChatConversationHandle,
  type ChatMessageAdapter,
  type ChatSubscribeAdapter,
  unavailableMessagePort,
} from './chatAdapters';
import { ChatConversationSupersededError, callGuarded, combineFailures, gather } from './chatErrors';
import { ManagedConversationLease } from './managedConversationLease';

export const ChatClientStatus = {
  Idle: 'idle',
  Connecting: 'connecting',
  Connected: 'connected',
  Disconnected: 'disconnected',
  Failed: 'failed',
  Stopped: 'stopped',
} as const;
export type ChatClientStatus = (typeof ChatClientStatus)[keyof typeof ChatClientStatus];

export const ChatClientEvent = {
  StatusChanged: 'statusChanged',
  ConversationOpened: 'conversationOpened',
  ConversationClosed: 'conversationClosed',
  Error: 'error',
  MessageReceived: 'messageReceived',
  MessageStatusChanged: 'messageStatusChanged',
} as const;
export type ChatClientEvent = (typeof ChatClientEvent)[keyof typeof ChatClientEvent];

interface EventArguments {
  statusChanged: [status: ChatClientStatus, previous: ChatClientStatus];
  conversationOpened: [channel: ChatChannelRef];
  conversationClosed: [channel: ChatChannelRef];
  error: [error: Error];
  messageReceived: [message: unknown];
  messageStatusChanged: [messageKey: string, status: unknown];
}
type Listener<Event extends ChatClientEvent> = (...args: EventArguments[Event]) => void;

/** What the adapters hold for one conversation. Each mark falls as its step is undone, so a retry skips that step. */
interface Holding {
  handle: ChatConversationHandle;
  opened: boolean;
  subscribed: boolean;
  lease?: ManagedConversationLease;
}

/**
 * Owns one chat connection and the one conversation that is open on it. Starts, stops, opens and releases run one after
 * another on a queue; the generation and the epoch change at the call, which is what makes late results harmless.
 */
export class ManagedChatClient {
  readonly messages: ChatMessageAdapter;

  readonly #connection: ChatConnectionAdapter;
  readonly #conversations: ChatConversationAdapter;
  readonly #subscriptions?: ChatSubscribeAdapter;
  readonly #listeners: { [Event in ChatClientEvent]: Set<Listener<Event>> } = {
    statusChanged: new Set(),
    conversationOpened: new Set(),
    conversationClosed: new Set(),
    error: new Set(),
    messageReceived: new Set(),
    messageStatusChanged: new Set(),
  };
  #status: ChatClientStatus = ChatClientStatus.Idle;
  #queue: Promise<unknown> = Promise.resolve();
  #current?: Holding;
  #started = false;
  /**
   * Rises before connecting and falls after a clean disconnect, so that it also covers an attempt
   * that failed halfway.
   */
  #needsDisconnect = false;
  #connectionAvailable = true;
  #openGeneration = 0;
  /**
   * Marks the start whose reports count. Start, stop, start gives 1, 2, 3, so the context of the
   * first start, made with 1, stays silent during the second.
   */
  #connectionEpoch = 0;
  #connectionContext = this.#createContext(0);
  #backgroundTeardownError?: Error;

  constructor(
    connection: ChatConnectionAdapter,
    conversations: ChatConversationAdapter,
    options: { subscribeAdapter?: ChatSubscribeAdapter; messageAdapter?: ChatMessageAdapter } = {},
  ) {
    this.#connection = connection;
    this.#conversations = conversations;
    this.#subscriptions = options.subscribeAdapter;
    this.messages = options.messageAdapter ?? unavailableMessagePort;
  }

  get status(): ChatClientStatus {
    return this.#status;
  }

  /**
   * Hides a lease from the moment of its release, though the adapters may still be at work on it.
   */
  get activeConversation(): ManagedConversationLease | undefined {
    const lease = this.#current?.lease;
    return lease?.released ? undefined : lease;
  }

  get connectionContext(): ChatConnectionContext {
    return this.#connectionContext;
  }

  getSnapshot() {
    return { status: this.status, activeConversation: this.activeConversation };
  }

  subscribe<Event extends ChatClientEvent>(event: Event, listener: Listener<Event>): () => void {
    this.#listeners[event].add(listener);
    return () => void this.#listeners[event].delete(listener);
  }

  start(bootstrap: ChatBootstrap): Promise<void> {
    return this.#enqueue(async () => {
      // A failed teardown leaves this flag set, so a start without a stop before it resolves and
      // changes nothing.
      if (this.#started) return;
      // Remains of a stop that failed go first: otherwise the new connection would begin with the
      // old conversation or beside the old connection.
      await this.#tearDown(this.#current);
      const leftOver = await this.#disconnect();
      if (leftOver.length > 0) throw this.#fail('start cleanup', leftOver);

      const epoch = ++this.#connectionEpoch;
      await this.#connect(bootstrap, epoch);
      this.#started = true;
      // A stop was called while the adapter connected: Connected is not announced, and the queued
      // stop undoes the connection.
      if (epoch !== this.#connectionEpoch) return;
      this.#setStatus(this.#connectionAvailable ? ChatClientStatus.Connected : ChatClientStatus.Disconnected);
    });
  }

  stop(): Promise<void> {
    // Raised before queueing, so that an open already under way gives up at its next check and
    // late connection reports are ignored.
    this.#openGeneration++;
    this.#connectionEpoch++;
    return this.#enqueue(async () => {
      // A lease that is still current gets a new try, whose outcome replaces that of the earlier one.
      const failures = !this.#current && this.#backgroundTeardownError ? [this.#backgroundTeardownError] : [];
      this.#backgroundTeardownError = undefined;
      failures.push(...(await gather(() => this.#tearDown(this.#current))));
      for (const failure of await this.#disconnect()) {
        failures.push(failure);
        this.#emit(ChatClientEvent.Error, failure);
      }
      // Stopped even after failures: the client can be started again, and that start retries what
      // remains.
      this.#started = false;
      this.#setStatus(ChatClientStatus.Stopped);
      if (failures.length > 0) throw combineFailures('stop', failures);
    });
  }

  openConversation(channel: ChatChannelRef): Promise<ManagedConversationLease> {
    // The newest call wins. If A takes 1 and B takes 2 while A is in the adapter, A finds 1
    // against 2 and gives up.
    const generation = ++this.#openGeneration;
    const checkSuperseded = () => {
      if (generation !== this.#openGeneration || !this.#started) throw new ChatConversationSupersededError();
    };
    return this.#enqueue(async () => {
      this.#checkUsable();
      checkSuperseded();
      // For an overtaken request the adapter's own failure gives way to the superseded error,
      // which `holdConversation` ignores.
      const handle = await this.#conversations.openConversation(channel).catch((failure: unknown) => {
        checkSuperseded();
        throw failure;
      });
      const holding: Holding = { handle, opened: true, subscribed: false };
      try {
        checkSuperseded();
        // The old conversation goes only now, so an open that the adapter refuses leaves it in
        // place.
        await this.#tearDown(this.#current);
        checkSuperseded();
        holding.subscribed = await this.#subscribeChannel(channel);
        checkSuperseded();
      } catch (failure) {
        // The new handle belongs to no lease yet, so it is closed here. A failure of this cleanup
        // replaces the first one.
        await this.#undo(holding, 'superseded conversation cleanup');
        throw failure;
      }
      holding.lease = new ManagedConversationLease(handle, () => this.#releaseInBackground(holding));
      this.#current = holding;
      this.#emit(ChatClientEvent.ConversationOpened, channel);
      return holding.lease;
    });
  }

  #checkUsable(): void {
    if (!this.#started) throw new Error('ManagedChatClient.openConversation: client is not started.');
    if (this.#status === ChatClientStatus.Failed) {
      throw new Error(
        'ManagedChatClient.openConversation: client must be restarted after an adapter teardown failure.',
      );
    }
  }

  async #connect(bootstrap: ChatBootstrap, epoch: number): Promise<void> {
    this.#connectionAvailable = true;
    this.#connectionContext = this.#createContext(epoch);
    this.#setStatus(ChatClientStatus.Connecting);
    this.#needsDisconnect = true;
    const [failure] = await gather(() => this.#connection.connect(bootstrap, this.#connectionContext));
    if (!failure) return;

    // Retires the context of this attempt, so that its late reports can't change the status.
    this.#connectionEpoch++;
    const cleanupFailures = await this.#disconnect();
    if (cleanupFailures.length > 0) throw this.#fail('start', [failure, ...cleanupFailures]);
    this.#setStatus(ChatClientStatus.Failed);
    throw failure;
  }

  #disconnect(): Promise<Error[]> {
    return gather(async () => {
      if (this.#needsDisconnect) await this.#connection.disconnect();
      this.#needsDisconnect = false;
    });
  }

  #createContext(epoch: number): ChatConnectionContext {
    const { Connected, Connecting, Disconnected } = ChatClientStatus;
    return {
      onConnectionLost: () => {
        if (epoch !== this.#connectionEpoch) return;
        this.#connectionAvailable = false;
        if (this.#status === Connected || this.#status === Connecting) this.#setStatus(Disconnected);
      },
      onConnectionRestored: () => {
        if (epoch !== this.#connectionEpoch) return;
        this.#connectionAvailable = true;
        // Before the start has finished, a restored connection means only that connecting goes on.
        if (this.#status === Disconnected) this.#setStatus(this.#started ? Connected : Connecting);
      },
    };
  }

  /** A conversation works without its subscription, so a failure here is announced and doesn't fail the open. */
  async #subscribeChannel(channel: ChatChannelRef): Promise<boolean> {
    const subscriptions = this.#subscriptions;
    if (!subscriptions) return false;
    const failures = await gather(() => subscriptions.subscribe(channel));
    if (failures.length > 0) this.#emit(ChatClientEvent.Error, combineFailures('conversation subscription', failures));
    return failures.length === 0;
  }

  #releaseInBackground(holding: Holding): void {
    void this.#enqueue(async () => {
      const [failure] = await gather(() => this.#tearDown(holding));
      if (failure && this.#status !== ChatClientStatus.Stopped) this.#backgroundTeardownError = failure;
    });
  }

  /** A lease whose teardown fails stays current, so that the next teardown tries again what is left. */
  async #tearDown(holding: Holding | undefined): Promise<void> {
    if (!holding) return;
    holding.lease?.markReleased();
    await this.#undo(holding, 'conversation teardown');
    // When A is released while B is opening, the open has already undone A by the time this runs,
    // and B must stay current.
    if (this.#current === holding) this.#current = undefined;
  }

  /**
   * Closing and unsubscribing are gathered apart, so a failed close doesn't prevent the
   * unsubscribe. If only the unsubscribe fails, `opened` is already false and the next try goes
   * straight to unsubscribing.
   */
  async #undo(holding: Holding, operation: string): Promise<void> {
    const { channel } = holding.handle;
    const closing = await gather(async () => {
      if (!holding.opened) return;
      await this.#conversations.closeConversation(holding.handle);
      holding.opened = false;
      if (holding.lease) this.#emit(ChatClientEvent.ConversationClosed, channel);
    });
    const unsubscribing = await gather(async () => {
      if (holding.subscribed) await this.#subscriptions?.unsubscribe(channel);
      holding.subscribed = false;
    });
    const failures = [...closing, ...unsubscribing];
    if (failures.length > 0) throw this.#fail(operation, failures);
  }

  #fail(operation: string, failures: Error[]): Error {
    const error = combineFailures(operation, failures);
    this.#setStatus(ChatClientStatus.Failed);
    this.#emit(ChatClientEvent.Error, error);
    return error;
  }

  /**
   * The caller gets the real outcome, while the queue goes on from a promise that never rejects,
   * since one failure would otherwise block the operations after it. An operation that awaits
   * another queued one from inside would wait for itself.
   */
  #enqueue<T>(operation: () => Promise<T>): Promise<T> {
    const outcome = this.#queue.then(operation);
    this.#queue = outcome.catch(() => {});
    return outcome;
  }

  #setStatus(status: ChatClientStatus): void {
    const previous = this.#status;
    this.#status = status;
    // Listeners run after the change and can read the new status; setting the same status again
    // announces nothing.
    if (status !== previous) this.#emit(ChatClientEvent.StatusChanged, status, previous);
  }

  #emit<Event extends ChatClientEvent>(event: Event, ...args: EventArguments[Event]): void {
    // Goes over a copy: a listener that subscribes another during the event doesn't bring it into
    // this round.
    for (const listener of [...this.#listeners[event]]) callGuarded(() => listener(...args));
  }
}
