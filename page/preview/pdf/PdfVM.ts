import type { PDFDocumentProxy } from 'pdfjs-dist';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { PdfDrawer } from './drawing/PdfDrawer';
import { offsetOf, PAGE_GAP, placeAt, type Size, scaleOf, stepFrom, topsOf, type ZoomLevel } from './pageLayout';

/** Each page is laid out, and a tiny file may claim millions, or less than none. */
const MAX_PAGES = 50_000;
/** The viewer quotes the file's address, which may be long and signed. */
const QUOTED_ADDRESS = / while retrieving PDF ".*"/;

/** Where each file was left, by its address. The current page may be a later one than that of the place. */
const lastSeen = new Map<string, { page: number; place: number }>();

/** One open PDF: how large its pages are, how far it is zoomed and where the reader is. Pages count from 0. */
export class PdfVM extends ProviderListener {
  readonly drawer: PdfDrawer;
  /** Each page is taken to be as large as the first until it has been read. */
  sizes: readonly Size[] = [];
  hasOutline = false;
  failure?: { message?: string; isLocked?: boolean };
  zoomLevel: ZoomLevel = 'PageWidth';
  scale = 1;
  tops: readonly number[] = [0];
  currentPage = 0;
  /** The pages that are drawn: those in view and one to either side. */
  drawn: number[] = [];
  /** Where the view has to scroll to; a new object for each wish. */
  scrollWish = { top: 0 };

  readonly #address: string;
  #view: Size = { width: 0, height: 0 };
  /** At the view's upper edge. The scroll position follows from it, so that a zoom keeps what is being read. */
  #place = 0;

  constructor(drawer: PdfDrawer, address: string) {
    super();
    this.drawer = drawer;
    this.#address = address;
  }

  override didMount(): void {
    this.drawer.open();
  }

  override didUnMount(): void {
    if (this.pageCount > 0) lastSeen.set(this.#address, { page: this.currentPage, place: this.#place });
    this.drawer.close();
  }

  get pageCount(): number {
    return this.sizes.length;
  }

  get contentSize(): Size {
    const widest = this.sizes.reduce((width, size) => Math.max(width, size.width), 0);
    return { width: Math.floor(widest * this.scale) + 2 * PAGE_GAP, height: (this.tops.at(-1) ?? 0) + PAGE_GAP };
  }

  readonly open = async (pdf: Pick<PDFDocumentProxy, 'numPages' | 'getPage'>): Promise<void> => {
    if (!(pdf.numPages >= 1 && pdf.numPages <= MAX_PAGES)) return this.fail(undefined);
    try {
      const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 });
      this.sizes = Array.from({ length: pdf.numPages }, () => ({ width, height }));
      const last = lastSeen.get(this.#address);
      if (last && last.page < pdf.numPages) ({ page: this.currentPage, place: this.#place } = last);
      this.#layOut();
      this.hasOutline = await this.drawer
        .ask<boolean>({ ask: 'outline' }, new AbortController().signal, true)
        .catch(() => false);
      this.notifyListener();
    } catch (error) {
      this.fail(error);
    }
  };

  readonly fail = (error: unknown): void => {
    this.failure ??= { message: error instanceof Error ? error.message.replace(QUOTED_ADDRESS, '') : undefined };
    this.notifyListener();
  };

  readonly failAsLocked = (): void => {
    this.failure = { isLocked: true };
    this.notifyListener();
  };

  learnSize(page: number, size: Size): void {
    const known = this.sizes[page];
    if (!known || (known.width === size.width && known.height === size.height)) return;
    this.sizes = this.sizes.with(page, size);
    this.#layOut();
  }

  measure(view: Size): void {
    if (view.width === 0 || (view.width === this.#view.width && view.height === this.#view.height)) return;
    this.#view = view;
    this.#layOut();
  }

  zoomTo(level: ZoomLevel): void {
    this.zoomLevel = level;
    this.#layOut();
  }

  zoom(direction: 'in' | 'out'): void {
    const step = stepFrom(this.scale, direction);
    if (step) this.zoomTo(step);
  }

  /** Does nothing for a page that the document doesn't have. */
  readonly jumpTo = (page: number): void => {
    if (!this.sizes[page]) return;
    this.currentPage = page;
    this.#place = page;
    this.#layOut();
  };

  /** The reader has scrolled. A wish that comes true is not reported: the last pages may never reach the top. */
  followScroll(top: number): void {
    const isAtEnd = top > 0 && top >= this.#lastTop - 1;
    const page = Math.floor(placeAt(this.tops, top));
    const pageHeight = offsetOf(this.tops, page + 1) - offsetOf(this.tops, page);
    const readingLine = top + Math.min(this.#view.height, pageHeight) / 2;
    const current = isAtEnd ? this.pageCount - 1 : Math.floor(placeAt(this.tops, readingLine));
    const drawn = this.#pagesNear(top);
    this.#place = placeAt(this.tops, top);
    if (current === this.currentPage && String(drawn) === String(this.drawn)) return;
    this.currentPage = current;
    this.drawn = drawn;
    this.notifyListener();
  }

  get #lastTop(): number {
    return Math.max(0, (this.tops.at(-1) ?? 0) + PAGE_GAP - this.#view.height);
  }

  #layOut(): void {
    const [first] = this.sizes;
    if (first && this.#view.width > 0) {
      this.scale = scaleOf(this.zoomLevel, first, this.#view);
      this.tops = topsOf(this.sizes, this.scale);
      this.scrollWish = { top: Math.min(this.#lastTop, offsetOf(this.tops, this.#place)) };
      this.drawn = this.#pagesNear(this.scrollWish.top);
    }
    this.notifyListener();
  }

  #pagesNear(top: number): number[] {
    const first = Math.max(0, Math.floor(placeAt(this.tops, top)) - 1);
    const last = Math.min(this.pageCount - 1, Math.floor(placeAt(this.tops, top + this.#view.height)) + 1);
    return Array.from({ length: last - first + 1 }, (_, place) => first + place);
  }
}
