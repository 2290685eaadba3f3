import type { Area, Point, XDisplay } from '../linux/XDisplay';
import type { Page } from './Browser';
import type { Bounds } from './protocol';
import { poll } from './waiting';

/** In the browser's units, of which each has `scale` pixels. */
interface ScreenArea extends Area {
  scale: number;
}

type Size = Pick<Area, 'width' | 'height'>;

const READ_SCREEN = `({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth,
  height: screen.availHeight, zoomedScale: devicePixelRatio })`;

/** Which the window manager adds: some above the place that the browser names, some below it. */
const TITLE_HEIGHT = 36;

function inUnits({ left, top, width, height }: Area, scale: number): Area {
  return {
    left: left / scale,
    top: top / scale,
    width: Math.floor(width / scale),
    height: Math.floor(height / scale),
  };
}

/** The size, or what of it fits on the screen. */
function fitInto(size: Size, screen: Size): Size {
  return {
    width: Math.min(size.width, screen.width),
    height: Math.min(size.height, screen.height - 2 * TITLE_HEIGHT),
  };
}

/** The window around one page, as the desktop sees it. */
export class WindowFrame {
  readonly page: Page;
  readonly #windowId: number;
  readonly #screen: ScreenArea;
  readonly #display: XDisplay | undefined;

  /** Without a monitor it will be placed on the one that the browser has chosen. */
  static async around(page: Page, display: XDisplay | undefined, monitor: Area | undefined): Promise<WindowFrame> {
    const [{ windowId }, { zoomedScale, ...screen }, { cssVisualViewport }, free] = await Promise.all([
      page.browser.root.send('Browser.getWindowForTarget', { targetId: page.frameId }),
      page.session.evaluate<Area & { zoomedScale: number }>(READ_SCREEN),
      page.session.send('Page.getLayoutMetrics'),
      monitor && display?.freePartOf(monitor),
    ]);
    // The browser's units know nothing of the page's zoom, with which every further window of its origin opens.
    const scale = zoomedScale / (cssVisualViewport.zoom ?? 1);
    return new WindowFrame(page, windowId, { ...(free ? inUnits(free, scale) : screen), scale }, display);
  }

  private constructor(page: Page, windowId: number, screen: ScreenArea, display: XDisplay | undefined) {
    this.page = page;
    this.#windowId = windowId;
    this.#screen = screen;
    this.#display = display;
  }

  async bounds(): Promise<Required<Bounds>> {
    return (await this.page.browser.root.send('Browser.getWindowBounds', { windowId: this.#windowId })).bounds;
  }

  async middle(): Promise<Point> {
    const { left, top, width, height } = await this.bounds();
    const { scale } = this.#screen;
    return { x: (left + width / 2) * scale, y: (top + height / 2) * scale };
  }

  /** In the middle of its monitor, and no larger than that. */
  async place(size: Size): Promise<void> {
    const screen = this.#screen;
    const { width, height } = fitInto(size, screen);
    const left = Math.round(screen.left + (screen.width - width) / 2);
    const top = Math.round(screen.top + (screen.height - height) / 2);
    await this.setState('normal');
    await this.#setBounds({ left, top, width, height });
  }

  /** The browser adds its frame. A document can't: it learns its outer and its inner size at different times. */
  async setContentsHeight(height: number): Promise<void> {
    await this.page.browser.root.send('Browser.setContentsSize', { windowId: this.#windowId, height });
  }

  /** The browser goes from one special state to another only by way of the normal one. */
  async setState(windowState: Required<Bounds>['windowState']): Promise<void> {
    const current = (await this.bounds()).windowState;
    if (current === windowState) return;
    if (current !== 'normal' && windowState !== 'normal' && windowState !== 'minimized') await this.setState('normal');
    await this.#setBounds({ windowState });
    await poll(async () => (await this.bounds()).windowState !== current || undefined, 1000);
  }

  /** Also brings a minimised window back. */
  async raise(): Promise<void> {
    await this.page.session.send('Page.bringToFront');
  }

  async goToWorkspace(): Promise<void> {
    if (this.page.xWindow) await this.#display?.goToWorkspaceOf(this.page.xWindow);
  }

  /** Smaller where a monitor is: the user may move the window to any of them. */
  async setMinimumSize(size: Size): Promise<void> {
    const { xWindow } = this.page;
    if (!xWindow || !this.#display) return;
    const { scale } = this.#screen;
    const monitors = (await this.#display.monitors()).map((monitor) => inUnits(monitor, scale));
    const { width, height } = [this.#screen, ...monitors].reduce(fitInto, size);
    await this.#display.setMinimumSize(xWindow, Math.floor(width * scale), Math.floor(height * scale));
  }

  /** The browser can't open a window unseen, and minimising it would be a show of its own. */
  async setTransparent(transparent: boolean): Promise<void> {
    if (this.page.xWindow) await this.#display?.setTransparent(this.page.xWindow, transparent);
  }

  async keepAbove(parent: WindowFrame): Promise<void> {
    if (this.page.xWindow && parent.page.xWindow) await this.#display?.setOwner(this.page.xWindow, parent.page.xWindow);
  }

  async #setBounds(bounds: Bounds): Promise<void> {
    await this.page.browser.root.send('Browser.setWindowBounds', { windowId: this.#windowId, bounds });
  }
}
