/**
 * All that the shell asks of a desktop runtime. Every implementation keeps these promises:
 *
 * - The entry module runs to its end before `app.whenReady()` settles; until then the user-data directory is untouched.
 * - No event is delivered while a listener runs, so a listener that doesn't wait may cancel or decide safely.
 * - The bridge script runs in every new document before any script of the page.
 * - `navigated` comes before any message of the new document; a late one of the old document is dropped or `gone`.
 * - Messages, requests, events and replies of one document keep the order in which they were sent.
 */
export interface Platform {
  readonly system: SystemName;
  readonly app: Application;
  readonly windows: Windows;
  readonly messages: Messages;
  readonly session: BrowsingSession;
  readonly dialogs: Dialogs;
  readonly desktop: Desktop;
}

export type SystemName = 'linux' | 'macos' | 'windows';

export type Unsubscribe = () => void;

/** Maps each event's name to the arguments of its listeners. */
export type EventMap = Record<string, unknown[]>;

export interface Emits<Events extends EventMap> {
  on<Name extends keyof Events>(name: Name, listener: (...values: Events[Name]) => void): Unsubscribe;
  once<Name extends keyof Events>(name: Name, listener: (...values: Events[Name]) => void): Unsubscribe;
}

/** `cancel` counts only while the listener runs. */
export interface Cancellable {
  cancel(): void;
}

// Application

export type DirectoryKind = 'appData' | 'userData' | 'downloads' | 'temp';

export type ApplicationEvents = {
  /** Another launch failed to get the lock. Only after the holder is ready. */
  secondInstance: [];
  beforeQuit: [];
  /** The last window has closed, and no quit is under way. */
  allWindowsClosed: [];
  /** macOS only. */
  activate: [];
  /** A deep link. macOS only. */
  openAddress: [address: string];
};

export interface Application extends Emits<ApplicationEvents> {
  readonly packaged: boolean;
  readonly version: string;
  /** A language tag such as `zh-CN`. */
  locale(): string;
  /** The default user-data directory is the application-data directory joined with this name. */
  setName(name: string): void;
  directory(kind: DirectoryKind): string;
  setUserDataDirectory(path: string): void;
  /** Keyed by the user-data directory in effect; free again when the process ends, however it ends. */
  takeInstanceLock(): boolean;
  whenReady(): Promise<void>;
  /** Orderly: `beforeQuit`, then each window is asked to close. A window that refuses stops the quit. */
  quit(): void;
  /** At once, without events. */
  exit(code: number): void;
  /** Starts the program (by default this one, or its AppImage) once this process has gone. */
  restartAfterExit(programPath?: string): void;
  /** Windows only; does nothing elsewhere. */
  setModelId(id: string): void;
  /** macOS and Windows only: on Linux it reads false and setting it does nothing. */
  startsAtLogin(): boolean;
  setStartsAtLogin(starts: boolean): void;
}

// Windows

export interface WindowOptions {
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  /** Windows only: the menu bar shows while Alt is pressed. */
  autoHideMenuBar?: boolean;
  /** A window that is never shown; it shares the browsing session. */
  offscreen?: boolean;
  /** Without it the window's documents have no way to reach the shell. */
  bridge?: { scriptPath: string; arguments: string[] };
  developerTools?: boolean;
}

export interface Windows {
  /** The window is resizable and stays hidden until `show`. Its page is always sandboxed and isolated. */
  create(options: WindowOptions): PlatformWindow;
  all(): PlatformWindow[];
  focused(): PlatformWindow | undefined;
  of(contents: Contents): PlatformWindow | undefined;
}

export type WindowEvents = {
  /** Once: there is something to show. */
  firstPaint: [];
  /** On Linux a close by the user is reported, but can't be cancelled. */
  closeRequested: [Cancellable];
  /** Once, and never from inside `close` or `destroy`. */
  closed: [];
  leftFullScreen: [];
};

