import { type Absence, whyFailed } from '@/framework/pictures/awayHost';
import type { Bytes } from '@/framework/rest/readBounded';
import { fetchSticker } from './stickerFile';
import type { Order, Report } from './stickerWorker';

interface Sticker {
  readonly id: number;
  readonly url: string;
  readonly loop: boolean;
  readonly canvas: HTMLCanvasElement;
  readonly onBroken: (why: Absence) => void;
  file?: Bytes;
  isVisible: boolean;
  hasPlayed: boolean;
  drawer?: Drawer | undefined;
}

interface Drawer {
  readonly worker: Worker;
  isReady: boolean;
  /** In ticks. While its script is on its way, a worker owes no answer. */
  silence: number;
}

/** A page that stalls or sleeps misses ticks, and so does its patience. */
const TICK_MS = 1000;
const LONGEST_SILENCE = 4;
const LONGEST_UNUSED = 60;
const REDUCED_MOTION = '(prefers-reduced-motion: reduce)';

const startWorker = () => new Worker(new URL('./stickerWorker.ts', import.meta.url), { type: 'module' });

/**
 * Plays all stickers in one worker. A few letters can ask for years of drawing: then the worker is ended, and each sticker
 * that it drew plays in one of its own from then on. What fails there is broken until the page is loaded anew.
 */
export class StickerPlayer {
  readonly #start: () => Worker;
  readonly #stickers = new Map<number, Sticker>();
  readonly #drawers = new Set<Drawer>();
  #shared: Drawer | undefined;
  /** By their addresses. */
  readonly #suspects = new Set<string>();
  readonly #broken = new Set<string>();
  #clock: ReturnType<typeof setInterval> | undefined;
  #unused = 0;
  #lastId = 0;

  constructor(start = startWorker) {
    this.#start = start;
  }

  /** Draws the animation at the address, until the answered function is called. */
  play(canvas: HTMLCanvasElement, url: string, loop: boolean, onBroken: Sticker['onBroken']): () => void {
    const id = ++this.#lastId;
    const sticker: Sticker = { id, url, loop, canvas, onBroken, isVisible: false, hasPlayed: false };
    this.#stickers.set(id, sticker);
    const leaving = new AbortController();
    const update = () => this.#update(sticker);
    const observer = new IntersectionObserver((entries) => {
      sticker.isVisible = entries.at(-1)?.isIntersecting ?? false;
      update();
    });
    observer.observe(canvas);
    // A worker would go on drawing for a hidden page. Zooming resizes the window.
    document.addEventListener('visibilitychange', update, leaving);
    window.addEventListener('resize', update, leaving);
    matchMedia(REDUCED_MOTION).addEventListener('change', update, leaving);
    fetchSticker(url, leaving.signal).then(
      (file) => {
        sticker.file = file;
        update();
      },
      async (failure) => {
        const why = await whyFailed(failure, url);
        if (!leaving.signal.aborted) onBroken(why);
      },
    );
    return () => {
      leaving.abort();
      observer.disconnect();
      this.#stickers.delete(id);
      if (sticker.drawer === this.#shared) this.#tell(sticker, { id, isOver: true });
      else if (sticker.drawer) this.#end(sticker.drawer);
      // Others may have waited for this one, and without a worker no clock ticks. Many can leave at once.
      queueMicrotask(() => this.#beginAll());
    };
  }

  #update(sticker: Sticker): void {
    if (sticker.drawer) this.#tell(sticker, stateOf(sticker));
    else if (sticker.file && sticker.isVisible) this.#begin(sticker, sticker.file);
  }

  #begin(sticker: Sticker, file: Bytes): void {
    const { url, loop } = sticker;
    if (this.#broken.has(url)) {
      sticker.onBroken('broken');
      return;
    }
    if (this.#suspects.has(url)) {
      // One at a time, since a worker may take 2 GB until it is ended.
      const isTried = ({ drawer, hasPlayed }: Sticker) => drawer && drawer !== this.#shared && !hasPlayed;
      if ([...this.#stickers.values()].some(isTried)) return;
      sticker.drawer = this.#open();
    } else {
      sticker.drawer = this.#shared ??= this.#open();
    }
    sticker.hasPlayed = false;
    this.#tell(sticker, { ...stateOf(sticker), file, loop });
  }

  #tell({ drawer }: Sticker, order: Order): void {
    drawer?.worker.postMessage(order);
  }

  #open(): Drawer {
    const drawer: Drawer = { worker: this.#start(), isReady: false, silence: Number.NEGATIVE_INFINITY };
    drawer.worker.onmessage = ({ data }: MessageEvent<Report>) => this.#hear(drawer, data);
    drawer.worker.onerror = (event) => {
      event.preventDefault();
      if (drawer.isReady) this.#fail(drawer);
      // A script that didn't arrive is asked for again, but not at once.
      else drawer.silence = 0;
    };
    this.#drawers.add(drawer);
    this.#clock ??= setInterval(() => this.#tick(), TICK_MS);
    return drawer;
  }

  #hear(drawer: Drawer, report: Report): void {
    drawer.isReady = true;
    drawer.silence = 0;
    if (report === 'awake') return;
    const sticker = this.#stickers.get(report.id);
    if (sticker?.drawer !== drawer) return;
    if (!report.picture) {
      sticker.onBroken('broken');
      return;
    }
    sticker.canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(report.picture);
    this.#update(sticker);
    if (sticker.hasPlayed) return;
    sticker.hasPlayed = true;
    this.#beginAll();
  }

  #tick(): void {
    for (const drawer of this.#drawers) {
      if (++drawer.silence > LONGEST_SILENCE) this.#fail(drawer);
      else drawer.worker.postMessage('answer' satisfies Order);
    }
    this.#beginAll();
    this.#unused = this.#stickers.size > 0 ? 0 : this.#unused + 1;
    if (this.#shared && this.#unused > LONGEST_UNUSED) this.#end(this.#shared);
  }

  /** What has played before is hardly to blame, and goes first. The oldest may have kept all later ones waiting. */
  #beginAll(): void {
    const waiting = [...this.#stickers.values()].filter(({ drawer }) => !drawer).reverse();
    for (const sticker of waiting.sort((a, b) => Number(b.hasPlayed) - Number(a.hasPlayed))) this.#update(sticker);
  }

  #fail(drawer: Drawer): void {
    // Nobody is to blame for a script that didn't arrive.
    const blamed = drawer === this.#shared ? this.#suspects : this.#broken;
    this.#end(drawer);
    for (const sticker of this.#stickers.values()) {
      if (sticker.drawer !== drawer) continue;
      sticker.drawer = undefined;
      if (drawer.isReady) blamed.add(sticker.url);
    }
    this.#beginAll();
  }

  #end(drawer: Drawer): void {
    drawer.worker.terminate();
    this.#drawers.delete(drawer);
    if (drawer === this.#shared) this.#shared = undefined;
    if (this.#drawers.size > 0) return;
    clearInterval(this.#clock);
    this.#clock = undefined;
  }
}

/** The size is in pixels of the screen. */
function stateOf({ id, canvas, isVisible }: Sticker) {
  const plays = isVisible && !document.hidden && !matchMedia(REDUCED_MOTION).matches;
  const [width = 1, height = 1] = [canvas.clientWidth, canvas.clientHeight].map((side) =>
    Math.max(1, Math.round(side * devicePixelRatio)),
  );
  return { id, plays, width, height };
}

export const stickerPlayer = new StickerPlayer();
