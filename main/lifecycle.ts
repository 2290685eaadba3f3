import type { Download, Platform, PlatformWindow } from '@platform/types';
import { localized } from './localized';
import { bringToFront } from './windows/bringToFront';

const APP_EXIT_DELAY_MS = 1000;

const QUIT = 0;
const STAY = 1;

const LOSS_QUESTION = {
  zh: {
    title: '退出穗澜？',
    message: '有内容尚未发送或保存，退出后将会丢失。',
    buttons: ['仍要退出', '取消'],
  },
  en: {
    title: 'Quit Suilan?',
    message: 'Something has not been sent or saved yet, and would be lost.',
    buttons: ['Quit anyway', 'Cancel'],
  },
};

/** The ways in which the process ends, and the main window for as long as none of them has forgotten it. */
export class Lifecycle {
  readonly runningDownloads = new Set<Download>();
  readonly #platform: Platform;
  #mainWindow: PlatformWindow | undefined;
  #forceQuit = false;
  #lossAccepted: Promise<boolean> | undefined;

  constructor(platform: Platform) {
    this.#platform = platform;
    platform.app.on('beforeQuit', () => {
      this.#forceQuit = true;
    });
    platform.session.on('download', (download) => {
      this.runningDownloads.add(download);
      download.once('done', () => this.runningDownloads.delete(download));
    });
  }

  get mainWindow(): PlatformWindow | undefined {
    return this.#mainWindow?.isDestroyed() ? undefined : this.#mainWindow;
  }

  set mainWindow(window: PlatformWindow | undefined) {
    this.#mainWindow = window;
  }

  /** A quit is under way: the main window closes instead of hiding. */
  get forceQuit(): boolean {
    return this.#forceQuit;
  }

  readonly forceQuitApp = (): void => {
    this.#forceQuit = true;
    this.#platform.app.quit();
  };

  readonly restartApp = (): void => {
    this.#platform.app.restartAfterExit();
    this.#platform.app.exit(0);
  };

  readonly askAndQuit = async (): Promise<void> => {
    if (await this.acceptsLoss()) this.forceQuitApp();
  };

  readonly quitFromMenu = async (): Promise<void> => {
    if (!(await this.acceptsLoss())) return;
    this.#forceQuit = true;
    this.#mainWindow = undefined;
    setTimeout(() => this.#platform.app.exit(0), APP_EXIT_DELAY_MS);
  };

  /** One question at a time: whoever asks to quit again gets the same answer. */
  readonly acceptsLoss = (): Promise<boolean> => {
    this.#lossAccepted ??= this.#askAboutLoss().finally(() => {
      this.#lossAccepted = undefined;
    });
    return this.#lossAccepted;
  };

  /** A quit leaves the pages no time to ask about what they would lose. */
  async #askAboutLoss(): Promise<boolean> {
    const { app, dialogs, windows } = this.#platform;
    const open = windows.all();
    const asks = await Promise.all(open.map(({ contents }) => contents.asksBeforeLeaving()));
    const window = open.find((_, index) => asks[index]) ?? (this.runningDownloads.size > 0 ? open[0] : undefined);
    if (!window) return true;
    bringToFront(window);
    const copy = localized(app.locale(), LOSS_QUESTION);
    return (await dialogs.ask(window, { ...copy, defaultButton: STAY, cancelButton: STAY })).button === QUIT;
  }
}
