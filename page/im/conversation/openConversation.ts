import type { BusEvents } from '@/framework/app/bus';
import { addImChannelInfoListener, fetchImChannelInfo, getImChannelInfo } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, type ChannelRef, owningGroupOf } from '@/imClient/channelIds';
import { ConnectStatus } from '@/imClient/connectManager';
import { isSystemContentType } from '@/imClient/contentRegistry';
import type { Unsubscribe } from '@/imClient/listeners';
import {
  Channel,
  type ChannelInfo,
  type CommandMessage,
  ConversationAction,
  lastSeqOf,
  type Message,
  type SendAck,
} from '@/imClient/records';
import { applyMsgLevelExternalFieldsWithFallback } from '../convert/senderSpace';
import { MessageWrap } from '../message/messageWrap';
import { MessageContentTypeConst } from '../model/contentTypes';
import { isFromOtherSpace, lastStoredInSpace } from '../model/spaceRules';
import { isImReadAttentionAllowed, subscribeImReadAttention } from '../services/readAttention';
import { readUnreadClear } from '../services/unreadClear';
import { MessageChanges } from './changes/messageChanges';
import { ProgressFallback } from './changes/progressFallback';
import { type ClearedChannel, onClearChannelMessages } from './clearChannelMessages';
import type { ConversationEnv } from './conversationEnv';
import type { ConversationHost } from './conversationHost';
import { deletionsIn } from './deletions';
import { leftConversationsOf } from './leftConversations';
import { isFoldSessionSummaryMessage } from './list/foldSession';
import { messageKeyOf } from './list/messageOrder';
import { Timeline } from './list/timeline';
import { Members } from './members';
import { Navigator } from './paging/navigator';
import { Pager } from './paging/pager';
import { Dispatcher } from './sending/dispatcher';
import { OpenSlot } from './unread/openSlot';
import { UnreadCounter } from './unread/unreadCounter';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'task-upload-failed': { channelKey: string };
    'emoji-manifest-updated': undefined;
  }
}

/** More are not worth their memory when the conversation is left. */
const MOST_LEFT_MESSAGES = 300;

interface View {
  notify(afterRender?: () => void): void;
  beforePage(messages: readonly MessageWrap[]): void;
  onFirstPageShown(): void;
}

/**
 * The parts of an open conversation, and what each event of the IM client and of the page means for them. When the view
 * goes, its messages are followed for a while, in case the user comes back.
 */
export class OpenConversation {
  readonly channel: Channel;
  readonly timeline: Timeline;
  readonly pager: Pager;
  readonly navigator: Navigator;
  readonly dispatcher: Dispatcher;
  readonly members: Members;
  /** An auxiliary view has none. */
  readonly slot?: OpenSlot;
  unread: UnreadCounter;
  /** The shown message with the highest sequence that is known. */
  lastMessage?: MessageWrap;
  /** The user has scrolled away from the end, so what happens there must not move the list. */
  isReadingOlder = false;
  /** The user has gone on reading since they sent what comes into the list only now. */
  hasReadOn = false;
  /** The view's own note, for the next one. */
  readonly rowHeights = new Map<string, number>();
  readonly #host: ConversationHost;
  readonly #progress: ProgressFallback;
  readonly #changes: MessageChanges;
  readonly #resends = new WeakMap<Message, Promise<Message>>();
  /** While a page enters the list. */
  #showRead?: () => void;
  #view?: View;
  /** Account, space and service are those of the view. */
  #isCurrent = () => false;
  /** For what happens to the messages. */
  #following: Unsubscribe[] = [];
  /** For what else a view has to know, or for what ends a conversation that was left. */
  #watching: Unsubscribe[] = [];

