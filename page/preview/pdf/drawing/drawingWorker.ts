import { getDocument, type PDFDocumentProxy, type PDFPageProxy, PDFWorker, type RenderTask } from 'pdfjs-dist';
import { withoutPiles } from '@/imClient/foreignJson';
import type { Opening, Question, Report } from './PdfDrawer';
import { createCanvas, PixelFilters, WorkerCanvases } from './pixelFilters';

/** The viewer keeps about a kilobyte of each, and the plan of a town has hundreds of thousands. */
const MAX_STEPS = 500_000;
/** A path that is as long counts as one more. */
const PATH_STEP = 400;
/** In letters of JSON, of which a line of text or an entry of the outline takes about 200. */
const MAX_LAYERS = 2_500_000;
const MAX_OUTLINE = 2_000_000;
const SIGN_OF_LIFE_MS = 1000;

const report = (message: Report, transfer: Transferable[] = []) => self.postMessage(message, { transfer });

let opened: Promise<PDFDocumentProxy>;
let drawing: RenderTask | undefined;
let isStopped = false;

self.onmessage = async ({ data }: MessageEvent<Opening | Question | 'stop'>) => {
  if (data === 'stop') {
    isStopped = true;
    return drawing?.cancel();
  }
  if ('url' in data) return open(data);
  isStopped = false;
  try {
    const pdf = await opened;
    if (data.ask === 'outline') {
      const outline = await pdf.getOutline();
      return report({ answer: Boolean(outline?.length) && sizeOf(outline) <= MAX_OUTLINE });
    }
    const page = await pdf.getPage(data.page + 1);
    if (data.ask === 'layers') return report({ answer: await hasFittingLayers(page) });
    const picture = isStopped ? undefined : await draw(page, data.scale);
    report({ answer: picture }, picture && [picture]);
    page.cleanup();
  } catch (error) {
    if (!isStopped) return report({ failure: error instanceof RangeError ? 'large' : 'broken' });
    // An answer of the reader tells that it has stopped too. Else it would hold up the next page.
    await (await opened).getPageLayout();
    report({ answer: undefined });
  }
};

function open({ url, viewer, options }: Opening): void {
  const port = new Worker(viewer, { type: 'module' });
  port.onerror = (event) => {
    event.preventDefault();
    report({ failure: 'broken' });
  };
  opened = getDocument({
    ...options,
    url: new URL(url),
    worker: PDFWorker.create({ port: port as never }),
    useWorkerFetch: true,
    ownerDocument: self as never,
    CanvasFactory: WorkerCanvases,
    FilterFactory: PixelFilters,
  }).promise;
  // While the file is still on its way, nobody can tell a slow page from a slow line.
  const signs = setInterval(() => report('loading'), SIGN_OF_LIFE_MS);
  opened
    .then((pdf) => pdf.getDownloadInfo())
    .catch(() => {})
    .finally(() => clearInterval(signs));
}

async function draw(page: PDFPageProxy, scale: number): Promise<ImageBitmap> {
  const viewport = page.getViewport({ scale });
  const { canvas } = createCanvas(Math.max(1, viewport.width), Math.max(1, viewport.height), { alpha: false });
  const task = page.render({ canvas: canvas as never, viewport });
  drawing = task;
  let [steps, counted] = [0, 0];
  // By a message, so that others come in between.
  const { port1, port2 } = new MessageChannel();
  task.onContinue = (goOn: () => void) => {
    const all = stepsOf(page);
    for (; counted < all.length; counted++) steps += 1 + (all[counted]?.[1]?.[0]?.length ?? 0) / PATH_STEP;
    if (steps > MAX_STEPS) return task.cancel();
    port1.onmessage = goOn;
    port2.postMessage(undefined);
  };
  try {
    await task.promise;
    return canvas.transferToImageBitmap();
  } catch (error) {
    throw steps > MAX_STEPS ? new RangeError() : error;
  } finally {
    drawing = undefined;
    port1.close();
  }
}

/** What each step draws with, as far as it has come: a path stands in the second place. The viewer tells only at the end. */
function stepsOf(page: PDFPageProxy) {
  type State = { operatorList?: { argsArray: ([unknown, [ArrayLike<number>?]?] | null)[] } };
  const { _intentStates: states } = page as unknown as { _intentStates: Map<string, State> };
  return [...states.values()][0]?.operatorList?.argsArray ?? [];
}

/** Whether the page can lay out what lies over the picture: texts, notes and what is read aloud. */
async function hasFittingLayers(page: PDFPageProxy): Promise<boolean> {
  let size = sizeOf(await page.getAnnotations()) + sizeOf(await page.getStructTree());
  const reader = page.streamTextContent({ includeMarkedContent: true }).getReader();
  for (let part = await reader.read(); !part.done && size <= MAX_LAYERS; part = await reader.read()) {
    size += sizeOf(part.value);
  }
  void reader.cancel().catch(() => {});
  return size <= MAX_LAYERS;
}

function sizeOf(part: unknown): number {
  const json = JSON.stringify(part);
  return withoutPiles(json) === json ? json.length : Number.POSITIVE_INFINITY;
}
