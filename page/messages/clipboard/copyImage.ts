import { examinePicture } from '@/framework/pictures/examinePicture';
import { type TextKey, t } from '@/framework/text/i18n';

const MAX_PIXELS = 16 * 1024 * 1024;
const MAX_FETCHED_BYTES = 5 * 1024 * 1024;

const failure = (key: TextKey) => new Error(t(key));

/** Puts a picture on the clipboard as a PNG. The message of a failure is meant for the user. */
export async function copyImageToClipboard(address: string): Promise<void> {
  if (!navigator.clipboard?.write || !globalThis.ClipboardItem) throw failure('base.clipboard.imageUnsupported');
  const copying = new AbortController();
  const png = makePng(address, copying.signal);
  // Safari takes only what is handed over within the click, so the picture follows as a promise. Its failure comes first.
  const writing = navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]);
  await Promise.all([png, writing]).finally(() => copying.abort());
}

async function makePng(address: string, signal: AbortSignal): Promise<Blob> {
  const picture = await examinePicture(address, signal);
  if (picture.kind === 'vector' || picture.kind === 'too-large') throw failure('base.clipboard.imageDecodeFailed');
  const source = 'src' in picture ? picture.src : address;
  return drawImageToBlob(await loadImage(source).catch(() => fetchImage(source)));
}

function loadImage(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    // Without it a picture of another origin couldn't be read back from the canvas.
    image.crossOrigin = 'anonymous';
    image.onload = () => resolve(image);
    image.onerror = () => reject(failure('base.clipboard.imageDecodeFailed'));
    image.src = address;
  });
}

async function fetchImage(address: string): Promise<HTMLImageElement> {
  const response = await fetch(address, { mode: 'cors' });
  if (!response.ok) throw failure('base.clipboard.imageLoadFailed');
  const bytes = await response.blob();
  if (bytes.size > MAX_FETCHED_BYTES) throw failure('base.clipboard.imageTooLarge');
  const objectAddress = URL.createObjectURL(bytes);
  return loadImage(objectAddress).finally(() => URL.revokeObjectURL(objectAddress));
}

async function drawImageToBlob(image: HTMLImageElement): Promise<Blob> {
  const { naturalWidth, naturalHeight } = image;
  const scale = Math.min(1, Math.sqrt(MAX_PIXELS / (naturalWidth * naturalHeight)));
  const size = { width: Math.floor(naturalWidth * scale), height: Math.floor(naturalHeight * scale) };
  const canvas = Object.assign(document.createElement('canvas'), size);
  const context = canvas.getContext('2d');
  if (!context) throw failure('base.clipboard.canvasUnavailable');
  context.drawImage(image, 0, 0, size.width, size.height);
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  if (!png) throw failure('base.clipboard.imageConvertFailed');
  return png;
}
