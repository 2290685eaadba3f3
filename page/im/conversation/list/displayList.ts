import type { MessageContent } from '@/imClient/contents';
import type { MessageWrap } from '../../message/messageWrap';
import { OrderFactor } from '../../model/messagePaging';
import {
  getHistorySplit,
  getTimeMessage,
  isHistorySplit,
  isRepeatOf,
  isSameDay,
  isTimeMarker,
  noticeTextOf,
} from './displayRules';
import { getMessageSortOrder } from './messageOrder';

export interface DisplayRules {
  isInSpace(message: MessageWrap): boolean;
  /** Masks prohibited words; true when that changed the text. */
  mask(content: MessageContent | undefined): boolean;
  /** The message after which the unread ones begin; 0 for no marker. */
  splitAfterSeq: number;
}

/** Every shown message has a row before it, the first one its day marker. */
export function isShown(message: MessageWrap): boolean {
  return message.preMessage !== undefined;
}

/**
 * The loaded messages as they are shown: without those of other spaces and repeated notices, with markers, each
 * row linked to its neighbours. It is a stack, so a change near the end touches only the rows after it.
 */
export class DisplayList {
  readonly rows: MessageWrap[] = [];
  readonly #rules: DisplayRules;
  /** Those of the shown ones that could be repeated, in order. */
  readonly #notices: MessageWrap[] = [];

  constructor(rules: DisplayRules) {
    this.#rules = rules;
  }

  /** Takes the next loaded message and answers the rows that it brought. */
  push(message: MessageWrap): MessageWrap[] {
    message.preMessage = undefined;
    message.nextMessage = undefined;
    if (!this.#rules.isInSpace(message) || !this.#keepNotice(message)) return [];
    const { content, remoteExtra } = message;
    const said = [content, remoteExtra.contentEdit, content.reply?.content];
    if (said.filter((each) => this.#rules.mask(each)).length > 0) message.resetParts();

    const rows = [...this.#markersBefore(message), message];
    for (const row of rows) this.pushRow(row);
    return rows;
  }

  /** Undoes the last `push` and answers how many rows went. */
  pop(message: MessageWrap): number {
    if (!isShown(message)) return 0;
    const { length } = this.rows;
    if (this.#notices.at(-1) === message) this.#notices.pop();
    this.popRow();
    if (isTimeMarker(this.rows.at(-1))) this.popRow();
    if (isHistorySplit(this.rows.at(-1))) this.popRow();
    return length - this.rows.length;
  }

  /**
   * Puts older messages in front and answers the rows that now precede the message that was first. No answer, with
   * the list as it was, means that they make the first shown notice a repeat: everything after it may then change.
   */
  prepend(older: readonly MessageWrap[]): MessageWrap[] | undefined {
    const head = new DisplayList(this.#rules);
    for (const message of older) head.push(message);
    if (isRepeatOf(this.#notices[0], head.#notices.at(-1))) return undefined;
    this.#notices.unshift(...head.#notices);

    const [, first] = this.rows;
    for (const marker of first ? head.#markersBefore(first) : []) head.pushRow(marker);
    link(head.rows.at(-1), first);
    this.rows.splice(0, 1, ...head.rows);
    return head.rows;
  }

  /** For a row that stands for no loaded message. It must be popped again before the next `push` or `pop`. */
  pushRow(row: MessageWrap): void {
    link(this.rows.at(-1), row);
    row.nextMessage = undefined;
    this.rows.push(row);
  }

  popRow(): void {
    link(undefined, this.rows.pop());
    link(this.rows.at(-1), undefined);
  }

  /** The last read message may be one that doesn't show. */
  #markersBefore(message: MessageWrap): MessageWrap[] {
    const previous = this.rows.at(-1);
    if (!previous) return [getTimeMessage(message)];
    const { splitAfterSeq } = this.#rules;
    const isRead = (each: MessageWrap) => getMessageSortOrder(each) < (splitAfterSeq + 1) * OrderFactor;
    const markers = splitAfterSeq > 0 && isRead(previous) && !isRead(message) ? [getHistorySplit(previous)] : [];
    return isSameDay(previous, message) ? markers : [...markers, getTimeMessage(message)];
  }

  /** False for a repeat. */
  #keepNotice(message: MessageWrap): boolean {
    if (!noticeTextOf(message)) return true;
    if (isRepeatOf(message, this.#notices.at(-1))) return false;
    this.#notices.push(message);
    return true;
  }
}

function link(previous: MessageWrap | undefined, next: MessageWrap | undefined): void {
  if (previous) previous.nextMessage = next;
  if (next) next.preMessage = previous;
}
