import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import {
  ConversationAction,
  type ImConversation,
  lastSeqOf,
  type Message,
  setConversationUnread,
} from '@/imClient/records';
import { MessageWrap } from '../../message/messageWrap';
import { ConversationWrap } from '../../model/conversationWrap';
import { isFromOtherSpace } from '../../model/spaceRules';
import { isImReadAttentionAllowed } from '../../services/readAttention';
import type { ConversationHost } from '../conversationHost';
import type { Timeline } from '../list/timeline';
import { ReadPosition } from './readPosition';
import { surveyUnread } from './surveyUnread';
import { UnreadClear } from './unreadClear';
import { reportUnread, withdrawReport } from './unreadReport';

const SEEN_WITHIN_MS = 100;

/**
 * Keeps the conversation's unread count in step with what the user has seen: in the IM client's record, in the other
 * windows and on the service. One counter serves from mount to unmount.
 */
export class UnreadCounter {
  count = 0;
  /** The shown message with the highest sequence that is known. */
  lastMessage?: MessageWrap;
  readonly position = new ReadPosition();
  readonly countAtMount: number;
  readonly #host: ConversationHost;
  readonly #timeline: Timeline;
  readonly #clear: UnreadClear;
  readonly #onCount: () => void;
  readonly #contextIsCurrent: () => boolean;
  readonly #atMount: { uid: string; token?: string; spaceId: string; lastSeq: number };
  /** The record from which the position was last taken. A sync replaces it without a word. */
  #followed?: ImConversation;
  /** False while no stored message is known from which the unread ones could be counted back. */
  #isPlaced = false;
  #estimate?: { seq: number; lastSeq: number };
  /** Others have written, or the service was told a count that may be outdated by now. */
  #isToBeTold = false;
  /** Present while a message has raised the count here and nowhere else. */
  #cancelPublishing?: () => void;
  #stopped = false;

