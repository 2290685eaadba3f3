import { DotLottie } from '@lottiefiles/dotlottie-web';
import type { Bytes } from '@/framework/rest/readBounded';
import { recordOf } from '../payload';

interface State {
  id: number;
  /** Whether the next picture is wanted. */
  plays: boolean;
  width: number;
  height: number;
}

type Beginning = State & { file: Bytes; loop: boolean };

export type Order = 'answer' | Beginning | State | { id: number; isOver: true };

/** Without a picture, the file is no animation. */
export type Report = 'awake' | { id: number; picture?: ImageBitmap };

interface Sticker extends Pick<Beginning, 'id' | 'plays' | 'loop'> {
  player: DotLottie;
  canvas: OffscreenCanvas;
  since?: number;
  restsUntil: number;
}

/** The player would take 2 GB. Thirty stickers take a tenth of this. */
const MAX_MEMORY = 512 * 1024 ** 2;
/** After a frame of 3 ms a sticker rests for half of one, and after 30 ms for 45. A busy machine makes any frame slow. */
const REST = 1 / 20;
const LONGEST_REST_MS = 1000;

const stickers = new Map<number, Sticker>();
let nextFrame = 0;

const report = (message: Report, transfer: Transferable[] = []) => self.postMessage(message, { transfer });

// By itself the player would ask hosts outside for this file.
DotLottie.setWasmUrl(new URL('@lottiefiles/dotlottie-web/dotlottie-player.wasm', import.meta.url).href);
const loading = DotLottie.preload();
loading.then(() => report('awake'), reportError);

// Whatever is thrown here ends the worker, since it may have harmed all stickers.
self.onmessage = ({ data }: MessageEvent<Order>) => {
  if (data === 'answer') {
    loading.then(
      () => report('awake'),
      () => {},
    );
  } else if ('file' in data) {
    begin(data);
  } else if ('isOver' in data) {
    stickers.get(data.id)?.player.destroy();
    stickers.delete(data.id);
  } else {
    change(data);
  }
};

function begin({ id, file, loop, width, height }: Beginning): void {
  const data = new TextDecoder().decode(file);
  if (!isAnimation(data)) {
    report({ id });
    return;
  }
  const canvas = new OffscreenCanvas(width, height);
  const player = new DotLottie({ canvas, data });
  const sticker: Sticker = { id, loop, player, canvas, plays: false, restsUntil: 0 };
  stickers.set(id, sticker);
  for (const event of ['load', 'render'] as const) player.addEventListener(event, () => void show(sticker));
  player.addEventListener('loadError', ({ error }) => reportError(error));
}

function isAnimation(json: string): boolean {
  try {
    return Array.isArray(recordOf(JSON.parse(json)).layers);
  } catch {
    return false;
  }
}

function change({ id, plays, width, height }: State): void {
  const sticker = stickers.get(id);
  if (!sticker) return;
  const { canvas, player } = sticker;
  sticker.plays = plays;
  if (canvas.width !== width || canvas.height !== height) {
    Object.assign(canvas, { width, height });
    player.resize();
    void show(sticker);
  }
  goOn();
}

/** Safari's engine crashes sooner or later if a worker draws on a canvas of the page. */
async function show(sticker: Sticker): Promise<void> {
  // Until the page asks for the next one. While it is busy, pictures would pile up by the gigabyte.
  sticker.plays = false;
  const picture = await createImageBitmap(sticker.canvas);
  report({ id: sticker.id, picture }, [picture]);
}

function goOn(): void {
  cancelAnimationFrame(nextFrame);
  nextFrame = requestAnimationFrame(() => {
    const playing = [...stickers.values()].filter(({ plays }) => plays);
    for (const sticker of playing) if (sticker.restsUntil < performance.now()) draw(sticker);
    if (playing.length > 0) goOn();
  });
}

function draw(sticker: Sticker): void {
  const { player, loop } = sticker;
  if (!player.isLoaded) return;
  const start = performance.now();
  sticker.since ??= start;
  const rounds = (start - sticker.since) / 1000 / player.duration;
  player.setFrame(Math.min((loop ? rounds % 1 : rounds) * player.totalFrames, player.totalFrames - 1));
  if (!loop && rounds >= 1) sticker.plays = false;
  if ((player.buffer?.buffer.byteLength ?? 0) > MAX_MEMORY) throw new RangeError('The stickers take too much memory');
  const end = performance.now();
  sticker.restsUntil = end + Math.min(REST * (end - start) ** 2, LONGEST_REST_MS);
}
