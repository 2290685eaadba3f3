import { ClosableWindow } from '../common/ClosableWindow';
import type { MessageRouter } from '../common/MessageRouter';
import type { Point, XDisplay } from '../linux/XDisplay';
import type { MenuCommand, MenuItem, MenuRole, PlatformWindow, WindowOptions } from '../types';
import type { Page } from './Browser';
import type { BrowserHost } from './BrowserHost';
import { ChromiumContents } from './ChromiumContents';
import type { Notice } from './DocumentLink';
import { buildDocumentMenu, type Shortcut } from './documentMenu';
import type { Bounds } from './protocol';
import type { Words } from './tools/words';
import { WindowFrame } from './WindowFrame';
import { createQueue } from './waiting';

export interface WindowSurroundings {
  host: BrowserHost;
  display(): Promise<XDisplay | undefined>;
  /** The origin of the documents that the window is meant for. */
  origin: string;
  messages: MessageRouter;
  bridgeSource: string;
  words: Words;
  /** The window opens on the same monitor. Without a parent that is the one with the mouse. */
  parent?: ChromiumWindow | undefined;
  menus?: { application(): MenuItem[]; shortcuts(): Shortcut[] };
  startDownload?(address: string, contents: ChromiumContents): void;
  /** The browser runs, but opens no window, though nobody has closed it. */
  failed?(error: unknown): void;
}

/**
 * The shell uses a window at once, while the browser takes a moment to open it and may lose it in a crash. So this
 * object keeps the state, and its operations wait in line for the real window.
 */
export class ChromiumWindow extends ClosableWindow implements PlatformWindow {
  readonly contents: ChromiumContents;
  readonly #options: WindowOptions;
  readonly #surroundings: WindowSurroundings;
  readonly #inTurn = createQueue();
  #opened: Promise<{ page: Page; frame?: WindowFrame }>;
  #state: Bounds['windowState'] = 'normal';
  #visible = false;
  #focused = false;
  #painted = false;
  #menuBar: MenuItem[] | undefined;
  #commands: MenuCommand[] = [];