  constructor(channel: Channel, env: ConversationEnv, isMain: boolean) {
    const host: ConversationHost = {
      channel,
      env,
      conversation: () => env.im.conversationManager.findConversation(channel),
      isOpen: () => this.#view !== undefined,
      notify: (afterRender) => this.#view?.notify(afterRender),
    };
    const timeline = new Timeline(host);
    this.channel = channel;
    this.#host = host;
    this.timeline = timeline;
    this.dispatcher = new Dispatcher(host, timeline);
    this.members = new Members(host);
    this.slot = isMain ? new OpenSlot(host) : undefined;
    this.#progress = new ProgressFallback(host, timeline);
    this.#changes = new MessageChanges({ ...host, notify: () => this.#showChange() }, timeline, this.#progress);
    this.pager = new Pager(host, timeline, {
      beforePage: (page, replacesAll) => {
        this.#changes.catchUp(page, replacesAll);
        this.#showRead = this.#noteRead();
        this.#view?.beforePage(page.messages);
      },
      afterPage: (page) => {
        this.#showRead?.();
        this.unread.notePage(page, !timeline.hasNewer);
        this.#progress.notePage(page.messages);
        this.#noteLast(page.messages);
        if (!this.isReadingOlder) this.#showTyping();
      },
    });
    this.unread = this.#countUnread();
    this.navigator = new Navigator(host, {
      timeline,
      pager: this.pager,
      unread: () => this.unread,
      resyncSubscribers: () => void this.members.resync(),
      onReplaced: (isFirst) => {
        if (isFirst) this.#view?.onFirstPageShown();
        this.#ensureBotChannelInfos();
      },
    });
  }

  /** Whether the messages that are held show the place where the list opens now. Then they are ready to be drawn. */
  reopenAt(messageSeq: number): boolean {
    this.unread = this.#countUnread();
    const isReady = this.navigator.reopenAt(messageSeq);
    // Somebody may have begun while nobody looked.
    if (isReady) this.#showTyping();
    return isReady;
  }

  /** Asks for the page that `start` will ask for, which gets this answer if it comes in the same turn. */
  askAhead(messageSeq: number): void {
    const { api, clock } = this.#host.env;
    // Later, something could have happened that neither the answer tells of nor anybody has listened for.
    clock.after(
      0,
      api.ahead.ask(() => [this.navigator.askFirst(messageSeq)]),
    );
  }

