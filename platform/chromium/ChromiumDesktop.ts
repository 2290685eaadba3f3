/*
 * Serves the shell's requests to a Linux desktop by handing them on: addresses and files to system
 * programs, shortcut keys to the X display, and the wish to stay awake to the browser's helper.
 * The menu and shortcut lists are kept here as plain state, and `menusChanged` tells the
 * surroundings when one has been replaced or extended. Work for the browser or the display is not
 * awaited by the caller, so its failures end as console warnings.
 */
import { errorText } from '../common/MessageRouter';
import { NotificationCenter } from '../linux/NotificationCenter';
import { openWithSystem } from '../linux/programs';
import type { XDisplay } from '../linux/XDisplay';
import type {
  CaptureTool,
  Desktop,
  MenuItem,
  NotificationOptions,
  PlatformNotification,
  Tray,
  Unsubscribe,
} from '../types';
import type { BrowserHost } from './BrowserHost';
import { parseAccelerator, type Shortcut } from './documentMenu';
import type { Words } from './tools/words';

interface DesktopSurroundings {
  host: BrowserHost;
  display(): Promise<XDisplay | undefined>;
  applicationName(): string;
  words: Words;
  createCaptureTool(): CaptureTool;
  menusChanged(): void;
}

export class ChromiumDesktop implements Desktop {
  applicationMenu: MenuItem[] = [];
  shortcuts: Shortcut[] = [];
  readonly #surroundings: DesktopSurroundings;
  readonly #notifications: NotificationCenter;
  readonly #wakers = new Set<symbol>();

  constructor(surroundings: DesktopSurroundings) {
    this.#surroundings = surroundings;
    this.#notifications = new NotificationCenter(surroundings.applicationName, surroundings.words.open);
    // The helper comes with a browser, so a wish that is still held has to be applied again after
    // each start.
    surroundings.host.on('started', () => this.#wakers.size > 0 && this.#applyKeepAwake());
  }

  openAddress(address: string): Promise<void> {
    return openWithSystem(address);
  }

  openFile(path: string): Promise<string> {
    // Failure is a value here: the promise resolves with the error's text, or with an empty string
    // on success.
    return openWithSystem(path).then(() => '', errorText);
  }

  keepAwake(): Unsubscribe {
    // Each caller holds its own symbol. With two holders, the first release leaves one and passes
    // `true` again; the second passes `false`. Releasing twice does nothing, as `delete` then
    // returns false.
    const waker = Symbol();
    this.#wakers.add(waker);
    this.#applyKeepAwake();
    return () => {
      if (this.#wakers.delete(waker)) this.#applyKeepAwake();
    };
  }

  mediaAccess(): string {
    return 'granted';
  }

  async askForMediaAccess(): Promise<boolean> {
    return true;
  }

  setApplicationMenu(menu: MenuItem[]): void {
    this.applicationMenu = menu;
    this.#surroundings.menusChanged();
  }

  registerShortcut(accelerator: string, action: () => void): void {
    const keys = parseAccelerator(accelerator);
    if (!keys) return;
    // Listed before the keys are grabbed, so the shortcut stays in the list even without a
    // display.
    this.shortcuts.push({ accelerator, action });
    this.#surroundings.menusChanged();
    this.#withDisplay(`take the shortcut ${accelerator}`, (display) => display.grabKey(keys, action));
  }

  releaseShortcuts(): void {
    if (this.shortcuts.length === 0) return;
    this.shortcuts = [];
    this.#surroundings.menusChanged();
    this.#withDisplay('release the shortcuts', (display) => display.releaseKeys());
  }

  createTray(): Tray {
    throw new Error('There is no tray on Linux');
  }

  createCaptureTool(): CaptureTool {
    return this.#surroundings.createCaptureTool();
  }

  createNotification(options: NotificationOptions): PlatformNotification {
    return this.#notifications.create(options);
  }

  #applyKeepAwake(): void {
    // The set's size is read once the browser is there, so a late call passes on the state of that
    // moment.
    this.#surroundings.host
      .browser()
      .then(({ helper }) => helper.keepAwake(this.#wakers.size > 0))
      .catch((error) => console.warn('[platform] could not keep the system awake:', errorText(error)));
  }

  #withDisplay(purpose: string, job: (display: XDisplay) => Promise<void>): void {
    this.#surroundings
      .display()
      .then((display) => display && job(display))
      .catch((error) => console.warn(`[platform] could not ${purpose}:`, errorText(error)));
  }
}
