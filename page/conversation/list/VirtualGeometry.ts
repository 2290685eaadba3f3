import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { ListGeometry } from '@/im/conversation/listGeometry';
import { getScrollAnchorOffsetY } from '@/im/conversation/scrollMath';
import type { MessageWrap } from '@/im/message/messageWrap';
import { continuesRun } from '@/messages/row/getMessageRow';
import { type Row, RowTable, rowKeyOf } from './RowTable';
import type { Viewport } from './Viewport';

/** So many pixels of rows are drawn beyond each edge of the view, once those in view have been painted. */
const OVERSCAN = 300;

/** So many pixels of a message have to show, or that part of it, before it counts as read: of a long one that is its beginning. */
const SEEN_PIXELS = 40;
const SEEN_PART = 0.7;

/** That of the list before, which the next one mostly has as well. */
let lastViewHeight = 0;

/** A row that the reader looks at, and where its edges stand, from the top of the view. */
interface Hold {
  message: MessageWrap;
  top: number;
  bottom?: number;
  byBottom?: boolean;
  /**
   * The edges are those of the message's own line in an expanded session, which can be measured only once it is drawn; or
   * of the folded session that the message stood for, and that may have been expanded since.
   */
  inSession?: 'line' | 'folded';
  /** What follows it is new, so of a long message only the end shows. */
  isLastRead?: boolean;
}

interface Box {
  message: MessageWrap;
  top: number;
  bottom: number;
}

/** One that the client puts among the messages. */
function isOwnRow({ item }: Row): boolean {
  return item.type === 'message' && item.message.contentType < 0;
}

/**
 * Decides which rows are drawn, and keeps the reader's place. The place comes first and the scroll position follows
 * from it, so a jump draws the right rows at once, and nothing that grows or comes in moves what is being read.
 */
export class VirtualGeometry extends ProviderListener implements ListGeometry {
  readonly #vm: ConversationVM;
  readonly #table: RowTable;
  #viewport?: Viewport;
  /** The first hold whose row still exists counts. */
  #place: 'end' | Hold[] = 'end';
  /**
   * The list was sent to a message. Until the reader scrolls or something is done to one, that stays its place though the
   * end shows as well, or what loads below would push it out. `size` is the view's, once the list is there.
   */
  #sent?: { size?: string };
  #reachesEnd = true;
  #overscan = 0;
  #near: Row[] = [];
  #drawn: Row[] = [];
  /** Those drawn last, as long as the next ones are only planned. */
  #inDocument: readonly Row[] = [];
  /** The row that the user acted on last. It may hold the focus, or own a menu or a dialog. */
  #touchedKey?: string;
  #alsoDrawn: readonly Row[] = [];
  /** The mouse is pressed on the row that was touched last. */
  #isHeld = false;
  /** Whether the list goes to its end once the mouse is released. */
  #belongsAtEnd = false;
  /** The last scroll came with a change of size, as when the composer gets shorter, so the reader may not be its cause. */
  hasResizedInScroll = false;

  constructor(vm: ConversationVM) {
    super();
    this.#vm = vm;
    this.#table = new RowTable(vm.rowHeights);
    vm.goToOpening(this);
  }

  // For the list

  /** Answers how to detach. What was last seen stays, for whoever stores the position while the view closes. */
  attach(viewport: Viewport): () => void {
    this.#viewport = viewport;
    const detach = this.#vm.attachGeometry(this);
    return () => {
      lastViewHeight = this.#viewHeight;
      detach();
    };
  }

