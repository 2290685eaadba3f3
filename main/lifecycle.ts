import type { Application, PlatformWindow } from '@platform/types';

const APP_EXIT_DELAY_MS = 1000;

/** The ways in which the process ends, and the main window for as long as none of them has forgotten it. */
export class Lifecycle {
  readonly #app: Application;
  #mainWindow: PlatformWindow | undefined;
  #forceQuit = false;

  constructor(app: Application) {
    this.#app = app;
    app.on('beforeQuit', () => {
      this.#forceQuit = true;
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
    this.#app.quit();
  };

  readonly restartApp = (): void => {
    this.#app.restartAfterExit();
    this.#app.exit(0);
  };

  readonly quitFromMenu = (): void => {
    this.#forceQuit = true;
    this.#mainWindow = undefined;
    setTimeout(() => this.#app.exit(0), APP_EXIT_DELAY_MS);
  };
}
