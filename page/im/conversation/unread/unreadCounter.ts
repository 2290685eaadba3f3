import { ConversationAction, type ImConversation, lastSeqOf, setConversationUnread } from '@/imClient/records';
import type { MessageWrap } from '../../message/messageWrap';
import { lastStoredInSpace, unreadInSpace } from '../../model/spaceRules';
import { isImReadAttentionAllowed } from '../../services/readAttention';
import type { ConversationHost } from '../conversationHost';
import type { Page, Timeline } from '../list/timeline';
import { ReadNotice } from './readNotice';
import { ReadPosition } from './readPosition';
import { reportUnread, withdrawReport } from './unreadReport';

const SEEN_WITHIN_MS = 100;
const MOST_SURVEYED = 250;

/**
 * Publishes the unread count that follows from the reading position: in the IM client's record, in the other windows and
 * on the service. One counter serves from mount to unmount.
 */
export class UnreadCounter {
  /** As it is published, or will be in a moment. */
  count: number;
  readonly countAtMount: number;
  /** The last read message, if each one after it counted. It is where the page's navigation asks to open. */
  readonly estimatedSeq: number;
  readonly position: ReadPosition;
  readonly #host: ConversationHost;
  readonly #timeline: Timeline;
  readonly #notice: ReadNotice;
  readonly #onCount: () => void;
  readonly #contextIsCurrent: () => boolean;
  readonly #atMount: { uid: string; token?: string; spaceId: string };
  /** The record's count when it was last looked at. */
  #recorded = 0;
  #hasPage = false;
  /** Others have written, or the service was told a count that may be outdated by now. */
  #isToBeTold = false;
  /** Present while a message has raised the count here and nowhere else. */
  #cancelPublishing?: () => void;
  #stopped = false;

