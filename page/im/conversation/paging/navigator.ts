import { isForbidden } from '@/framework/rest/normalizeApiError';
import { MessageStatus } from '@/imClient/records';
import type { MessageWrap } from '../../message/messageWrap';
import { adoptUnread } from '../../services/unreadClear';
import type { ConversationHost } from '../conversationHost';
import { isShown } from '../list/displayList';
import { positiveOrZero } from '../list/messageOrder';
import type { Timeline } from '../list/timeline';
import type { ListGeometry } from '../listGeometry';
import { sendQueueOf } from '../sending/sendQueue';
import type { UnreadCounter } from '../unread/unreadCounter';
import { Freshness } from './freshness';
import { isAtEnd, type ListPosition, openingPosition } from './pageRules';
import type { Pager } from './pager';

interface NavigatorParts {
  timeline: Timeline;
  pager: Pager;
  unread(): UnreadCounter;
  resyncSubscribers(): void;
  /** A page has replaced the list and is drawn. `isFirst` is true once after each mount. */
  onReplaced(isFirst: boolean): void;
}

/** Decides which stretch of the history shows, and takes the view there. */
export class Navigator {
  readonly freshness: Freshness;
  /** Where the list was last opened; 0 for its end. */
  initLocateMessageSeq = 0;
  geometry?: ListGeometry;
  readonly #host: ConversationHost;
  readonly #parts: NavigatorParts;
  #requestedSeq?: number;
  #reopensAt?: ListPosition;
  #hasShownPage = false;
  /** The last message that the list has shown, with or without the focus. */
  #inViewSeq = 0;
  /** Why the list may hold more than anybody has seen, until that is drawn and looked at. */
  #missedBy?: 'user' | 'line';

  constructor(host: ConversationHost, parts: NavigatorParts) {
    this.#host = host;
    this.#parts = parts;
    this.freshness = new Freshness(host.env.clock, {
      hasGap: () => parts.timeline.hasGap,
      canWait: () => this.#hasShownPage && !parts.pager.loading,
      reload: () => this.#reload(),
      resyncSubscribers: parts.resyncSubscribers,
    });
  }

  /**
   * The user comes back: lays out the messages that are there for the place where the list opens now. False when they
   * don't hold it, or when something may have been missed meanwhile.
   */
  reopenAt(requestedSeq: number): boolean {
    const { timeline, pager } = this.#parts;
    const place = this.#placeOf(requestedSeq || undefined);
    if (!this.freshness.isFollowed || !timeline.holds(place.messageSeq)) return false;
    this.#begin(requestedSeq);
    this.initLocateMessageSeq = place.messageSeq;
    pager.keepAt(place.messageSeq);
    this.#markUnread();
    timeline.layout.rebuild();
    this.#reopensAt = place;
    return true;
  }