  /** The rows to draw now, and the height of all rows together. */
  plan(): { rows: readonly Row[]; height: number } {
    this.#followReader();
    const selection = getSelection();
    const ends = this.#rowsWith([selection?.anchorNode, selection?.focusNode]);
    const inUse = [...ends, ...this.#rowsInUse()];
    this.#reachesEnd = !this.#vm.pullupHasMore;
    if (this.#table.follow(this.#vm.renderItems) && this.#place !== 'end') {
      // The row that was first loses its name line when an older message joins it, and its text has to stay.
      for (const hold of this.#place) hold.byBottom = true;
      if (!this.#firstHold()) this.#place = 'end';
    }
    // A reload may forget the message. What is left of the selection would be copied as if it were the whole. Rows of the
    // client's own, such as who is typing, come and go.
    const isForgotten = (row: Row) => !this.#table.withKey(row.key) && !isOwnRow(row);
    if (ends.some(isForgotten)) selection?.removeAllRanges();
    this.#near = this.#rowsNearPlace();
    // With their neighbours, to which the keyboard goes on from them.
    const kept = inUse.flatMap(({ key }) => {
      const at = this.#table.withKey(key)?.index;
      return at === undefined ? [] : this.#table.rows.slice(Math.max(0, at - 1), at + 2);
    });
    this.#drawn = [...new Set([...this.#near, ...kept])].sort((a, b) => a.index - b.index);
    return { rows: this.#drawn, height: this.#table.height };
  }

  /** After rows were drawn or changed their size: puts the place back. True when other rows have to be drawn. */
  settle(): boolean {
    const viewport = this.#viewport;
    this.#inDocument = this.#drawn;
    if (!viewport?.isLaidOut) return false;
    this.#followReader();
    // Whoever sees the end keeps it in view when the composer or the window changes its size.
    if (this.#isAtEnd && this.#sent?.size && this.#sent.size !== viewport.size) this.#place = 'end';
    this.#table.setHeights(
      this.#drawn.map(({ key }, at) => [key, this.#elementAt(at)?.getBoundingClientRect().height ?? 0]),
    );
    this.#resolveHoldInSession();
    if (this.#place === 'end') viewport.moveToEnd();
    else viewport.moveTo(this.#placeTop());

    const near = this.#rowsNearPlace();
    if (near[0] !== this.#near[0] || near.length !== this.#near.length) return true;
    this.#notePlace();
    return false;
  }

  /** For rows that have grown since, as when the code for cards has come. True when others have to be drawn now. */
  measureAgain(): boolean {
    if (!this.#viewport || this.#viewport.isAsSeen || !this.settle()) return false;
    this.notifyListener();
    return true;
  }

  drawBeyondEdges(): void {
    this.#overscan = OVERSCAN;
    this.notifyListener();
  }

  /** For a scroll event. False when it was the list's own doing. */
  onScroll(): boolean {
    const isByReader = this.#followReader();
    if (isByReader && this.settle()) this.notifyListener();
    return isByReader;
  }

  touch(rowKey: string): void {
    this.#touchedKey = rowKey;
    this.expectGrowth();
  }

  /** The row that was touched stays where it is until `letGo`, or a selection or click there would hit another. */
  hold(): void {
    this.#followReader();
    this.#belongsAtEnd = this.#place === 'end';
    this.#isHeld = true;
    this.#notePlace();
    this.#viewport?.keepHeight(true);
  }

  letGo(): void {
    if (!this.#isHeld) return;
    this.#followReader();
    this.#isHeld = false;
    this.#viewport?.keepHeight(false);
    if (this.#belongsAtEnd) this.#goTo('end');
  }

  /** Keeps these rows drawn, wherever the reader is, until it is called again. */
  drawAlso(rows: readonly Row[]): void {
    this.#alsoDrawn = rows;
    this.notifyListener();
  }

  // Questions

  get rows(): readonly Row[] {
    return this.#table.rows;
  }

  visibleRows(): Row[] {
    const top = this.distanceToStart();
    return this.#table.between(top, top + (this.#viewport?.height ?? 0));
  }

  /** Nothing for a row that isn't drawn. */
  elementOf(row: Row): Element | undefined {
    return this.#elementAt(this.#drawn.indexOf(row));
  }

  firstVisibleMessage(): MessageWrap | undefined {
    return this.visibleMessages()[0];
  }

  lastVisibleMessage(): MessageWrap | undefined {
    return this.visibleMessages().at(-1);
  }

  visibleMessages(): MessageWrap[] {
    return this.#visibleBoxes().map(({ message }) => message);
  }

  lastSeenMessage(): MessageWrap | undefined {
    const [viewTop, viewEnd] = [this.distanceToStart(), this.distanceToStart() + this.#viewHeight];
    const isSeen = ({ top, bottom }: Box) =>
      Math.min(bottom, viewEnd) - Math.max(top, viewTop) >= Math.min(SEEN_PIXELS, (bottom - top) * SEEN_PART);
    return this.#visibleBoxes().findLast(isSeen)?.message;
  }

  isBeingRead(message: MessageWrap): boolean {
    const row = this.#rowOf(message);
    return row !== undefined && row.top - this.distanceToStart() < this.#viewHeight / 2;
  }

  /** Without one of which only the lower half is left at the top. */
  readableMessages(): MessageWrap[] {
    const boxes = this.#visibleBoxes().filter(({ top, bottom }) => (top + bottom) / 2 > this.distanceToStart());
    return boxes.map(({ message }) => message);
  }

  scrolledPast(message: MessageWrap): number {
    const box = this.#visibleBoxes().find((visible) => visible.message === message);
    return box ? getScrollAnchorOffsetY(this.distanceToStart(), box.top) : 0;
  }

  distanceToStart(): number {
    return this.#viewport?.top ?? 0;
  }

  /** The mouse is pressed in it, and it shows what is new once that is released. */
  get isHeldAtEnd(): boolean {
    return this.#isHeld && this.#belongsAtEnd;
  }

  distanceToEnd(): number {
    return this.#viewport?.distanceToEnd ?? 0;
  }

  /** As much of the last message as the view can show, with who is typing below it. */
  lastRowHeight(): number {
    const last = this.#table.rows.findLast((row) => !isOwnRow(row));
    // Of a bot's run that is unfolded, only the latest reply.
    const top = (last && this.#boxesOf(last).at(-1)?.top) ?? 0;
    return Math.min(this.#table.height - top, this.#viewHeight);
  }

  expectGrowth(): void {
    if (!this.#sent?.size) return;
    this.#sent = undefined;
    this.#notePlace();
  }

  // Moves. All are made at once: messages don't slide in.

  scrollToMessage(message: MessageWrap, offsetY: number, isLastRead = false): void {
    this.#goTo([{ message, top: -offsetY, inSession: 'line', isLastRead }]);
  }

  /** Shows the message below a little of what led up to it. */
  reveal(message: MessageWrap): void {
    this.scrollToMessage(message, -Math.round(this.#viewHeight / 4));
  }

  scrollToEnd(): void {
    this.#followReader();
    if (this.#isHeld) this.#belongsAtEnd = true;
    else if (this.#place !== 'end') this.#goTo('end');
  }

  /** The message's row is about to change its height at the user's click, and its top is to stay. */
  holdTopOf(message: MessageWrap): void {
    this.#followReader();
    const row = this.#rowOf(message);
    if (row) this.#place = [{ message, top: row.top - this.distanceToStart() }];
  }

  #goTo(place: 'end' | Hold[]): void {
    this.#followReader();
    this.#viewport?.endGlide();
    this.#belongsAtEnd = place === 'end';
    this.#place = place;
    this.#sent = place === 'end' ? undefined : {};
    this.notifyListener();
  }

  #followReader(): boolean {
    const scroll = this.#viewport?.takeScroll();
    if (!scroll) return false;
    this.hasResizedInScroll = scroll.withResize;
    this.#sent = undefined;
    this.#belongsAtEnd = this.#isAtEnd || (this.#belongsAtEnd && scroll.by > 0);
    if (!scroll.withResize) {
      this.#notePlace();
    } else if (this.#place !== 'end') {
      for (const hold of this.#place) {
        hold.top -= scroll.by;
        if (hold.bottom !== undefined) hold.bottom -= scroll.by;
      }
    }
    return true;
  }

  /** The end of the rows is not the end of the conversation while newer pages lie beyond. */
  get #isAtEnd(): boolean {
    return this.#reachesEnd && this.#viewport?.isAtEnd === true;
  }

  #notePlace(): void {
    // Until it has been painted, the composer is still getting its height.
    if (this.#sent && this.#overscan) this.#sent.size = this.#viewport?.size;
    if (this.#isAtEnd && !this.#isHeld) {
      if (!this.#sent) this.#place = 'end';
      return;
    }
    const viewTop = this.distanceToStart();
    const rows = this.visibleRows();
    const held = rows.filter(({ key }) => this.#isHeld && key === this.#touchedKey);
    this.#place = [...held, ...rows].flatMap(({ item, top: rowTop, height }) => {
      const isFolded = item.type === 'foldSession' && !item.session.isExpanded;
      const message = item.type === 'message' ? item.message : item.session.messages.at(isFolded ? -1 : 0);
      const [top, bottom] = [rowTop - viewTop, rowTop + height - viewTop];
      // Markers come and go. A row that the upper edge cuts grows upwards, out of the view.
      if (!message?.fromUID) return [];
      // The row of a message may become a line of a session.
      const inSession = item.type === 'message' ? 'line' : isFolded ? 'folded' : undefined;
      return { message, top, bottom, byBottom: top < 0 && bottom < this.#viewHeight / 2, inSession };
    });
  }

  #firstHold(): { hold: Hold; row: Row } | undefined {
    let first: { hold: Hold; row: Row } | undefined;
    for (const hold of this.#place === 'end' ? [] : this.#place) {
      const row = this.#rowOf(hold.message);
      if (!row) continue;
      // A session forms or unfolds around what is being read, though rows above it show as well.
      const hasUnfolded = hold.inSession && row.item.type === 'foldSession' && row.item.session.isExpanded;
      if (hasUnfolded && hold.top < this.#viewHeight / 2) return { hold, row };
      first ??= { hold, row };
    }
    return first;
  }

  #placeTop(): number {
    if (this.#place === 'end') return this.#table.height - this.#viewHeight;
    const { hold, row } = this.#firstHold() ?? {};
    if (!hold || !row) return this.distanceToStart();
    const end = row.top + row.height;
    if (hold.byBottom && hold.bottom !== undefined) return end - hold.bottom;
    const top = row.top - hold.top;
    return hold.isLastRead ? Math.max(top, end - this.#viewHeight / 4) : top;
  }

  #resolveHoldInSession(): void {
    const { hold, row } = this.#firstHold() ?? {};
    if (!hold?.inSession || !row) return;
    // The message may have been longer when its place was stored, or have stood in a session that is folded now.
    if (hold.bottom === undefined) hold.top = Math.max(hold.top, 1 - row.height);
    if (row.item.type !== 'foldSession' || !row.item.session.isExpanded) return;
    const lines = this.#boxesOf(row);
    // A reload brings each message anew.
    const line = lines.find(({ message }) => rowKeyOf(message) === rowKeyOf(hold.message));
    // Folded or not, a session has the same heading.
    const [first, last] = hold.inSession === 'folded' ? [lines[0], lines.at(-1)] : [];
    hold.inSession = undefined;
    this.#place = [hold];
    if (!line) return;
    // There each line has its name, also one whose row went without.
    if (!first) hold.byBottom = continuesRun(line.message);
    hold.top -= line.top - (first?.top ?? row.top);
    if (hold.bottom !== undefined) hold.bottom += (last?.bottom ?? row.top + row.height) - line.bottom;
  }

  #rowsNearPlace(): Row[] {
    const height = this.#viewHeight;
    const top = Math.max(0, Math.min(this.#placeTop(), this.#table.height - height));
    const near = this.#table.between(top - this.#overscan, top + height + this.#overscan);
    const held = this.#firstHold()?.row;
    // Far down in a row that was never drawn: only when it is, the place is known.
    const isGuess = held && !near.includes(held) && !this.#table.hasMeasured(held);
    return isGuess ? this.#table.between(held.top, held.top + height) : near;
  }

  get #viewHeight(): number {
    return this.#viewport?.height || lastViewHeight || window.innerHeight;
  }

  #rowOf(message: MessageWrap): Row | undefined {
    return (
      this.#table.withKey(rowKeyOf(message)) ??
      this.#table.withKey(this.#vm.findFoldSessionByMessageSeq(message.messageSeq)?.sessionId)
    );
  }

  #elementAt(drawnIndex: number): Element | undefined {
    return this.#viewport?.content.children[drawnIndex];
  }

  #rowsInUse(): readonly Row[] {
    const players = this.#viewport?.content.querySelectorAll<HTMLMediaElement>('audio, video') ?? [];
    return [
      ...this.#alsoDrawn,
      ...this.#rowsWith([...players].filter(({ paused }) => !paused)),
      ...this.#inDocument.filter(
        ({ key, item }) => key === this.#touchedKey || (item.type === 'message' && item.message.voicePlaying),
      ),
    ];
  }

  #rowsWith(nodes: (Node | null | undefined)[]): Row[] {
    return this.#inDocument.filter((_, at) => nodes.some((node) => node && this.#elementAt(at)?.contains(node)));
  }

  #visibleBoxes(): Box[] {
    const viewTop = this.distanceToStart();
    return this.visibleRows()
      .flatMap((row) => this.#boxesOf(row))
      .filter(
        ({ message, top, bottom }) => message.messageSeq > 0 && bottom > viewTop && top < viewTop + this.#viewHeight,
      );
  }

  /** The messages of a collapsed session all share its box. */
  #boxesOf(row: Row): Box[] {
    const { item, top, height } = row;
    const whole = { top, bottom: top + height };
    if (item.type === 'message') return [{ message: item.message, ...whole }];
    const element = item.session.isExpanded ? this.elementOf(row) : undefined;
    const lines = element?.querySelectorAll('[data-locate-message-row]');
    const origin = (element?.getBoundingClientRect().top ?? 0) - top;
    return item.session.messages.map((message, at) => {
      const line = lines?.[at]?.getBoundingClientRect();
      return line?.height ? { message, top: line.top - origin, bottom: line.bottom - origin } : { message, ...whole };
    });
  }
}