  /** `onCount` hears of another count, unless that comes with the IM client's record. */
  constructor(host: ConversationHost, timeline: Timeline, onCount: () => void) {
    const { env } = host;
    const conversation = host.conversation();
    this.#host = host;
    this.#onCount = onCount;
    this.#timeline = timeline;
    this.#contextIsCurrent = env.captureContext();
    this.#atMount = { uid: env.uid, token: env.loginToken(), spaceId: env.currentSpaceId, lastSeq: this.#recordSeq };
    this.#clear = new UnreadClear(host, {
      isCurrent: () => this.#isCurrent,
      isAllowed: () => this.#isAllowed,
      isAllReadAt: (seq) => this.count === 0 && this.#newestSeq <= seq,
    });
    this.#followed = conversation;
    this.count = this.countAtMount = conversation ? this.#countIn(conversation) : 0;
    const last = conversation && this.#lastInSpace(conversation);
    if (!last) return;
    timeline.noteSeq(this.#recordSeq);
    this.#place(last.messageSeq);
    this.#note(new MessageWrap(last, env));
    // The record knows of messages in other spaces, and some may lie among the unread ones.
    const isMixed =
      conversation.unread > this.count ||
      conversation.extra.spaceLastMessage !== undefined ||
      isFromOtherSpace(conversation.channel, last, env);
    if (isMixed && this.count > 0) this.#estimate = { seq: this.position.seq, lastSeq: last.messageSeq };
  }

  /** The view is there. What an earlier one couldn't tell the service is this one's business now. */
  start(): void {
    if (withdrawReport(this.#host, this.#atMount.spaceId)) this.#clear.isNeeded = true;
  }

  /** True while the first unread message is only estimated; `survey` finds it. */
  get needsSurvey(): boolean {
    return this.#estimate !== undefined;
  }

  async survey(): Promise<void> {
    const estimate = this.#estimate;
    if (!estimate) return;
    const { readSeq, unshown } = await surveyUnread(this.#host, this.countAtMount, estimate.lastSeq);
    this.#estimate = undefined;
    // Otherwise more has been read meanwhile, here or elsewhere.
    if (this.position.seq === estimate.seq) this.position.rewind(readSeq);
    for (const seq of unshown) this.position.skip(seq);
  }

  /** The service has to be told the count when the view closes. */
  get needSetUnread(): boolean {
    return this.#isToBeTold || this.#clear.isNeeded || this.countAtMount > 0 || this.countAtMount !== this.count;
  }

  stop(): void {
    this.#publishHeld();
    this.#clear.stop();
    this.#stopped = true;
  }

  /** For a message that arrived or was acknowledged just now. */
  noteMessage(message: MessageWrap): void {
    if (!message.send && message.header.reddot) this.#isToBeTold = true;
    if (message.messageSeq <= 0) return;
    this.#place(message.messageSeq - 1);
    if (this.#note(message)) void this.recount(false, true);
  }

  /** For a message that takes a sequence and is never unread. */
  noteUncounted(messageSeq: number): void {
    // The count found at mount has left out the earlier ones already.
    if (messageSeq > this.#atMount.lastSeq) this.position.skip(messageSeq);
  }

  /** A page changes no count: what was missed may have been read elsewhere, which only a sync can tell. */
  notePage(messages: readonly MessageWrap[]): void {
    if (this.#followed && !this.#timeline.hasNewer) this.#place(this.#timeline.newestSeq);
    for (const message of messages) this.#note(message);
  }

  /** The service says so in the same line as it delivers messages, so the count mostly fits the newest known one. */
  noteReadElsewhere(unread: number, upToSeq = this.#timeline.newestSeq): void {
    this.position.leaveUnread(unread, upToSeq);
    // What is still held back was never in the record, which is all that follows from here.
    if (!this.#cancelPublishing) return;
    this.#setCount(this.#countFromPosition());
    if (this.count === 0) this.#takeHeld();
  }

  /** The conversation has left the list, here or in another window, which reads all of it. */
  noteHidden(): void {
    if (!this.#isCurrent) return;
    this.#takeHeld();
    this.position.raise(this.#timeline.newestSeq);
    this.#isPlaced = true;
    this.#setCount(0);
  }

  /** The IM client's record has changed. */
  followConversation(conversation: ImConversation): void {
    if (!this.#isCurrent) return;
    this.#publishHeld();
    this.#followSync();
    const isAllRead = this.#isAllowed && this.lastMessage !== undefined && this.position.seq >= this.#newestSeq;
    if (isAllRead && this.#countIn(conversation) > 0) {
      this.#clear.noteObjection();
      setConversationUnread(conversation, 0);
    }
    this.count = this.#countIn(conversation);
    this.#host.notify();
  }

  /**
   * `reconcileRead` says that the user looks at the furthest message read, so that what others count is cleared too.
   * `mayBeSeen` holds a raised count back for a moment: who reads at the end sees a message with the next frame, and
   * each would blink in the list and in the titles.
   */
  async recount(reconcileRead = false, mayBeSeen = false): Promise<void> {
    if (!this.#isCurrent) return;
    this.#followSync();
    // With nothing to count back from, every message after the seen one would pass for unread.
    if (!this.#isPlaced) return;
    const count = this.#countFromPosition();
    const newestSeq = this.#newestSeq;
    if (count === 0 && (!this.#isAllowed || newestSeq > this.position.seq)) return;

    const conversation = this.#host.conversation();
    const othersCount = this.#clear.isNeeded || (conversation !== undefined && this.#countIn(conversation) > 0);
    const isClearDue = count === 0 && newestSeq > 0 && (this.count > 0 || (reconcileRead && othersCount));
    const changed = this.#setCount(count);
    if (!isClearDue && !(changed && count > 0)) return;

    if (isClearDue) this.#clear.request(newestSeq);
    if (mayBeSeen && count > 0) {
      this.#cancelPublishing ??= this.#host.env.clock.after(SEEN_WITHIN_MS, () => this.#publishHeld());
    } else {
      const isNews = changed && !this.#takeHeld();
      if (conversation && (isNews || this.#countIn(conversation) !== count)) this.#publish(conversation);
    }
    if (isClearDue) await this.#clear.persist();
  }

  /** Stores the count on the service. Not after a logout, where the refusal would start another one. */
  markUnread(options?: { keepalive?: boolean }): void {
    const { env } = this.#host;
    const { uid, token, spaceId } = this.#atMount;
    const isSignedIn = () => env.uid === uid && env.loginToken() === token;
    if (!isSignedIn()) return;
    const isCurrent = this.#contextIsCurrent();
    if (isCurrent) this.#followSync();
    // Whether more has come after that, the service is asked later.
    const upToSeq = Math.max(lastSeqOf(this.#followed), this.position.seq || this.#timeline.newestSeq);
    // Of a chat that could not be loaded nothing is known, and all it holds would pass for new.
    if (upToSeq === 0) return;
    // A sync may not have known yet what was read here.
    const left = isCurrent && this.#isPlaced ? this.position.unreadUpTo(upToSeq) : this.count;
    const unread = Math.min(this.count, left);
    if (!this.needSetUnread && unread === this.count) return;
    this.#isToBeTold = true;
    // The view also closes when the space has changed, and the count is that of the space it was read in.
    reportUnread(this.#host, { spaceId, unread, upToSeq, isSignedIn, isLeft: () => this.#stopped }, options);
  }

  get #isCurrent(): boolean {
    return !this.#stopped && this.#contextIsCurrent();
  }

  get #isAllowed(): boolean {
    return isImReadAttentionAllowed(this.#host.env.readGate);
  }

  get #recordSeq(): number {
    return lastSeqOf(this.#host.conversation());
  }

  get #newestSeq(): number {
    return Math.max(this.lastMessage?.messageSeq ?? 0, this.#recordSeq);
  }

  #countIn({ channel, unread, extra }: ImConversation): number {
    const isCountedBySpace = channel.channelType === CHANNEL_TYPE_PERSON && this.#host.env.currentSpaceId !== '';
    return (isCountedBySpace ? extra.spaceUnread : undefined) ?? unread;
  }

  #countFromPosition(): number {
    const { position, lastMessage: last } = this;
    const upToLast = position.unreadUpTo(last?.messageSeq ?? 0);
    // While newer pages exist, the end of a page is not the end of the count.
    const upToEnd = this.#timeline.hasNewer ? position.unreadUpTo(this.#timeline.newestSeq) : upToLast;
    if (!last?.send || upToEnd > upToLast) return upToEnd;
    if (this.#isAllowed) position.raise(last.messageSeq);
    return 0;
  }

  /** The record's last stored message that this space shows. Those after it are noted as not shown. */
  #lastInSpace(conversation: ImConversation): Message | undefined {
    const shown = new ConversationWrap(conversation, this.#host.env).lastMessage ?? conversation.lastMessage;
    const last = shown?.messageSeq ? shown : conversation.lastStored;
    if (!last || last.messageSeq <= 0) return undefined;
    const newestSeq = lastSeqOf(conversation);
    for (let seq = last.messageSeq + 1; seq <= newestSeq; seq++) this.position.skip(seq);
    return last;
  }

  #place(lastSeq: number): void {
    if (!this.#isPlaced) this.position.leaveUnread(this.count, lastSeq);
    this.#isPlaced = true;
  }

  /** True when it is the new last message. */
  #note(message: MessageWrap): boolean {
    const isForReading = this.#timeline.isForReading(message);
    if (!isForReading || message.send || !message.header.reddot) this.noteUncounted(message.messageSeq);
    if (!isForReading) return false;
    const lastSeq = this.lastMessage?.messageSeq ?? 0;
    // Also for the same sequence: the view finds rows by the list's own wrappers.
    if (message.messageSeq >= lastSeq) this.lastMessage = message;
    return message.messageSeq > lastSeq;
  }

  /** A synced record knows what was read in other windows while this one was offline. */
  #followSync(): void {
    const conversation = this.#host.conversation();
    if (!conversation || conversation === this.#followed) return;
    this.#followed = conversation;
    this.count = this.#countIn(conversation);
    const lastSeq = this.#lastInSpace(conversation)?.messageSeq ?? 0;
    if (this.#isPlaced) this.position.leaveUnread(this.count, Math.min(lastSeq, this.#timeline.newestSeq));
    else if (lastSeq > 0) this.#place(lastSeq);
  }

  #setCount(count: number): boolean {
    const changed = count !== this.count;
    this.count = count;
    if (changed) this.#onCount();
    return changed;
  }

  #takeHeld(): boolean {
    const cancel = this.#cancelPublishing;
    this.#cancelPublishing = undefined;
    cancel?.();
    return cancel !== undefined;
  }

  #publishHeld(): void {
    if (!this.#takeHeld() || !this.#isCurrent) return;
    const conversation = this.#host.conversation();
    if (conversation) this.#publish(conversation);
  }

  #publish(conversation: ImConversation): void {
    const { channel, env } = this.#host;
    // The other windows count what arrives themselves, and may know better how much of a page has been read.
    const isRaised = this.count > this.#countIn(conversation);
    setConversationUnread(conversation, this.count);
    if (!isRaised) {
      env.unreadSync.publish({
        accountId: env.uid,
        spaceId: env.currentSpaceId,
        channelId: channel.channelID,
        channelType: channel.channelType,
        unread: this.count,
        upToSeq: this.#newestSeq,
      });
    }
    env.im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  }
}