  /** For a list that is about to be drawn for the first time, and whose messages may be there already. */
  goToOpening(geometry: ListGeometry): void {
    if (this.#reopensAt) this.#goTo(this.#reopensAt, this.#requestedSeq !== undefined, geometry);
  }

  start(requestedSeq: number): void {
    this.#hasShownPage = false;
    this.#reopensAt = undefined;
    if (this.freshness.isFollowed) this.#host.notify(() => this.#afterReplace());
    else this.#begin(requestedSeq);
    this.freshness.renew();
  }

  stop(): void {
    this.freshness.stop();
    this.#parts.pager.cancel();
  }

  get isAtEnd(): boolean {
    return isAtEnd(this.geometry, this.#parts.timeline.hasNewer);
  }

  /** Who sees a message has also passed those before it. Until the first page is drawn a live message shows alone. */
  get showsAllBefore(): boolean {
    return this.#hasShownPage && this.freshness.isComplete;
  }

  /**
   * Whoever follows the end finds there what came while nobody could see it, or the line was down. If that is more than the
   * view holds, it goes on from where that begins, like a chat that opens with unread messages. True when it moves, or when
   * it is still to be drawn, and so nothing counts as seen.
   */
  look(wasOutOfSight: boolean): boolean {
    if (wasOutOfSight) this.#missedBy = 'user';
    if (this.#missedBy) {
      if (!this.#isDrawn) return true;
      // What somebody has just written stays in view, and so does the message to which a notification or a search has led.
      const isWanted = (this.#missedBy === 'line' && this.#hasJustWritten) || this.#showsLocated;
      this.#missedBy = undefined;
      if (this.#hidesUnseen) {
        this.#showUnseen(isWanted);
        if (!isWanted) return true;
      }
    }
    // Of what shows, some may be missing.
    const isWhole = this.#hasShownPage && !this.#parts.timeline.isPatchy;
    const { messageSeq = 0 } = (isWhole && this.geometry?.lastSeenMessage()) || {};
    this.#inViewSeq = Math.max(this.#inViewSeq, messageSeq);
    return false;
  }

  attach(geometry: ListGeometry): () => void {
    this.geometry = geometry;
    return () => {
      if (this.geometry === geometry) this.geometry = undefined;
    };
  }

  scrollToEnd(animated: boolean): void {
    this.geometry?.scrollToEnd(animated);
  }

  scrollToMessage(message: MessageWrap, offsetY: number): void {
    this.geometry?.scrollToMessage(message, positiveOrZero(offsetY));
  }

  /** The first request of `openAt`, for who wants its answer to be on the way. */
  askFirst(requestedSeq: number): Promise<unknown> {
    const messageSeq = requestedSeq || undefined;
    const { pager, unread } = this.#parts;
    return this.#hasToCount(messageSeq)
      ? unread().position.askNewest()
      : pager.askAt(this.#placeOf(messageSeq).messageSeq);
  }

  /** A message that was asked for by its sequence is highlighted; the place where the user left off is not. */
  openAt(messageSeq: number | undefined, onShown?: () => void): Promise<void> {
    const load = async () => {
      const { pager, unread } = this.#parts;
      if (this.#hasToCount(messageSeq) && !(await pager.prepare(unread().position.survey()))) return false;
      if (!this.#hasShownPage) this.#markUnread();
      const place = this.#placeOf(messageSeq);
      this.initLocateMessageSeq = place.messageSeq;
      return this.#load(place, Boolean(messageSeq), onShown);
    };
    return this.freshness.track(load());
  }

  loadAt(place: ListPosition, remind: boolean, onShown?: () => void): Promise<void> {
    return this.freshness.track(this.#load(place, remind, onShown));
  }

  #hasToCount(messageSeq: number | undefined): boolean {
    return this.#parts.unread().needsSurvey && (!this.#hasShownPage || this.#isAtUnread(messageSeq));
  }

  #isAtUnread(messageSeq: number | undefined): boolean {
    const { count, estimatedSeq } = this.#parts.unread();
    return messageSeq === undefined || (messageSeq > 0 && count > 0 && messageSeq === estimatedSeq);
  }

  #placeOf(messageSeq: number | undefined): ListPosition {
    const { count, position } = this.#parts.unread();
    const saved = this.#host.conversation()?.remoteExtra ?? {};
    if (messageSeq === undefined) return openingPosition(saved, count, position.seq);
    return { messageSeq: this.#isAtUnread(messageSeq) ? Math.max(position.seq, 1) : messageSeq, offsetY: 0 };
  }

  /** The line between read and unread stays where it is as long as the view is there, wherever the user goes. */
  #markUnread(): void {
    const { countAtMount, position } = this.#parts.unread();
    this.#parts.timeline.layout.splitAfterSeq = countAtMount > 0 ? position.seq : 0;
  }

  #begin(requestedSeq: number): void {
    this.#requestedSeq = requestedSeq || undefined;
    this.initLocateMessageSeq = requestedSeq;
    const { channel, env } = this.#host;
    // They don't wait for the page: it may fail, or come without one that the server has stored meanwhile.
    for (const unsent of sendQueueOf(env.im).unsentCopies(channel, env)) this.#parts.timeline.append(unsent);
  }

  #load(place: ListPosition, remind: boolean, onShown?: () => void): Promise<boolean> {
    return this.#parts.pager.loadAt(place.messageSeq, {
      goThere: () => this.#goTo(place, remind),
      afterRender: () => this.#afterReplace(onShown),
    });
  }

  #goTo({ messageSeq, offsetY }: ListPosition, remind: boolean, geometry = this.geometry): void {
    const { timeline } = this.#parts;
    const located = timeline.shownAtOrAfter(messageSeq);
    if (remind && located?.messageSeq === messageSeq) this.#remind(located);
    const isLastRead = located?.messageSeq === timeline.layout.splitAfterSeq;
    if (located) geometry?.scrollToMessage(located, positiveOrZero(offsetY), isLastRead);
    else geometry?.scrollToEnd(false);
  }

  /** The last message that was read, or at least in view. */
  get #seenSeq(): number {
    return Math.max(this.#inViewSeq, this.#parts.unread().position.seq);
  }

