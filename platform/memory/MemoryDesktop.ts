/*
 * Plays the desktop around the windows: it records what the shell opens, shows and registers, and
 * lets a test set how the system responds. Trays and notifications are kept in lists as they are
 * made, so a test can reach them and emit the user's events. Rules that differ by system, for
 * trays and media access, follow the system name given to the constructor.
 */
import { Emitter } from '../common/Emitter';
import { menuCommands } from '../common/menus';
import type {
  CaptureEvents,
  CaptureTool,
  Desktop,
  MenuItem,
  NotificationEvents,
  NotificationOptions,
  PlatformNotification,
  SystemName,
  Tray,
  TrayEvents,
  TrayImage,
  Unsubscribe,
} from '../types';

/** Play the user with `emit` on a tray or a notification, `clickMenuItem`, `shortcuts` and `captureTool.finish`. */
export class MemoryDesktop implements Desktop {
  readonly openedAddresses: string[] = [];
  readonly openedFiles: string[] = [];
  /** While set, opening an address or a file fails with this text. */
  openFailure = '';
  /** How many keep the system awake. */
  awake = 0;
  /** By media type; a type that is missing is `granted`. */
  readonly mediaStatus = new Map<string, string>();
  grantsMediaAccess = true;
  applicationMenu: MenuItem[] = [];
  readonly shortcuts = new Map<string, () => void>();
  /** Every tray and notification that was made, also those that are gone. */
  readonly trays: MemoryTray[] = [];
  readonly notifications: MemoryNotification[] = [];
  showsNotifications = true;
  /**
   * The one tool that `createCaptureTool` hands out, so a test can finish a capture without having
   * seen the call.
   */
  readonly captureTool = new MemoryCaptureTool();
  readonly #system: SystemName;

  constructor(system: SystemName) {
    this.#system = system;
  }

  async openAddress(address: string): Promise<void> {
    // The two open methods fail differently, as the interface demands: this one rejects, while
    // `openFile` resolves to the error text. A failed attempt isn't recorded in either.
    if (this.openFailure) throw new Error(this.openFailure);
    this.openedAddresses.push(address);
  }

  async openFile(path: string): Promise<string> {
    if (!this.openFailure) this.openedFiles.push(path);
    return this.openFailure;
  }

  keepAwake(): Unsubscribe {
    // Each caller has its own flag, so releasing twice counts once. With two holders `awake` is 2,
    // and it stays at 1 however often the first one releases.
    let held = true;
    this.awake += 1;
    return () => {
      if (held) this.awake -= 1;
      held = false;
    };
  }

  mediaAccess(type: string): string {
    // On Linux the left side is false, so the answer is `granted` whatever the map holds.
    return (this.#system !== 'linux' && this.mediaStatus.get(type)) || 'granted';
  }

  async askForMediaAccess(type: 'camera' | 'microphone'): Promise<boolean> {
    // Only macOS asks, and the answer replaces the stored status. With `grantsMediaAccess` false
    // the camera becomes `denied` and the result is false. On Windows a status set beforehand
    // decides.
    if (this.#system === 'macos') this.mediaStatus.set(type, this.grantsMediaAccess ? 'granted' : 'denied');
    return this.mediaAccess(type) === 'granted';
  }

  setApplicationMenu(menu: MenuItem[]): void {
    this.applicationMenu = menu;
  }

  registerShortcut(accelerator: string, action: () => void): void {
    // A second registration of the same accelerator replaces the first action.
    this.shortcuts.set(accelerator, action);
  }

  releaseShortcuts(): void {
    this.shortcuts.clear();
  }

  createTray(image: TrayImage): Tray {
    if (this.#system === 'linux') throw new Error('There is no tray on Linux');
    const tray = new MemoryTray(image);
    this.trays.push(tray);
    return tray;
  }

  createCaptureTool(): CaptureTool {
    return this.captureTool;
  }

  createNotification(options: NotificationOptions): PlatformNotification {
    // `showsNotifications` is read now, so changing it later affects only notifications made after
    // that.
    const notification = new MemoryNotification(options, this.showsNotifications);
    this.notifications.push(notification);
    return notification;
  }

  clickMenuItem(label: string, menu = this.applicationMenu): void {
    // The first command with this label is taken. One without an action, such as a mere role, is
    // accepted and does nothing.
    const command = menuCommands(menu).find((candidate) => candidate.label === label);
    if (!command) throw new Error(`The menu has no item "${label}"`);
    command.action?.();
  }
}

/**
 * Setters keep just the latest value, and clicks come only from a test that emits them. A
 * destroyed tray is marked, not removed, so that tests can still inspect it.
 */
class MemoryTray extends Emitter<TrayEvents> implements Tray {
  image: TrayImage;
  tooltip = '';
  title = '';
  menu: MenuItem[] | undefined;
  poppedUpMenu: MenuItem[] | undefined;
  destroyed = false;

  constructor(image: TrayImage) {
    super();
    this.image = image;
  }

  setImage(image: TrayImage): void {
    this.image = image;
  }

  setTooltip(text: string): void {
    this.tooltip = text;
  }

  setTitle(text: string): void {
    this.title = text;
  }

  setMenu(menu: MenuItem[]): void {
    this.menu = menu;
  }

  popUpMenu(menu: MenuItem[]): void {
    this.poppedUpMenu = menu;
  }

  destroy(): void {
    this.destroyed = true;
  }
}

class MemoryNotification extends Emitter<NotificationEvents> implements PlatformNotification {
  readonly options: NotificationOptions;
  onScreen = false;
  readonly #canShow: boolean;

  constructor(options: NotificationOptions, canShow: boolean) {
    super();
    this.options = options;
    this.#canShow = canShow;
  }

  async show(): Promise<void> {
    if (!this.#canShow) throw new Error('The system shows no notifications');
    this.onScreen = true;
  }

  close(): void {
    // Tested before the flag is cleared, so a second `close`, or one before `show`, raises no
    // event. The microtask delivers the event after the caller's current code.
    if (this.onScreen) queueMicrotask(() => this.emit('close'));
    this.onScreen = false;
  }
}

class MemoryCaptureTool extends Emitter<CaptureEvents> implements CaptureTool {
  running = false;

  start(): void {
    this.running = true;
  }

  end(): void {
    // Ending when no capture runs raises nothing. Otherwise it counts as a cancel, just as if the
    // user had given up.
    if (this.running) this.finish('cancel');
  }

  finish<Name extends keyof CaptureEvents>(name: Name, ...values: CaptureEvents[Name]): void {
    // Cleared before the event, so a listener that starts the next capture at once doesn't have
    // its `running` reset.
    this.running = false;
    this.emit(name, ...values);
  }
}
