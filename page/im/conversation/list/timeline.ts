import { goesBefore, isSameStream, type Message, MessageStatus, streamKeyOf } from '@/imClient/records';
import { addStreamChunks } from '@/imClient/streams';
import type { MessageWrap } from '../../message/messageWrap';
import { MessageContentTypeConst } from '../../model/contentTypes';
import { OrderFactor } from '../../model/messagePaging';
import { maxMessageReactionSeq } from '../../reactions/reactionRecords';
import type { ConversationHost } from '../conversationHost';
import { isShown } from './displayList';
import { Layout } from './layout';
import { getMessageSortOrder } from './messageOrder';
import { MessageStore } from './messageStore';

/** A stretch of the history. Its sequences count the messages that were left out too; both are 0 when it is empty. */
export interface Page {
  messages: MessageWrap[];
  firstSeq: number;
  lastSeq: number;
}

interface Replacement {
  page: Page;
  hasNewer: boolean;
  unsent: MessageWrap[];
  /** `newestSeq` when the page was asked for. The page can't be relied on to know of anything later. */
  newestSeqAtRequest: number;
}

/** Beyond that it is no matter how many are missing. */
const MOST_MISSING = 1000;

/**
 * The messages that the open conversation holds. The loaded ones are one stretch of the history without gaps, and
 * the user's unsent messages. What arrives while newer pages lie between is pending until paging has reached it.
 */
export class Timeline {
  readonly loaded = new MessageStore();
  readonly pending = new MessageStore();
  readonly layout: Layout;
  /** There are stored messages after the loaded ones. */
  hasNewer = false;
  /** How far pages have been read in each direction. Paging goes on from here, whatever is shown at the ends. */
  pagedFrom = 0;
  pagedUpTo = 0;
  /** The highest sequence that the channel is known to have. */
  newestSeq = 0;
  /** The server numbers a channel's messages one by one. These it has passed over: they come late, or never by themselves. */
  readonly #missing = new Set<number>();

  constructor(host: ConversationHost) {
    this.layout = new Layout(host, { loadedMessages: () => this.loaded.list, reachesEnd: () => !this.hasNewer });
  }

  /** Searches the loaded messages, then the pending ones. */
  find(lookUp: (store: MessageStore) => MessageWrap | undefined): MessageWrap | undefined {
    return lookUp(this.loaded) ?? lookUp(this.pending);
  }

  findShown(lookUp: (store: MessageStore) => MessageWrap | undefined): MessageWrap | undefined {
    const message = lookUp(this.loaded);
    return message && isShown(message) ? message : undefined;
  }

  /** The place of a message that is gone or not shown is taken by the next one, unless others may lie between them. */
  shownAtOrAfter(messageSeq: number): MessageWrap | undefined {
    if (messageSeq <= 0 || messageSeq < this.pagedFrom - 1) return undefined;
    return this.loaded.list.find((message) => message.messageSeq >= messageSeq && isShown(message));
  }

  /** Whether the user will get to see the message, now or by paging. */
  isForReading(message: MessageWrap): boolean {
    const loaded = this.loaded.twinOf(message);
    return loaded ? isShown(loaded) : this.layout.isInSpace(message);
  }

  /** Who has seen a message has also passed those after it that are not shown, and that nobody could scroll to. */
  readThrough(seenSeq: number): number {
    const seen = this.findShown((store) => store.bySeq.get(seenSeq));
    if (!seen) return seenSeq;
    for (let row = seen.nextMessage; row; row = row.nextMessage) {
      if (row.messageSeq > 0) return row.messageSeq - 1;
    }
    return this.hasNewer ? this.pagedUpTo : this.newestSeq;
  }

  /** The loaded stretch. */
  get stretch(): Page {
    const lastSeq = this.loaded.list.findLast(({ messageSeq }) => messageSeq > 0)?.messageSeq ?? 0;
    return { messages: this.loaded.list, firstSeq: this.pagedFrom, lastSeq: Math.max(this.pagedUpTo, lastSeq) };
  }

  /** That message belongs to the loaded stretch; 0 stands for the end of the history. */
  holds(messageSeq: number): boolean {
    if (!this.hasNewer) return messageSeq === 0 || messageSeq >= this.pagedFrom;
    return messageSeq >= this.pagedFrom && messageSeq <= this.pagedUpTo;
  }

  /** Nothing lies between the page and the loaded stretch. */
  adjoins(page: readonly Message[]): boolean {
    const [first, last] = [page[0], page.at(-1)];
    const { firstSeq, lastSeq } = this.stretch;
    return Boolean(first && last && first.messageSeq <= lastSeq + 1 && last.messageSeq >= firstSeq - 1);
  }