export interface PlatformWindow extends Emits<WindowEvents> {
  readonly contents: Contents;
  center(): void;
  show(): void;
  /** On Linux this minimises. */
  hide(): void;
  focus(): void;
  restore(): void;
  isFocused(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
  isDestroyed(): boolean;
  isFullScreen(): boolean;
  setFullScreen(fullScreen: boolean): void;
  /** Holds until the page sets a title of its own. */
  setTitle(title: string): void;
  /** Not on macOS. */
  setMenuBar(menu: MenuItem[]): void;
  /** Raises `closeRequested` first. */
  close(): void;
  destroy(): void;
}

/** The code of `loadFailed` for a load that was cancelled or replaced by another. */
export const LOAD_ABORTED = -3;

export interface Navigation extends Cancellable {
  address: string;
  isMainFrame: boolean;
}

export type ContentsEvents = {
  /** Only for navigations that the page starts. Cancelling leaves the old document as it is. */
  willNavigate: [Navigation];
  /** For every load, also the shell's. */
  willRedirect: [Navigation];
  /** A new document has committed; not for route changes. `status` is its HTTP status, 0 when there is none. */
  navigated: [{ address: string; isMainFrame: boolean; status: number }];
  loadFinished: [];
  loadFailed: [{ code: number; address: string; isMainFrame: boolean }];
  /** The page asked for a new window, a foreign one upon a gesture. It never gets one, whether anybody listens or not. */
  windowRequested: [address: string];
  destroyed: [];
};

/** What a window shows. */
export interface Contents extends Emits<ContentsEvents> {
  readonly id: number;
  /** Also for the packaged page, which the platform serves under its origin. Rejects when the load fails or is replaced. */
  load(address: string): Promise<void>;
  reload(options?: { ignoreCache?: boolean }): void;
  /** Empty before the first document. */
  address(): string;
  isDestroyed(): boolean;
  setZoomFactor(factor: number): void;
  /** Tells whether the page would ask the user before it is left. It does what it does then, such as storing drafts. */
  asksBeforeLeaving(): Promise<boolean>;
  /** Loads a page anew that has stopped answering for good. Any other stays as it is. */
  endHang(): Promise<void>;
  openDeveloperTools(): void;
  /** With the session's cookies. Even one that fails at once is reported: `download`, then `done`. */
  startDownload(address: string): void;
  /** Dropped when the contents are destroyed. */
  send(channel: string, payload?: unknown): void;
}

// Messages and the bridge script

export interface Sender {
  contents: Contents;
  /** `gone` when the sending document has been replaced since. */
  frame: 'top' | 'sub' | 'gone';
}

/** Values cross by copy: JSON values, `undefined` and byte arrays, which arrive as `Uint8Array`. */
export interface Messages {
  on(channel: string, listener: (sender: Sender, ...values: unknown[]) => void): Unsubscribe;
  /** One handler for each channel; a second one throws. A failure reaches the page as its message text. */
  handle(channel: string, handler: (sender: Sender, ...values: unknown[]) => unknown): Unsubscribe;
}

export type BridgeListener = (payload: unknown) => void;

/**
 * What the bridge script works with. The script is one self-contained file without imports or exports; the platform
 * runs it in an isolated context of each top document with this object in scope under the name `bridgeHost`:
 *
 *     declare const bridgeHost: BridgeHost;
 */
export interface BridgeHost {
  /** `WindowOptions.bridge.arguments`. */
  readonly arguments: readonly string[];
  readonly documentAddress: string;
  send(channel: string, ...values: unknown[]): void;
  invoke(channel: string, ...values: unknown[]): Promise<unknown>;
  on(channel: string, listener: BridgeListener): void;
  once(channel: string, listener: BridgeListener): void;
  removeListener(channel: string, listener: BridgeListener): void;
  /**
   * Gives the page a frozen global. Records cross as copies; functions and promises, in either direction, as stand-ins
   * that call back. One function always has the same stand-in, so a listener can be found again.
   */
  expose(name: string, value: unknown): void;
}

// Browsing session and downloads

export interface Cookie {
  name: string;
  domain: string;
  path: string;
  secure: boolean;
}

/** The cookies that a request to the address would carry, or those of a domain and its subdomains. */
export type CookieFilter = { address: string } | { domain: string };

export type SessionEvents = {
  /** Before the target file exists. The listener chooses the path; without one the platform asks the user. */
  download: [download: Download, contents: Contents];
};

/** One for all windows. */
export interface BrowsingSession extends Emits<SessionEvents> {
  cookies(filter: CookieFilter): Promise<Cookie[]>;
  removeCookie(address: string, name: string): Promise<void>;
  clearCache(): Promise<void>;
  clearAuthCache(): Promise<void>;
}

export type DownloadOutcome = 'completed' | 'cancelled' | 'interrupted';

export type DownloadEvents = {
  /** `totalBytes` is 0 while unknown. */
  updated: [{ receivedBytes: number; totalBytes: number }];
  /** Exactly once, after the last `updated`, and never from inside `cancel`. */
  done: [outcome: DownloadOutcome];
};

export interface Download extends Emits<DownloadEvents> {
  /** The last address of the chain. */
  readonly address: string;
  /** From the address that was asked for to the last one. */
  readonly redirectChain: readonly string[];
  readonly suggestedName: string;
  /** Empty until one is set or chosen. */
  savePath(): string;
  setSavePath(path: string): void;
  presetSaveDialog(defaultPath: string): void;
  cancel(): void;
}

// Dialogs

export interface Question {
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultButton: number;
  /** The answer when the box is dismissed. */
  cancelButton: number;
  checkbox?: { label: string; checked?: boolean };
}

export interface Answer {
  button: number;
  checked: boolean;
}

export interface Dialogs {
  /** Settles when the box is dismissed. Works without any window, also in a process that lost the lock. */
  showError(title: string, message: string): Promise<void>;
  ask(parent: PlatformWindow | undefined, question: Question): Promise<Answer>;
  /** The user may create a folder. Undefined when cancelled. */
  chooseFolder(parent: PlatformWindow | undefined): Promise<string | undefined>;
}

// The desktop around the windows

export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'toggleDeveloperTools'
  | 'toggleFullScreen'
  | 'minimize'
  | 'close'
  | 'windowMenu'
  | 'helpMenu';

export interface MenuCommand {
  label: string;
  /** Such as `CmdOrCtrl+Shift+R`. One that names `Command` or `Cmd` works on macOS only. */
  accelerator?: string;
  /** One of the platform's own items. */
  role?: MenuRole;
  action?: () => void;
  submenu?: MenuItem[];
}

export type MenuItem = MenuCommand | 'separator';

export interface TrayImage {
  path: string;
  /** The file is resized to a square of `size` pixels for each scale. Without it the file is used as it is. */
  representations?: { scale: number; size: number }[];
}

export type TrayEvents = {
  primaryClick: [];
  /** macOS only. */
  secondaryClick: [];
};

export interface Tray extends Emits<TrayEvents> {
  setImage(image: TrayImage): void;
  setTooltip(text: string): void;
  /** macOS only. */
  setTitle(text: string): void;
  setMenu(menu: MenuItem[]): void;
  popUpMenu(menu: MenuItem[]): void;
  destroy(): void;
}

export type CaptureEvents = {
  ok: [png: Uint8Array];
  /** Also when the user presses Esc, which the tool handles itself, and after `end`. */
  cancel: [];
  /** The user has saved the picture to a file. */
  save: [];
};

/** Lets the user mark a part of the screen. Each capture ends with exactly one event. */
export interface CaptureTool extends Emits<CaptureEvents> {
  /** Does nothing while a capture runs. */
  start(): void;
  end(): void;
}

export interface NotificationOptions {
  title: string;
  body: string;
  silent: boolean;
  urgency: 'low' | 'normal' | 'critical';
  timeoutType: 'default' | 'never';
  actions: { text: string }[];
}

export type NotificationEvents = {
  click: [];
  action: [index: number];
  /** Also after `close`, and possibly after a successor was shown. */
  close: [];
};

export interface PlatformNotification extends Emits<NotificationEvents> {
  /** Rejects when the system can't show notifications. */
  show(): Promise<void>;
  close(): void;
}

export interface Desktop {
  /** Rejects when the system has no handler. */
  openAddress(address: string): Promise<void>;
  /** Resolves to an error text, which is empty when it worked. */
  openFile(path: string): Promise<string>;
  /** Keeps the system from suspending until the returned function is called. */
  keepAwake(): Unsubscribe;
  /** Always `granted` on Linux. */
  mediaAccess(type: string): string;
  /** Asks on macOS; elsewhere it tells whether access is granted. */
  askForMediaAccess(type: 'camera' | 'microphone'): Promise<boolean>;
  /** Also serves the windows that have no menu bar of their own. */
  setApplicationMenu(menu: MenuItem[]): void;
  registerShortcut(accelerator: string, action: () => void): void;
  releaseShortcuts(): void;
  /** Throws on Linux, which has no tray. */
  createTray(image: TrayImage): Tray;
  createCaptureTool(): CaptureTool;
  createNotification(options: NotificationOptions): PlatformNotification;
}