  start(view: View, messageSeq: number): void {
    const { env } = this.#host;
    if (this.slot) leftConversationsOf(env.im).open(this);
    this.#view = view;
    this.#isCurrent = env.captureContext();
    this.isReadingOlder = false;
    this.unread = this.#countUnread();
    this.unread.start();
    // Each request takes a millisecond to send. The browser paints before a timer runs, and nobody waits for the members.
    this.#watch([...this.#listenForView(), env.clock.after(0, () => void this.members.start())]);
    if (this.#following.length === 0) this.#following = this.#listenForMessages();
    this.timeline.layout.start();
    this.#changes.resume();
    void this.unread.recount();
    if (isImReadAttentionAllowed(env.readGate)) this.slot?.claim();
    this.navigator.start(messageSeq);
  }

  /** The view has gone, and the messages are followed for the next one. */
  stop(): void {
    const { unread, navigator, members, timeline, slot } = this;
    this.#view = undefined;
    this.#watch(this.#listenForEnd());
    for (const part of [unread, navigator, members, timeline.layout]) part.stop();
    slot?.release();
    timeline.pending.clear();
    if (slot && this.#isWorthFollowing) leftConversationsOf(this.#host.env.im).add(this);
    else this.end();
  }

  /** Nobody comes back any more, or what has happened can't be followed. */
  readonly end = (): void => {
    leftConversationsOf(this.#host.env.im).remove(this);
    this.navigator.freshness.isFollowed = false;
    this.#watch([]);
    for (const stop of this.#following.splice(0)) stop();
    this.#progress.stop();
    this.#changes.stop();
  };

  setReadingOlder(isReadingOlder: boolean): void {
    if (isReadingOlder === this.isReadingOlder) return;
    this.isReadingOlder = isReadingOlder;
    // Back at the end, the typing row is brought up to date.
    if (!isReadingOlder) this.#showTyping();
    this.#host.notify();
  }

  async markVisibleAsRead(): Promise<void> {
    const seen = this.navigator.showsAllBefore ? this.navigator.geometry?.lastSeenMessage() : undefined;
    if (seen) await this.#markAsRead(seen.messageSeq);
  }

  async goToLatest(): Promise<void> {
    const { hasNewer, newestSeq } = this.timeline;
    const lastSeq = lastSeqOf(this.#host.conversation());
    if (!this.pager.hasPage || hasNewer || newestSeq < lastSeq) return this.navigator.openAt(0);
    this.navigator.scrollToEnd(true);
    this.setReadingOlder(false);
    if (this.navigator.showsAllBefore) await this.#markAsRead(newestSeq);
  }

  /** A second click joins the first, or the message would go out twice. */
  resend(failed: Message): Promise<Message> {
    const send = async () => {
      const successor = await this.dispatcher.send(failed.content, failed.channel, this.members.list);
      this.deleteLocally([failed]);
      return successor;
    };
    const resend = this.#resends.get(failed) ?? send();
    this.#resends.set(failed, resend);
    resend.catch(() => this.#resends.delete(failed));
    return resend;
  }

  deleteLocally(messages: readonly Message[]): void {
    const { channel, env } = this.#host;
    this.#remove(messages);
    deletionsIn(env.im).emit(messages, this);
    for (const message of messages) this.dispatcher.withdraw(message);
    const announce = (last?: Message) => {
      for (const message of messages) env.onMessageDeleted(message, last);
    };
    const { hasNewer, loaded } = this.timeline;
    // The list of chats shows it as the last one of this space.
    const isLeft = (message: Message) => !message.isDeleted && !isFromOtherSpace(channel, message, env);
    if (!hasNewer) {
      announce(loaded.list.findLast(({ message }) => isLeft(message))?.message);
      return;
    }
    // The view has gone to older messages in the meantime, and the last one isn't among them.
    env.conversationProvider.syncMessages(channel).then(
      (page) => announce(page.findLast(isLeft)),
      () => {},
    );
  }

  get #isWorthFollowing(): boolean {
    const { loaded, pending } = this.timeline;
    const isSmall = loaded.list.length + pending.list.length <= MOST_LEFT_MESSAGES;
    return isSmall && !this.timeline.hasGap && this.navigator.freshness.isFollowed && this.#isCurrent();
  }

  /** The count stands at the way back to the end, and is nothing to a view that is there. */
  #countUnread(): UnreadCounter {
    const conversation = this.#host.conversation();
    const last = conversation && lastStoredInSpace(conversation, this.#host.env);
    const { stretch, hasNewer } = this.timeline;
    const unread = new UnreadCounter(this.#host, this.timeline, () => this.isReadingOlder && this.#host.notify());
    this.lastMessage = undefined;
    if (last) this.#noteLast([new MessageWrap(last, this.#host.env)]);
    if (this.pager.hasPage) {
      unread.notePage(stretch, !hasNewer);
      this.#noteLast(stretch.messages);
    }
    return unread;
  }

  #noteLast(messages: readonly MessageWrap[]): void {
    for (const message of messages) {
      const isLast = message.messageSeq > 0 && message.messageSeq >= (this.lastMessage?.messageSeq ?? 0);
      if (isLast && this.timeline.isForReading(message)) this.lastMessage = message;
    }
  }

  #remove(messages: readonly Message[]): void {
    const keys = messages.map(messageKeyOf);
    this.timeline.remove(keys);
    if (this.lastMessage && keys.includes(messageKeyOf(this.lastMessage))) this.lastMessage = this.#lastStored();
    for (const message of messages) {
      this.#changes.noteDeleted(message.messageID);
      this.unread.noteUnreadable(message.messageSeq);
    }
    this.#host.notify();
  }

  #lastStored(): MessageWrap | undefined {
    return this.timeline.loaded.list.findLast(({ messageSeq }) => messageSeq > 0);
  }

  #watch(events: Unsubscribe[]): void {
    for (const stop of this.#watching) stop();
    this.#watching = events;
  }

  #onBus<Name extends keyof BusEvents>(name: Name, listener: (event: BusEvents[Name]) => void): Unsubscribe {
    const { bus } = this.#host.env;
    bus.on(name, listener);
    return () => bus.off(name, listener);
  }

  /** Not through the facade, whose call at registration would pass for a reconnection. */
  #onConnected(listener: () => void): Unsubscribe {
    const { connectManager } = this.#host.env.im;
    return connectManager.addConnectStatusListener((status) => {
      if (status === ConnectStatus.connected) listener();
    });
  }

  #onRegained(listener: () => void): Unsubscribe {
    const { channel } = this.#host;
    const group = owningGroupOf(channel);
    return this.#onBus('group-regained', ({ groupNo }) => groupNo === group?.channelID && listener());
  }

