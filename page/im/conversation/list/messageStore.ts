import { textOf } from '@/imClient/contents';
import { streamKeyOf } from '@/imClient/records';
import type { MessageWrap } from '../../message/messageWrap';
import { MessageContentTypeConst } from '../../model/contentTypes';
import { compareMessages, messageKeyOf } from './messageOrder';

/** The end of the list before and after a change. All that stands before it is as it was. */
export interface TailChange {
  before: MessageWrap[];
  after: MessageWrap[];
}

/** The message that another one says again: in a quote, or on the card of the thread that was begun from it. */
export function quotedIdOf({ content, contentType }: MessageWrap): string | undefined {
  if (contentType !== MessageContentTypeConst.threadCreated) return content.reply?.messageID;
  return textOf(content.contentObj?.source_message_id);
}

/** Finds the one message that has a value. Messages without the value are not held. */
class UniqueIndex<Key> extends Map<Key, MessageWrap> {
  readonly #keyOf: (message: MessageWrap) => Key | undefined;

  constructor(keyOf: (message: MessageWrap) => Key | undefined) {
    super();
    this.#keyOf = keyOf;
  }

  add(message: MessageWrap): void {
    const key = this.#keyOf(message);
    if (key && !this.has(key)) this.set(key, message);
  }

  remove(message: MessageWrap): void {
    const key = this.#keyOf(message);
    if (key && this.get(key) === message) this.delete(key);
  }
}

/** Finds all messages that share a value, in their order. */
class GroupIndex extends Map<string, MessageWrap[]> {
  readonly #keyOf: (message: MessageWrap) => string | undefined;

  constructor(keyOf: (message: MessageWrap) => string | undefined) {
    super();
    this.#keyOf = keyOf;
  }

  add(message: MessageWrap): void {
    const key = this.#keyOf(message);
    if (!key) return;
    const group = this.get(key) ?? [];
    this.set(key, group);
    group.splice(placeFor(message, group), 0, message);
  }

  remove(message: MessageWrap): void {
    const group = this.get(this.#keyOf(message) ?? '');
    const place = group?.lastIndexOf(message) ?? -1;
    if (place >= 0) group?.splice(place, 1);
  }
}

/**
 * Messages in their order, each held once. Nearly every change happens at the newest end, so everything here
 * searches from that end or through an index: its cost doesn't depend on how much is held.
 */
export class MessageStore {
  list: MessageWrap[] = [];
  readonly byKey = new UniqueIndex(messageKeyOf);
  readonly byId = new UniqueIndex((message) => message.messageID);
  readonly bySeq = new UniqueIndex((message) => message.messageSeq);
  readonly byStream = new UniqueIndex((message) => streamKeyOf(message.message));
  /** For callers that know no sender. Of two messages that share a number these find the one that came first. */
  readonly byClientMsgNo = new UniqueIndex((message) => message.clientMsgNo);
  readonly byStreamNo = new UniqueIndex((message) => message.message.streamNo);
  readonly byQuotedId = new GroupIndex(quotedIdOf);
  readonly cardsBySender = new GroupIndex((message) =>
    message.contentType === MessageContentTypeConst.interactiveCard ? message.fromUID : undefined,
  );
  readonly #indexes = [
    this.byKey,
    this.byId,
    this.bySeq,
    this.byStream,
    this.byClientMsgNo,
    this.byStreamNo,
    this.byQuotedId,
    this.cardsBySender,
  ];

  /** The held copy of the same message. */
  twinOf(message: MessageWrap): MessageWrap | undefined {
    return this.byKey.get(messageKeyOf(message)) ?? this.bySeq.get(message.messageSeq);
  }

  /**
   * Takes out held messages and puts in others; one whose order has changed is named in both lists. Of two copies
   * the held one stays, unless it is still unsent and the other is what the server stored.
   */
  change(leaving: readonly MessageWrap[], arriving: readonly MessageWrap[]): TailChange {
    const gone = new Set(leaving);
    for (const message of gone) this.#unindex(message);
    const added: MessageWrap[] = [];
    for (const message of arriving.toSorted(compareMessages)) {
      const twin = this.twinOf(message);
      if (twin && (twin.messageSeq > 0 || message.messageSeq <= 0)) continue;
      if (twin) {
        this.#unindex(twin);
        gone.add(twin);
      }
      this.#index(message);
      added.push(message);
    }

    let start = this.list.length;
    for (let missing = gone.size; missing > 0 && start > 0; ) {
      const message = this.list[--start];
      if (message && gone.has(message)) missing--;
    }
    if (added[0]) start = placeFor(added[0], this.list, start);

    const before = this.list.splice(start);
    const after = [...before.filter((message) => !gone.has(message)), ...added].sort(compareMessages);
    for (const message of after) this.list.push(message);
    return { before, after };
  }

  /** Puts sorted messages in front. False, with nothing changed, unless all are new and older than what is held. */
  prepend(older: readonly MessageWrap[]): boolean {
    const [first] = this.list;
    const areDistinct = new Set(older.map(messageKeyOf)).size === older.length;
    const fits = (message: MessageWrap) => first && compareMessages(message, first) < 0 && !this.twinOf(message);
    if (!areDistinct || !older.every(fits)) return false;
    for (const message of older) this.#index(message);
    this.list.unshift(...older);
    return true;
  }

  clear(): void {
    this.list = [];
    for (const index of this.#indexes) index.clear();
  }

  #index(message: MessageWrap): void {
    for (const index of this.#indexes) index.add(message);
  }

  #unindex(message: MessageWrap): void {
    for (const index of this.#indexes) index.remove(message);
  }
}

/** Where a message belongs among the first `end` entries of a sorted list. */
function placeFor(message: MessageWrap, sorted: readonly MessageWrap[], end = sorted.length): number {
  const last = sorted[end - 1];
  if (!last || compareMessages(last, message) <= 0) return end;
  let low = 0;
  let high = end;
  while (low < high) {
    const middle = (low + high) >>> 1;
    const other = sorted[middle];
    if (other && compareMessages(other, message) > 0) high = middle;
    else low = middle + 1;
  }
  return low;
}