  noteSeq(messageSeq: number): void {
    const firstNew = Math.max(this.newestSeq + 1, messageSeq - MOST_MISSING);
    for (let seq = firstNew; this.newestSeq > 0 && seq <= messageSeq; seq++) this.#missing.add(seq);
    this.newestSeq = Math.max(this.newestSeq, messageSeq);
  }

  /** For a message that the server has brought or acknowledged, whether or not it is held. */
  noteArrival(messageSeq: number): void {
    this.noteSeq(messageSeq);
    this.#missing.delete(messageSeq);
  }

  /** Nobody has told of some messages yet. */
  get isPatchy(): boolean {
    return this.#missing.size > 0;
  }

  /** Messages lie between the loaded ones that only a page can bring. */
  get hasGap(): boolean {
    return !this.hasNewer && this.isPatchy;
  }

  /** A message without a sequence goes after everything that is known. */
  fillOrder(message: MessageWrap): void {
    if (message.messageSeq > 0) {
      message.order = message.messageSeq * OrderFactor;
      return;
    }
    const record = message.message;
    const later =
      record.isInherited && this.find(({ list }) => list.find((other) => goesBefore(record, other.message)));
    if (later) {
      // Of several in one place, the first to come goes first.
      message.order = later.order - 0.5;
      return;
    }
    const lastOthers = [this.loaded, this.pending].flatMap(({ list }) => list.findLast((m) => m !== message) ?? []);
    message.order = Math.max(Math.max(this.newestSeq, 1) * OrderFactor, ...lastOthers.map(getMessageSortOrder)) + 1;
  }

  replace({ page, hasNewer, unsent, newestSeqAtRequest }: Replacement): void {
    const answeredUpTo = Math.max(page.lastSeq, newestSeqAtRequest);
    const arrivals = [...this.loaded.list, ...this.pending.list].filter(({ messageSeq }) => messageSeq > answeredUpTo);
    for (const message of page.messages) this.#takeOver(message);
    this.#empty();
    this.hasNewer = hasNewer;
    this.pagedFrom = page.firstSeq;
    this.pagedUpTo = page.lastSeq;
    this.#notePage(0, answeredUpTo);

    this.loaded.change([], page.messages);
    (hasNewer ? this.pending : this.loaded).change([], arrivals);
    for (const message of unsent) {
      // Whatever was written while it waited, the server will store it after that. A forwarded one has no place yet.
      if (message.status === MessageStatus.waiting || message.order === 0) this.fillOrder(message);
      this.loaded.change([], [message]);
    }
    this.layout.rebuild();
  }

  addOlder({ messages, firstSeq }: Page): void {
    this.pagedFrom = firstSeq || this.pagedFrom;
    if (this.loaded.prepend(messages)) this.layout.followHead(messages);
    else this.#changeLoaded([], messages);
  }

