import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { ListGeometry } from '@/im/conversation/listGeometry';
import { getRestoredAnchorScrollTop, getScrollAnchorOffsetY } from '@/im/conversation/scrollMath';
import type { MessageWrap } from '@/im/message/messageWrap';

/** Scroll positions are fractions of a pixel, heights are not. */
const AT_END_WITHIN = 2;

/** The geometry of a scrolling element whose children are the rows. It also keeps the reader's place. */
export class ScrollerGeometry implements ListGeometry {
  readonly #scroller: HTMLElement;
  readonly #vm: ConversationVM;
  #place: 'end' | { anchor: Element; top: number } | undefined;
  /** The scroller's own height when the place was noted. */
  #viewHeight = 0;

  constructor(scroller: HTMLElement, vm: ConversationVM) {
    this.#scroller = scroller;
    this.#vm = vm;
  }

  firstVisibleMessage(): MessageWrap | undefined {
    return this.visibleMessages()[0];
  }

  lastVisibleMessage(): MessageWrap | undefined {
    return this.visibleMessages().at(-1);
  }

  visibleMessages(): MessageWrap[] {
    return this.#visibleRows().flatMap(
      (row) => this.#vm.findMessageWithMessageSeq(Number(row.getAttribute('data-message-seq'))) ?? [],
    );
  }

  scrolledPast(message: MessageWrap): number {
    const row = this.#rowOf(message);
    return row ? getScrollAnchorOffsetY(this.#scroller.scrollTop, this.#topOf(row)) : 0;
  }

  distanceToEnd(): number {
    const { scrollHeight, scrollTop, clientHeight } = this.#scroller;
    return scrollHeight - scrollTop - clientHeight;
  }

  scrollToMessage(message: MessageWrap, offsetY: number): void {
    const row = this.#rowOf(message);
    if (row) this.#scroller.scrollTop = getRestoredAnchorScrollTop(this.#topOf(row), offsetY);
    this.notePlace();
  }

  /** Always at once: messages don't slide in. */
  scrollToEnd(): void {
    this.#scroller.scrollTop = this.#scroller.scrollHeight;
    this.notePlace();
  }

  /** A scroll event can come between a change of size and its notice. Then it was not the reader who left the place. */
  noteScroll(): void {
    if (this.#scroller.clientHeight === this.#viewHeight) this.notePlace();
    else this.restorePlace();
  }

  /** Holds on to a message's text rather than its row, which loses its name line when an older message joins it. */
  notePlace(): void {
    this.#viewHeight = this.#scroller.clientHeight;
    // The end of the rows is not the end of the conversation while a page is still to be drawn.
    if (this.distanceToEnd() <= AT_END_WITHIN && !this.#vm.pullupHasMore && !this.#vm.loading) {
      this.#place = 'end';
      return;
    }
    const [row] = this.#visibleRows();
    const anchor = row?.querySelector('.vz-message__text') ?? row;
    this.#place = anchor && { anchor, top: this.#topOf(anchor) };
  }

  /** After rows came, went or changed their height: what the reader looked at is where it was. */
  restorePlace(): void {
    const place = this.#place;
    if (place === 'end') {
      this.#scroller.scrollTop = this.#scroller.scrollHeight;
    } else if (place?.anchor.isConnected) {
      const moved = Math.round(this.#topOf(place.anchor) - place.top);
      // Any write would stop a running wheel or key scroll.
      if (moved !== 0) this.#scroller.scrollTop += moved;
    }
    this.notePlace();
  }

  /** The rows of stored messages. The first is found by halving, so a long history costs no more. */
  #visibleRows(): Element[] {
    const rows = this.#scroller.children;
    const { top, bottom } = this.#scroller.getBoundingClientRect();
    let [low, high] = [0, rows.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((rows[middle]?.getBoundingClientRect().bottom ?? 0) > top) high = middle;
      else low = middle + 1;
    }
    const visible: Element[] = [];
    for (let row = rows.item(low); row && row.getBoundingClientRect().top < bottom; row = row.nextElementSibling) {
      if (row.hasAttribute('data-message-seq')) visible.push(row);
    }
    return visible;
  }

  /** Two senders can use the same client message number. */
  #rowOf({ fromUID, clientMsgNo }: MessageWrap): Element | null {
    return this.#scroller.querySelector(
      `[data-from="${CSS.escape(fromUID)}"][data-client-msg-no="${CSS.escape(clientMsgNo)}"]`,
    );
  }

  /** From the top of the scrolled content. */
  #topOf(element: Element): number {
    const scroller = this.#scroller;
    return element.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
  }
}
