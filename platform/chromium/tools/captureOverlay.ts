/*
 * Shows a still picture of the screen in a browser window, lets the user drag a rectangle over it,
 * and sends the cut-out back as PNG bytes. The pointer listeners share `anchor` and `area`: a
 * press sets the first, and moves derive the second from it. Finishing reads `area`, or takes the
 * whole window when nothing was dragged. Buttons and keys lead to the same two ends: an `answer`
 * with an action and a picture, or an `answer` with undefined for a cancel.
 */
import type { BridgeHost } from '../../types';
import type { Words } from './words';

export interface CaptureAnswer {
  action: 'ok' | 'save';
  png: Uint8Array;
}

export interface CaptureSetup {
  words: Words;
  /** Of all monitors together, in pixels of the window. Unknown without an X server, where one monitor is assumed. */
  screenWidth: number | undefined;
}

export const CAPTURE_STYLE = `
  body { margin: 0; overflow: hidden; background: #000; cursor: crosshair; user-select: none;
    font: 14px/22px system-ui, sans-serif; }
  img, div { position: fixed; pointer-events: none; }
  div { inset: 0; outline: 2px solid #fff; box-shadow: 0 0 0 100vmax #0008; }
  footer { position: fixed; bottom: 32px; left: 50%; display: flex; gap: 8px; align-items: center; padding: 8px 16px;
    border-radius: 8px; background: #222; color: #fff; translate: -50%; cursor: default; white-space: nowrap; }
  button { padding: 4px 12px; border: 1px solid #fff6; border-radius: 6px; background: none; color: inherit;
    font: inherit; }`;

/** Runs in the capture window: a still picture of the screen, on which the user marks an area. */
export function drawCaptureOverlay(host: BridgeHost, { words, screenWidth }: CaptureSetup): void {
  const picture = Object.assign(new Image(), { src: 'screen.png', alt: '' });
  const marker = document.createElement('div');
  const toolbar = document.createElement('footer');
  let area: DOMRect | undefined;
  let anchor: PointerEvent | undefined;

  /** The picture holds all monitors; this window shows the part that lies under it. */
  function align(): void {
    // CSS lengths are device pixels divided by the ratio: a width of 3840 at a ratio of 2 becomes
    // 1920px. The negated window position then shifts the picture, so a window at `screenX` 1920
    // gets `left: -1920px`.
    const width = screenWidth ? screenWidth / devicePixelRatio : screen.width;
    picture.style.cssText = `left: ${-screenX}px; top: ${-screenY}px; width: ${width}px`;
  }

  async function finish(action: CaptureAnswer['action']): Promise<void> {
    const { x, y, width, height } = area ?? new DOMRect(0, 0, innerWidth, innerHeight);
    // The scale below divides by the shown size and uses the natural width, which are known once
    // the picture has loaded.
    await picture.decode();
    const shown = picture.getBoundingClientRect();
    // Some desktops take it finer than they let the window draw.
    const inPixels = (length: number) => Math.round((length * picture.naturalWidth) / shown.width);
    // A picture 3840 pixels wide and shown 1920 wide turns a length of 100 into 100 * 3840 / 1920
    // = 200 pixels. With the picture at 0 and the area at x 100, it is drawn at -200, which puts
    // the area's corner at the canvas origin.
    const canvas = new OffscreenCanvas(inPixels(width), inPixels(height));
    canvas.getContext('2d')?.drawImage(picture, inPixels(shown.x - x), inPixels(shown.y - y));
    const png = await canvas.convertToBlob();
    // A failed clipboard write is logged, and the answer still goes out.
    if (action === 'ok') await navigator.clipboard.write([new ClipboardItem({ [png.type]: png })]).catch(console.error);
    host.send('answer', { action, png: await png.arrayBuffer() });
  }

  const cancel = () => host.send('answer', undefined);
  const button = (textContent: string, onclick: () => void) =>
    Object.assign(document.createElement('button'), { textContent, onclick });
  toolbar.append(
    words.captureHint,
    button(words.cancel, cancel),
    button(words.save, () => void finish('save')),
    button(words.ok, () => void finish('ok')),
  );

  window.addEventListener('pointerdown', (event) => {
    // A press on the toolbar clears the anchor, so that moving on from a button leaves the marked
    // area as it was.
    anchor = event.composedPath().includes(toolbar) ? undefined : event;
  });
  window.addEventListener('pointermove', ({ x, y, buttons }) => {
    // `buttons` is a bit mask, and 1 means the primary button alone. A move level with the anchor
    // would give an area without width or height, so the last real one stays.
    if (!anchor || buttons !== 1 || x === anchor.x || y === anchor.y) return;
    // The drag may go in any direction: from (300, 200) to (100, 250) gives x 100, y 200, width
    // 200 and height 50.
    area = new DOMRect(Math.min(x, anchor.x), Math.min(y, anchor.y), Math.abs(x - anchor.x), Math.abs(y - anchor.y));
    marker.style.cssText = `left: ${area.x}px; top: ${area.y}px; width: ${area.width}px; height: ${area.height}px`;
  });
  window.addEventListener('keydown', ({ key, target }) => {
    if (key === 'Escape') cancel();
    // Enter on a focused button already clicks it. Without this check, Enter on the cancel button
    // would also finish with `ok`.
    if (key === 'Enter' && !(target instanceof HTMLButtonElement)) void finish('ok');
  });
  window.addEventListener('resize', align);
  align();
  document.title = words.capture;
  document.body.append(picture, marker, toolbar);
}
