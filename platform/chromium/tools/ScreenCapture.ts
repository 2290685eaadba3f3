/*
 * Takes a picture of the screen, shows it in a full-screen overlay window and reports what the
 * user did with it as one event: 'ok' with the image, 'save' once the file is written, or
 * 'cancel'. One capture runs at a time, and its AbortController serves both as the mark that it is
 * running and as the means to end it.
 */
import { writeFile } from 'node:fs/promises';
import { Emitter } from '../../common/Emitter';
import { askForScreenshot } from '../../linux/screenshotPortal';
import type { XDisplay } from '../../linux/XDisplay';
import type { CaptureEvents, CaptureTool } from '../../types';
import { CAPTURE_STYLE, type CaptureAnswer, type CaptureSetup, drawCaptureOverlay } from './captureOverlay';
import type { ToolWindows } from './ToolWindows';
import type { Words } from './words';

interface CaptureSurroundings {
  display(): Promise<XDisplay | undefined>;
  tools: ToolWindows;
  words: Words;
  askForPath(name: string): Promise<string | undefined>;
  tellFailure(): void;
}

export class ScreenCapture extends Emitter<CaptureEvents> implements CaptureTool {
  readonly #surroundings: CaptureSurroundings;
  #running: AbortController | undefined;

  constructor(surroundings: CaptureSurroundings) {
    super();
    this.#surroundings = surroundings;
  }

  start(): void {
    if (this.#running) return;
    this.#running = new AbortController();
    // A failure is told to the user and then turned into undefined, so it also ends in 'cancel'
    // and listeners hear of an end either way.
    void this.#capture(this.#running.signal)
      .catch((error) => {
        console.warn('[platform] the capture failed:', error);
        this.#surroundings.tellFailure();
        return undefined;
      })
      .then((answer) => {
        // Cleared before the event goes out, so that a listener can start the next capture at
        // once.
        this.#running = undefined;
        if (answer?.action === 'ok') this.emit('ok', answer.png);
        else this.emit(answer ? 'save' : 'cancel');
      });
  }

  end(): void {
    this.#running?.abort();
  }

  async #capture(signal: AbortSignal): Promise<CaptureAnswer | undefined> {
    const { display, tools, words, askForPath } = this.#surroundings;
    const xDisplay = await display();
    // Under Wayland an X server sees at most the windows of old programs.
    const picture = await (xDisplay && !process.env.WAYLAND_DISPLAY ? xDisplay.screenshot() : askForScreenshot());
    // The picture can take a while to come, and end() may have been called meanwhile; no overlay
    // is opened then.
    if (!picture || signal.aborted) return undefined;

    const screenWidth = (await xDisplay?.size())?.width;
    const overlay = tools.open<CaptureSetup, CaptureAnswer>({
      width: 800,
      height: 600,
      style: CAPTURE_STYLE,
      files: { 'screen.png': picture },
      draw: drawCaptureOverlay,
      data: { words, screenWidth },
    });
    overlay.window.setFullScreen(true);
    // Destroying the window settles its answer with undefined, which becomes 'cancel'.
    signal.addEventListener('abort', () => overlay.window.destroy());
    const answer = await overlay.answer;
    if (answer?.action !== 'save') return answer;

    // The Swedish locale writes a sortable date, so 13:45:10 on 1 May 2024 gives '2024-05-01
    // 13-45-10' after the colons are replaced.
    const path = await askForPath(`${words.capture} ${new Date().toLocaleString('sv').replaceAll(':', '-')}.png`);
    if (!path) return undefined;
    await writeFile(path, answer.png);
    return answer;
  }
}