  /** `onCount` hears of another count, unless that comes with the IM client's record. */
  constructor(host: ConversationHost, timeline: Timeline, onCount: () => void) {
    const { env } = host;
    this.#host = host;
    this.#timeline = timeline;
    this.#onCount = onCount;
    this.position = new ReadPosition(host, timeline);
    this.#contextIsCurrent = env.captureContext();
    this.#atMount = { uid: env.uid, token: env.loginToken(), spaceId: env.currentSpaceId };
    this.#notice = new ReadNotice(host, {
      isCurrent: () => this.#isCurrent,
      isAllowed: () => this.#isAllowed,
      isAllReadAt: (seq) => this.count === 0 && this.position.newestSeq <= seq,
    });
    const conversation = host.conversation();
    if (conversation) this.#hearRecord(conversation);
    this.count = this.countAtMount = this.#recorded;
    timeline.noteSeq(lastSeqOf(conversation));
    this.estimatedSeq = lastSeqOf(conversation) - this.count;
  }

  /** The view is there. What an earlier one couldn't tell the service is this one's business now. */
  start(): void {
    if (withdrawReport(this.#host, this.#atMount.spaceId)) this.#notice.isNeeded = true;
  }

  /**
   * The first unread message is only estimated until `position.survey` has found it. Among very many a few that don't
   * count are no matter, unless the record tells that another space's lie there.
   */
  get needsSurvey(): boolean {
    const { unread = 0 } = this.#host.conversation() ?? {};
    return this.count > 0 && (this.count <= MOST_SURVEYED || unread > this.count || this.position.knowsUncounted);
  }

  /** The service has to be told the count when the view closes. */
  get needSetUnread(): boolean {
    return this.#isToBeTold || this.#notice.isNeeded || this.countAtMount > 0 || this.countAtMount !== this.count;
  }

  stop(): void {
    if (this.#cancelPublishing) this.#publish();
    this.#notice.stop();
    this.#stopped = true;
  }

  /** For a message that was written, acknowledged or received just now. `isAnswer`: the user writes it here and now. */
  noteMessage({ message, messageSeq }: MessageWrap, isAnswer = false): void {
    if (!message.send && message.header.reddot) this.#isToBeTold = true;
    if (messageSeq > 0) {
      this.position.countFrom(this.count, messageSeq - 1);
      this.position.learn([message], messageSeq, messageSeq);
    } else if (isAnswer && this.#hasPage && this.#isAllowed) {
      // Who answers has read what is there by now, and not what comes until a large file is stored.
      this.position.see(this.position.newestSeq);
    }
    void this.recount(false, !message.send);
  }

  /** For one that was deleted, or that nobody gets to read. */
  noteUnreadable(messageSeq: number): void {
    this.position.learn([], messageSeq, messageSeq);
  }

  /** A page changes no count: what was missed may have been read elsewhere, which only a sync can tell. */
  notePage({ messages, firstSeq, lastSeq }: Page, reachesEnd: boolean): void {
    this.#hasPage = true;
    if (reachesEnd && this.#host.conversation()) this.position.countFrom(this.count, lastSeq);
    const records = messages.map(({ message }) => message);
    this.position.learn(records, firstSeq, lastSeq);
  }

  /** The service has counted, in the same line as it delivers messages. */
  noteReadElsewhere(unread: number, upToSeq = this.position.newestSeq): void {
    if (!this.#isCurrent) return;
    this.position.hear({ unread, upToSeq });
    this.#follow();
  }

  /** The conversation has left the list, here or in another window, which reads all of it. */
  noteHidden(): void {
    this.#recorded = 0;
    this.noteReadElsewhere(0);
  }

  /** A sync has replaced the IM client's record, and may know what was read in other windows while this one was offline. */
  followSync(): void {
    const conversation = this.#host.conversation();
    if (!conversation || !this.#isCurrent) return;
    // The answer may end with a message that has raised the count only here.
    const held = this.#cancelPublishing ? this.count - this.#recorded : 0;
    this.#hearRecord(conversation, held);
    this.#follow();
  }

  /** The IM client's record has changed. It doesn't count what arrives while the conversation is open. */
  followConversation(conversation: ImConversation): void {
    if (!this.#isCurrent) return;
    const isCountedAnew = unreadInSpace(conversation, this.#host.env) !== this.#recorded;
    if (isCountedAnew) this.#hearRecord(conversation);
    // What is missing may be the user's own, written in another window.
    if (isCountedAnew || !this.#timeline.isPatchy) this.#follow();
    this.#host.notify();
  }

  /**
   * `reconcileRead` says that the user looks at the furthest message read, so that what others count is cleared too.
   * `mayBeSeen` holds a raised count back for a moment: who reads at the end sees a message with the next frame, and
   * each would blink in the list and in the titles.
   */
  async recount(reconcileRead = false, mayBeSeen = false): Promise<void> {
    const { unread, newestSeq } = this.position;
    if (!this.#isCurrent || unread === undefined) return;
    const othersCount = this.#notice.isNeeded || this.#recorded > 0;
    const isRead = unread === 0 && newestSeq > 0 && (this.count > 0 || (reconcileRead && othersCount));
    const isNoticeDue = isRead && this.#isAllowed;
    const isRaised = unread > this.count;
    // What seems unread may be the user's own, written in another window. Only somebody else's message raises the count.
    if (isRaised && !mayBeSeen && this.#timeline.isPatchy) return;
    this.#setCount(unread);
    if (isNoticeDue) this.#notice.noteRead(newestSeq);
    if (mayBeSeen && isRaised) {
      this.#cancelPublishing ??= this.#host.env.clock.after(SEEN_WITHIN_MS, () => this.#publish());
    } else {
      this.#publish();
    }
    if (isNoticeDue) await this.#notice.tell();
  }

  /** Stores the count on the service. Not after a logout, where the refusal would start another one. */
  markUnread(options?: { keepalive?: boolean }): void {
    const { env } = this.#host;
    const { uid, token, spaceId } = this.#atMount;
    const isSignedIn = () => env.uid === uid && env.loginToken() === token;
    // Of a chat that could not be loaded nothing is known, and all it holds would pass for new.
    const { newestSeq: upToSeq } = this.position;
    if (!isSignedIn() || upToSeq === 0 || !this.needSetUnread) return;
    // The view also closes when the space has changed, and the count is that of the space it was read in.
    const unread = (this.#isCurrent ? this.position.unread : undefined) ?? this.count;
    this.#isToBeTold = true;
    reportUnread(this.#host, { spaceId, unread, upToSeq, isSignedIn, isLeft: () => this.#stopped }, options);
  }

  get #isCurrent(): boolean {
    return !this.#stopped && this.#contextIsCurrent();
  }

  get #isAllowed(): boolean {
    return isImReadAttentionAllowed(this.#host.env.readGate);
  }

  #hearRecord(conversation: ImConversation, held = 0): void {
    const { env } = this.#host;
    this.#recorded = unreadInSpace(conversation, env);
    const upToSeq = lastSeqOf(conversation);
    if (upToSeq === 0) return;
    const last = lastStoredInSpace(conversation, env);
    this.position.learn(last ? [last] : [], last?.messageSeq ?? upToSeq, upToSeq);
    this.position.hear({ unread: this.#recorded + held, upToSeq });
  }

  /** Takes over what others have said, unless they don't know yet what was read here. */
  #follow(): void {
    const { unread } = this.position;
    if (unread === undefined) return;
    this.#setCount(unread);
    const conversation = this.#host.conversation();
    if (!conversation || unread >= this.#recorded) return;
    this.#isToBeTold = true;
    if (unread === 0) this.#notice.noteObjection();
    this.#record(conversation, unread);
  }

  #setCount(count: number): void {
    if (count === this.count) return;
    this.count = count;
    this.#onCount();
  }

  #publish(): void {
    this.#cancelPublishing?.();
    this.#cancelPublishing = undefined;
    const { channel, env } = this.#host;
    const conversation = this.#host.conversation();
    if (!this.#isCurrent || !conversation) return;
    const before = unreadInSpace(conversation, env);
    if (this.count === before) return;
    // The other windows count what arrives themselves, and may know better how much of a page has been read.
    if (this.count < before) {
      env.unreadSync.publish({
        accountId: env.uid,
        spaceId: env.currentSpaceId,
        channelId: channel.channelID,
        channelType: channel.channelType,
        unread: this.count,
        upToSeq: this.position.newestSeq,
      });
    }
    this.#record(conversation, this.count);
  }

  #record(conversation: ImConversation, unread: number): void {
    this.#recorded = unread;
    setConversationUnread(conversation, unread);
    this.#host.env.im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  }
}