  /** A page or a burst is drawn a moment later than it comes. */
  get #isDrawn(): boolean {
    const { timeline, pager } = this.#parts;
    const last = timeline.loaded.list.findLast((message) => message.messageSeq > 0 && isShown(message));
    const lastVisible = this.geometry?.lastVisibleMessage();
    // What couldn't be sent may fill the view below it.
    const isLastDrawn = !last || !lastVisible || lastVisible.messageSeq >= last.messageSeq;
    return !pager.loading && (isLastDrawn || !this.isAtEnd);
  }

  /** The list is at its end, and some of what nobody has seen lies above the view. */
  get #hidesUnseen(): boolean {
    const { messageSeq = 0 } = this.geometry?.firstVisibleMessage() ?? {};
    return this.isAtEnd && messageSeq > this.#seenSeq && this.#parts.unread().position.unread !== 0;
  }

  get #showsLocated(): boolean {
    const { layout } = this.#parts.timeline;
    const isLocated = (message: MessageWrap) =>
      message.locateRemind || layout.sessionOf(message)?.highlightSummary === true;
    return this.geometry?.visibleMessages().some(isLocated) === true;
  }

  get #hasJustWritten(): boolean {
    const { instanceId } = this.#host.env.im.chatManager;
    // Not on another device.
    const isJustWritten = ({ clientMsgNo, status, messageSeq }: MessageWrap) =>
      clientMsgNo.startsWith(instanceId) &&
      (messageSeq > this.#seenSeq || (messageSeq <= 0 && status !== MessageStatus.failed));
    return this.#parts.timeline.loaded.list.some(isJustWritten);
  }

  #showUnseen(onlyMarks = false): void {
    const { layout } = this.#parts.timeline;
    const messageSeq = this.#seenSeq;
    layout.splitAfterSeq = messageSeq;
    layout.rebuild();
    if (!onlyMarks) this.#goTo({ messageSeq: Math.max(messageSeq, 1), offsetY: 0 }, false);
    this.#host.notify();
  }

  /** After an outage the list stays at its end until somebody looks at it, unless so much was missed that one page won't do. */
  #catchUp(): Promise<void> {
    const { timeline, pager, unread } = this.#parts;
    const load = async () => {
      const { needsSurvey, position } = unread();
      const newest = needsSurvey ? position.survey() : position.askNewest();
      if (!(await pager.prepare(newest, () => (this.#hasJustWritten ? 0 : this.#seenSeq)))) return false;
      // The user has gone elsewhere meanwhile.
      const read = this.#readElsewhere;
      if (read) return pager.loadAround(read.messageSeq, () => this.#afterReplace());
      this.initLocateMessageSeq = 0;
      return pager.loadAt(this.#hasJustWritten ? 0 : this.#seenSeq, {
        goThere: () => {
          if (timeline.hasNewer) this.#showUnseen();
          else this.geometry?.scrollToEnd(false);
          this.#missedBy = 'line';
        },
        afterRender: () => this.#afterReplace(),
      });
    };
    return this.freshness.track(load());
  }

  get #readElsewhere(): MessageWrap | undefined {
    return this.#hasShownPage && !this.isAtEnd ? this.geometry?.firstVisibleMessage() : undefined;
  }

  async loadAround(messageSeq: number, onShown?: () => void): Promise<void> {
    if (messageSeq <= 0) return onShown?.();
    this.initLocateMessageSeq = 0;
    await this.freshness.track(this.#parts.pager.loadAround(messageSeq, () => this.#afterReplace(onShown)));
  }

  /**
   * Until a page has shown, each attempt is still the opening, at the place that was asked for. Afterwards a line that
   * flickers must not throw a reader of older messages to the end: the list keeps its place among the rows around it.
   */
  async #reload(): Promise<void> {
    const { pager } = this.#parts;
    try {
      // The list shows already, and the user may have gone elsewhere in it before the answer comes.
      if (this.freshness.isFollowed) {
        return await this.freshness.track(pager.renewAt(this.initLocateMessageSeq));
      }
      const read = this.#readElsewhere;
      if (read) return await this.loadAround(read.messageSeq);
      await (this.#hasShownPage ? this.#catchUp() : this.openAt(this.#requestedSeq));
    } catch (failure) {
      // Whoever was removed from a group has nothing left to read there.
      if (isForbidden(failure)) {
        const { channel, env } = this.#host;
        adoptUnread(channel, { unread: 0 }, env);
        env.im.reminderManager.doneUpTo(channel).catch(() => {});
      }
      // The pager has told the view before the list counted as failed.
      this.#host.notify();
      throw failure;
    }
  }

  #remind(message: MessageWrap): void {
    message.locateRemind = true;
    message.touch();
    this.#parts.timeline.layout.unfoldFor(message);
    this.#host.notify();
  }

  #afterReplace(onShown?: () => void): void {
    const isFirst = !this.#hasShownPage;
    this.#hasShownPage = true;
    onShown?.();
    this.#parts.onReplaced(isFirst);
  }
}