  /** The loaded stretch begins with that message from now on, if it began before. */
  forgetOlder(messageSeq: number): void {
    if (messageSeq <= this.pagedFrom) return;
    this.pagedFrom = messageSeq;
    this.#changeLoaded(
      this.loaded.list.filter((held) => held.messageSeq > 0 && held.messageSeq < messageSeq),
      [],
    );
  }

  /** A page that goes on where the stretch ends, or says anew what was loaded before. */
  addNewer({ messages, firstSeq, lastSeq }: Page, hasNewer: boolean): void {
    const bySeq = new Map(messages.map((message) => [message.messageSeq, message]));
    const before = this.loaded.list.findLastIndex(({ messageSeq }) => messageSeq > 0 && messageSeq < firstSeq);
    const outdated = this.loaded.list
      .slice(before + 1)
      .filter((held) => held.messageSeq > 0 && held.messageSeq <= lastSeq && !isRepeated(held, bySeq));
    this.pagedFrom = Math.min(this.pagedFrom, firstSeq || this.pagedFrom);
    this.pagedUpTo = Math.max(this.pagedUpTo, lastSeq);
    this.#notePage(firstSeq, lastSeq);
    this.hasNewer = hasNewer;
    for (const message of messages) this.#takeOver(message);
    const reached = messages.flatMap((message) => this.pending.twinOf(message) ?? []);
    this.pending.change(reached, []);
    const joining = hasNewer ? [] : this.pending.list;
    if (!hasNewer) this.pending.clear();
    this.#changeLoaded(outdated, [...messages, ...joining]);
  }

  /** True when the message was a further chunk of a held one. */
  continueStream(chunk: Message): boolean {
    const streamed = this.find((store) => store.byStream.get(streamKeyOf(chunk)));
    if (!streamed) return false;
    addStreamChunks(streamed.message, chunk);
    return true;
  }

  /** Takes a message that was received or sent just now. */
  append(message: MessageWrap): void {
    // A page can overtake the socket, and a stream can go on long after its message has left the loaded stretch.
    if (message.messageSeq > 0 && message.messageSeq <= this.pagedUpTo) return;
    this.noteArrival(message.messageSeq);
    this.fillOrder(message);
    if (!this.hasNewer) {
      this.layout.followTail(this.loaded.change([], [message]), true);
      return;
    }
    const twin = this.loaded.twinOf(message);
    if (twin) this.#changeLoaded([twin], []);
    this.pending.change([], [message]);
  }

  /** Moves a held message to where it belongs now that the server has stored or refused it. */
  settle(message: MessageWrap): void {
    const { messageSeq } = message;
    this.noteArrival(messageSeq);
    this.fillOrder(message);
    if (this.pending.twinOf(message) === message) {
      this.pending.change([message], [message]);
    } else if (this.hasNewer && messageSeq > this.pagedUpTo) {
      this.#changeLoaded([message], []);
      this.pending.change([], [message]);
    } else {
      const liesBefore = messageSeq > 0 && messageSeq < this.pagedFrom;
      if (messageSeq > 0) this.#keepBehind(message);
      this.#changeLoaded([message], liesBefore ? [] : [message]);
    }
  }

  remove(keys: readonly string[]): void {
    const heldIn = (store: MessageStore) => keys.flatMap((key) => store.byKey.get(key) ?? []);
    this.pending.change(heldIn(this.pending), []);
    this.#changeLoaded(heldIn(this.loaded), []);
  }

  /** The history was cleared: only what came after that message stays, and what isn't stored yet will. */
  clear(upToSeq: number): void {
    const later = [...this.loaded.list, ...this.pending.list].filter(
      ({ messageSeq }) => messageSeq <= 0 || messageSeq > upToSeq,
    );
    this.#empty();
    this.hasNewer = false;
    this.pagedFrom = 0;
    // The socket may still bring some of what has gone.
    this.#notePage(0, upToSeq);
    this.pagedUpTo = this.newestSeq;
    this.loaded.change([], later);
    this.layout.rebuild();
  }

  /** What the user has written after it stays there, though the server hasn't numbered that yet, and so does what has failed. */
  #keepBehind(message: MessageWrap): void {
    const place = this.loaded.list.lastIndexOf(message);
    if (place < 0) return;
    let { order } = message;
    for (const later of this.loaded.list.slice(place + 1)) {
      if (later.messageSeq <= 0) later.order = order = Math.max(later.order, order + 1);
    }
  }

  /** A page has told all that there is from one message to another. */
  #notePage(firstSeq: number, lastSeq: number): void {
    this.newestSeq = Math.max(this.newestSeq, lastSeq);
    for (const seq of this.#missing) if (seq >= firstSeq && seq <= lastSeq) this.#missing.delete(seq);
  }

  #changeLoaded(leaving: MessageWrap[], arriving: MessageWrap[]): void {
    this.layout.followTail(this.loaded.change(leaving, arriving));
  }

  /** The held copy may be highlighted, and has the chunks of its stream that arrived while the page was under way. */
  #takeOver(fromPage: MessageWrap): void {
    const held = this.find((store) => store.twinOf(fromPage));
    if (!held) return;
    fromPage.locateRemind = held.locateRemind;
    if (fromPage.streamOn && isSameStream(held.message, fromPage.message)) {
      addStreamChunks(fromPage.message, held.message);
    }
  }

  #empty(): void {
    // The view may keep one of them, to reply to it, and through its neighbours that would keep all.
    for (const message of this.loaded.list) message.preMessage = message.nextMessage = undefined;
    this.loaded.clear();
    this.pending.clear();
  }
}

/** It says what is known, so its row needn't be drawn again. How far a thread has come shows in no version. */
function isRepeated(held: MessageWrap, page: ReadonlyMap<number, MessageWrap>): boolean {
  const message = page.get(held.messageSeq);
  if (!message || message.streamOn || message.contentType === MessageContentTypeConst.threadCreated) return false;
  const isEdited = message.remoteExtra.extraVersion !== held.remoteExtra.extraVersion;
  return (
    !isEdited &&
    maxMessageReactionSeq(message.message.zunoReactions) === maxMessageReactionSeq(held.message.zunoReactions)
  );
}