  constructor(options: WindowOptions, surroundings: WindowSurroundings) {
    super();
    this.#options = options;
    this.#surroundings = surroundings;
    this.contents = new ChromiumContents({
      messages: surroundings.messages,
      page: async () => (await this.#opened).page,
      notice: (notice) => this.#notice(notice),
      painted: () => this.#firstPaint(),
      startDownload: (address) => surroundings.startDownload?.(address, this.contents),
    });
    this.#opened = this.#open();
  }

  center(): void {
    this.#act(async (frame) => frame.place(await frame.bounds()));
  }

  fitContents(height: number): void {
    this.#act((frame) => frame.setContentsHeight(height));
    this.center();
  }

  show(): void {
    if (this.#options.offscreen) return;
    this.#visible = true;
    this.#act((frame) => frame.setTransparent(false));
    this.focus();
  }

  hide(): void {
    this.#visible = false;
    this.#changeState('minimized');
  }

  focus(): void {
    if (!this.#visible) return;
    // A window that has taken its time to open leads nobody away from where they work by then.
    if (this.#painted) this.#act((frame) => frame.goToWorkspace());
    this.#act((frame) => frame.raise());
  }

  restore(): void {
    if (this.isMinimized()) this.#changeState('normal');
  }

  isFocused(): boolean {
    return this.#focused && this.isVisible();
  }

  isVisible(): boolean {
    return this.#visible && !this.isDestroyed();
  }

  isMinimized(): boolean {
    return this.#state === 'minimized';
  }

  isFullScreen(): boolean {
    return this.#state === 'fullscreen';
  }

  setFullScreen(fullScreen: boolean): void {
    if (fullScreen !== this.isFullScreen()) this.#changeState(fullScreen ? 'fullscreen' : 'normal');
  }

  setTitle(title: string): void {
    this.#act(({ page }) => page.session.evaluate(`document.title ||= ${JSON.stringify(title)}`));
  }

  setMenuBar(menu: MenuItem[]): void {
    this.#menuBar = menu;
    this.refreshMenu();
  }

  refreshMenu(): void {
    const { menus, words } = this.#surroundings;
    const bar = this.#menuBar ?? menus?.application() ?? [];
    const { menu, commands } = buildDocumentMenu(bar, menus?.shortcuts() ?? [], words);
    this.#commands = commands;
    this.contents.showMenu(menu);
  }

  async middle(): Promise<Point | undefined> {
    return (await this.#opened).frame?.middle();
  }

  /** Until the dialog has closed, it stays above this window, and this window takes no input. */
  yieldTo(dialog: ChromiumWindow): void {
    const ignoreInput = (ignore: boolean) =>
      this.#act(({ page }) => page.session.send('Input.setIgnoreInputEvents', { ignore }));
    ignoreInput(true);
    dialog.#act(async (frame) => {
      const own = (await this.#opened).frame;
      if (own) await frame.keepAbove(own);
    });
    dialog.once('closed', () => ignoreInput(false));
  }

  protected async dispose(): Promise<void> {
    this.contents.destroy();
    const opened = await this.#opened.catch(() => undefined);
    await opened?.page.browser.closePage(opened.page);
  }

  #open(): Promise<{ page: Page; frame?: WindowFrame }> {
    const opened = this.#options.offscreen ? this.#openHidden() : this.#openOnScreen();
    opened.then(
      ({ page }) => page.session.once('ended', (cause) => void this.#ended(page, cause)),
      (error) => {
        console.error('[platform] could not open a window:', error);
        this.destroy();
      },
    );
    return opened;
  }

  async #openHidden(): Promise<{ page: Page }> {
    const page = await (await this.#surroundings.host.browser()).openHiddenPage();
    await this.contents.attach(page, undefined);
    return { page };
  }

  async #openOnScreen(): Promise<{ page: Page; frame: WindowFrame }> {
    const { host, origin, bridgeSource, parent } = this.#surroundings;
    const { minWidth = 0, minHeight = 0, bridge, developerTools = false } = this.#options;
    const [browser, display] = await Promise.all([host.browser(), this.#surroundings.display()]);
    const monitor = await display?.monitorAt(await parent?.middle().catch(() => undefined));
    const page = await browser.openWindow(origin, display).catch((error) => {
      if (!this.isDestroyed()) this.#surroundings.failed?.(error);
      throw error;
    });
    try {
      const frame = await WindowFrame.around(page, display, monitor);
      const setup = { ownOrigin: origin, bridgeSource, bridgeArguments: bridge?.arguments ?? [], developerTools };
      await Promise.all([
        frame.setTransparent(!this.#visible),
        frame.place(this.#options).then(() => frame.setMinimumSize({ width: minWidth, height: minHeight })),
        this.contents.attach(page, setup),
      ]);
      return { page, frame };
    } catch (error) {
      await browser.closePage(page);
      throw error;
    }
  }

  async #ended(page: Page, cause: 'closed' | 'lost'): Promise<void> {
    this.#focused = false;
    const crashed = cause === 'lost' && (await page.browser.ended) === 'crashed';
    if (this.isDestroyed()) return;
    if (crashed && !this.#options.offscreen) {
      this.#state = 'normal';
      this.#opened = this.#open();
      if (this.contents.firstAddress) await this.contents.load(this.contents.firstAddress).catch(() => {});
      return;
    }
    // The browser asks nobody before it closes a window, so the shell can only be told.
    this.close();
    this.destroy();
  }

  #firstPaint(): void {
    if (this.#painted || this.isDestroyed()) return;
    this.emit('firstPaint');
    this.#painted = true;
  }

  #notice(notice: Notice): void {
    if (notice.kind === 'started') this.refreshMenu();
    if (notice.kind === 'command') {
      const { action, role } = this.#commands[notice.command] ?? {};
      if (action) action();
      else if (role) this.#perform(role);
    }
    if (notice.kind === 'windowState') {
      this.#focused = notice.focused;
      if (notice.focused && this.isMinimized()) this.#state = 'normal';
      this.#act(async (frame) => this.#learnState((await frame.bounds()).windowState));
    }
  }

  #perform(role: MenuRole): void {
    // As the user's click on the frame does it: the page may ask first.
    if (role === 'close') this.#act(({ page }) => page.session.send('Page.close'));
    else if (role === 'minimize') this.#changeState('minimized');
    else if (role === 'toggleFullScreen') this.setFullScreen(!this.isFullScreen());
    else if (role === 'toggleDeveloperTools') this.contents.openDeveloperTools();
    // The other roles bear the names of the browser's editing commands.
    else this.#act(({ page }) => page.session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [role] }));
  }

  #changeState(state: Required<Bounds>['windowState']): void {
    this.#act(async (frame) => {
      await frame.setState(state);
      this.#learnState((await frame.bounds()).windowState);
    });
  }

  #learnState(state: Bounds['windowState']): void {
    const wasFullScreen = this.isFullScreen();
    this.#state = state;
    if (wasFullScreen && !this.isFullScreen()) this.emit('leftFullScreen');
  }

  /** An operation fails only when the window is just going away, and then it no longer matters. */
  #act(operation: (frame: WindowFrame) => Promise<unknown>): void {
    this.#inTurn(async () => {
      const { frame } = await this.#opened;
      if (frame && !this.isDestroyed()) await operation(frame);
    }).catch(() => {});
  }
}
