/** Scroll positions are fractions of a pixel, heights are not. */
const AT_END_WITHIN = 2;

type Sizes = Pick<Element, 'scrollTop' | 'scrollHeight' | 'clientHeight'>;

export interface ScrollChange {
  by: number;
  /** The list or its rows changed their size in the same moment, so the reader may not be the cause. */
  withResize: boolean;
}

/**
 * The scrolling element, seen as a window on the rows. It tells the reader's own scrolling from the list's, and
 * corrects the position without writing it while the reader scrolls: any write would cut a wheel's or key's glide short.
 */
export class Viewport {
  readonly scroller: HTMLElement;
  readonly content: HTMLElement;
  #seen: Sizes = { scrollTop: 0, scrollHeight: 0, clientHeight: 0 };
  /** By so much the rows are shifted, in the place of the corrections that were held back. */
  #shift = 0;
  #isGliding = false;

  constructor(scroller: HTMLElement, content: HTMLElement) {
    this.scroller = scroller;
    this.content = content;
  }

  /** A hidden element has no sizes and forgets its position. */
  get isLaidOut(): boolean {
    return this.scroller.clientHeight > 0;
  }

  /** With the scrollbar, which comes and goes with the rows. */
  get size(): string {
    return `${this.scroller.offsetWidth} ${this.scroller.offsetHeight}`;
  }

  // These are as they were last seen, and so they hold while the list is hidden or gone.

  get top(): number {
    return this.#seen.scrollTop - this.#shift;
  }

  get height(): number {
    return this.#seen.clientHeight;
  }

  get isAtEnd(): boolean {
    return distanceToEndOf(this.#seen) <= AT_END_WITHIN;
  }

  /** Also after a scroll whose event is still to come, or what arrives before that would take the reader back. */
  get distanceToEnd(): number {
    const hasScrolled = this.isLaidOut && this.scroller.scrollTop !== this.#seen.scrollTop;
    return distanceToEndOf(hasScrolled ? this.scroller : this.#seen);
  }

  /** Nothing has moved or changed its size since the last look. */
  get isAsSeen(): boolean {
    const { scrollTop, scrollHeight, clientHeight } = this.scroller;
    const seen = this.#seen;
    return scrollTop === seen.scrollTop && scrollHeight === seen.scrollHeight && clientHeight === seen.clientHeight;
  }

  /** How the reader has scrolled since the last look, if at all. */
  takeScroll(): ScrollChange | undefined {
    const before = this.#seen;
    if (!this.isLaidOut || this.scroller.scrollTop === before.scrollTop) return undefined;
    this.#look();
    const { scrollTop, scrollHeight, clientHeight } = this.#seen;
    const by = scrollTop - before.scrollTop;
    const withResize = scrollHeight !== before.scrollHeight || clientHeight !== before.clientHeight;
    const wasPushedBack = withResize && by < 0 && this.isAtEnd;
    if (wasPushedBack) {
      // Left unseen, so that whoever watches the sizes still draws the rows that now have room.
      this.#seen = before;
      return undefined;
    }
    this.#isGliding = true;
    if (scrollTop <= 0) this.#shiftBy(0);
    return { by, withResize };
  }

  /** Answers whether there was one. */
  endGlide(): boolean {
    const wasGliding = this.#isGliding;
    this.#isGliding = false;
    return wasGliding;
  }

  moveTo(top: number): void {
    const { scrollTop, clientHeight } = this.scroller;
    // Near the beginning a shift would show as a gap, or hide the first rows.
    const mayShift = this.#isGliding && Math.min(top, scrollTop) > clientHeight;
    this.#shiftBy(mayShift ? scrollTop - top : 0);
    if (Math.abs(this.scroller.scrollTop - this.#shift - top) >= 0.5) this.scroller.scrollTop = top + this.#shift;
    this.#look();
  }

  moveToEnd(): void {
    this.#shiftBy(0);
    this.#look();
    if (this.isAtEnd) return;
    this.scroller.scrollTop = this.#seen.scrollHeight;
    this.#look();
  }

  /** Rows that get shorter, as when nobody types any more, would push back a list at its end. */
  keepHeight(isKept: boolean): void {
    this.content.style.minHeight = isKept ? `${this.content.getBoundingClientRect().height}px` : '';
  }

  #shiftBy(shift: number): void {
    if (shift === this.#shift) return;
    this.#shift = shift;
    this.content.style.marginTop = `${shift}px`;
  }

  #look(): void {
    const { scrollTop, scrollHeight, clientHeight } = this.scroller;
    this.#seen = { scrollTop, scrollHeight, clientHeight };
  }
}

function distanceToEndOf({ scrollHeight, scrollTop, clientHeight }: Sizes): number {
  return scrollHeight - scrollTop - clientHeight;
}