  /** What only a request could make up for. */
  #listenForEnd(): Unsubscribe[] {
    return [
      this.#onConnected(this.end),
      onClearChannelMessages((cleared) => this.channel.isEqual(cleared) && this.end()),
      this.#onBus('space-changed', this.end),
      this.#onBus('vz:auth-state-changed', this.end),
      this.#onRegained(this.end),
    ];
  }

  #listenForView(): Unsubscribe[] {
    const { channel, env, notify } = this.#host;
    return [
      subscribeImReadAttention(() => this.#onGateChange(), env.readGate),
      env.im.conversationManager.addConversationListener((conversation, action) => {
        if (!channel.isEqual(conversation.channel)) return;
        if (action === ConversationAction.remove) this.unread.noteHidden();
        else this.unread.followConversation(conversation);
      }),
      this.#onBus('conversation-list-refreshed', () => {
        this.unread.followSync();
        this.navigator.freshness.onSynced();
        if (this.timeline.layout.followRules()) notify();
      }),
      onClearChannelMessages((cleared) => this.#onCleared(cleared)),
      env.typing.addTypingListener((typedIn) => this.#onTyping(typedIn)),
      this.#onConnected(() => this.navigator.freshness.onReconnected()),
      this.#onRegained(() => this.navigator.freshness.onMissed()),
      this.#onBus('vz:outdated', () => this.navigator.freshness.retryFailed()),
      this.#onBus('vz:app-foreground', () => {
        this.navigator.freshness.retryFailed();
        void this.members.resync();
      }),
      this.#onBus('task-upload-failed', ({ channelKey }) => {
        if (channelKey === channel.getChannelKey()) notify();
      }),
    ];
  }

  #listenForMessages(): Unsubscribe[] {
    const { channel, env, notify } = this.#host;
    const { chatManager } = env.im;
    return [
      chatManager.addMessageListener((message) => this.#onMessage(message)),
      chatManager.addCommandListener((command) => this.#onCommand(command)),
      chatManager.addMessageStatusListener((ack) => this.#onAck(ack)),
      addImChannelInfoListener(env.im, (info) => this.#onChannelInfo(info)),
      deletionsIn(env.im).add((messages, view) => {
        const here = messages.filter((message) => channel.isEqual(message.channel));
        if (view !== this && here.length > 0) this.#remove(here);
      }),
      this.#onBus('emoji-manifest-updated', () => {
        for (const message of this.timeline.loaded.list) message.resetParts();
        notify();
      }),
    ];
  }

  #onMessage(record: Message): void {
    const { channel, env } = this.#host;
    if (!channel.isEqual(record.channel) || record.header.noPersist) return;
    this.navigator.freshness.onMessage();
    if (env.im.conversationManager.isCleared(record)) return;
    applyMsgLevelExternalFieldsWithFallback(record, undefined, env.im);
    if (record.contentType === MessageContentTypeConst.rtcData || this.#changes.isDeleted(record.messageID)) {
      this.timeline.noteArrival(record.messageSeq);
      this.unread.noteUnreadable(record.messageSeq);
    } else if (this.timeline.continueStream(record)) {
      this.#showChange();
    } else {
      const message = new MessageWrap(record, env);
      this.#changes.catchUpOn(message);
      this.#append(message);
    }
    this.#fillGap();
  }

  #fillGap(): void {
    if (!this.timeline.hasGap) return;
    if (this.#view) this.navigator.freshness.onGap();
    else this.end();
  }

  #append(message: MessageWrap): void {
    const isUnsent = message.send && message.messageSeq <= 0;
    // Also what was forwarded here from elsewhere has to survive a reload.
    if (isUnsent) this.dispatcher.enqueue(message.message);
    this.#progress.noteArrival(message);
    const { isAtEnd } = this.navigator;
    const showRead = this.#noteRead();
    this.timeline.append(message);
    showRead();
    if (!this.#view && !this.#isWorthFollowing) this.end();
    this.#noteLast([message]);

    // What the user writes on another device, or wrote before a reload, is no reason to leave what is being read here.
    // Nor is a notice that this client sends in their name, or a file that has taken its time.
    const isNotice = isSystemContentType(message.contentType);
    const isWrittenNow = isUnsent && !message.message.isInherited && !isNotice && !this.hasReadOn;
    this.unread.noteMessage(message, isWrittenNow);
    const follows = this.timeline.isForReading(message) && (isWrittenNow || isAtEnd);
    this.#host.notify(follows ? () => this.navigator.scrollToEnd(!this.timeline.hasNewer) : undefined);
  }

  /**
   * What is being read stays unfolded, though a run of replies forms or goes on around it: to be called before the list
   * changes, and the answer after it. At the end one goes on with the run.
   */
  #noteRead(): () => void {
    const { isAtEnd, geometry } = this.navigator;
    const { layout, loaded } = this.timeline;
    const isDrawn = (message: MessageWrap) => {
      const session = layout.sessionOf(message);
      if (!session || session.isExpanded) return true;
      return isFoldSessionSummaryMessage(session, message.messageSeq) && geometry?.isBeingRead(message);
    };
    const read = isAtEnd ? undefined : geometry?.visibleMessages().filter(isDrawn);
    return () => {
      for (const message of read ?? []) layout.unfoldFor(loaded.twinOf(message) ?? message);
    };
  }

  #onAck(ack: SendAck): void {
    const stored = this.dispatcher.acknowledge(ack);
    if (stored) {
      this.#changes.catchUpOn(stored);
      this.#noteLast([stored]);
      this.unread.noteMessage(stored);
      this.#fillGap();
    }
    this.#host.notify();
  }

  #onCommand(command: CommandMessage): void {
    const { channel, env } = this.#host;
    const clear = readUnreadClear(command, env);
    if (clear && channel.isEqual(clear)) this.unread.noteReadElsewhere(clear.unread, clear.upToSeq);
    else this.#changes.onCommand(command);
  }

  #onChannelInfo({ channel }: ChannelInfo): void {
    if (channel.channelType !== CHANNEL_TYPE_PERSON) return;
    const showRead = this.#noteRead();
    if (!this.timeline.layout.recheckSender(channel.channelID)) return;
    showRead();
    this.#host.notify();
  }

  #onCleared(channel: ClearedChannel): void {
    if (!this.#host.channel.isEqual(channel)) return;
    const { newestSeq, hasNewer } = this.timeline;
    const { upToSeq = newestSeq } = channel;
    this.pager.endHistory();
    this.timeline.clear(upToSeq);
    this.unread.position.see(upToSeq);
    this.lastMessage = this.#lastStored();
    void this.unread.recount();
    // Of what came after that message, the view may not have loaded all, or not even have heard.
    this.navigator.freshness.isFollowed = false;
    this.navigator.freshness.renew(hasNewer || newestSeq > upToSeq);
    this.#host.notify();
  }

  /** Of a message that is in the list. */
  #showChange(): void {
    this.navigator.geometry?.expectGrowth();
    this.#host.notify();
  }

  #onTyping(channel: ChannelRef): void {
    if (this.isReadingOlder || !this.#host.channel.isEqual(channel)) return;
    const { isAtEnd } = this.navigator;
    const showRead = this.#noteRead();
    this.#showTyping();
    showRead();
    this.#host.notify(isAtEnd ? () => this.navigator.scrollToEnd(false) : undefined);
  }

  #showTyping(): void {
    const { channel, env } = this.#host;
    const typing = env.typing.getFakeTypingMessage(channel);
    this.timeline.layout.setTyping(typing && new MessageWrap(typing, env));
  }

  #onGateChange(): void {
    if (isImReadAttentionAllowed(this.#host.env.readGate)) this.slot?.reclaim();
    else this.slot?.release();
    this.#host.notify();
  }

  #markAsRead(seenSeq: number): Promise<void> {
    const { position } = this.unread;
    // A page that is on its way may bring more after the last row.
    const readSeq = this.pager.loading ? seenSeq : this.timeline.readThrough(seenSeq);
    position.see(readSeq);
    return this.unread.recount(readSeq >= position.seq);
  }

  /** Folding needs to know who is a bot. What is fetched here comes back through the information listener. */
  #ensureBotChannelInfos(): void {
    const { channel, env } = this.#host;
    if (channel.channelType !== CHANNEL_TYPE_GROUP) return;
    const senders = new Set(this.timeline.loaded.list.flatMap(({ send, fromUID }) => (send ? [] : fromUID || [])));
    for (const uid of senders) {
      const person = new Channel(uid, CHANNEL_TYPE_PERSON);
      if (!getImChannelInfo(env.im, person)) fetchImChannelInfo(env.im, person).catch(() => {});
    }
  }
}
