// What crosses between the page and the shell: the records, what each channel carries, and the bridge object.
import type * as channels from './channels';
import type { InvokeChannel, ReceiveChannel, SendChannel } from './channels';

// Settings

export const ZOOM_FACTORS = [0.8, 0.9, 1, 1.1, 1.25] as const;
/**
 * The union 0.8 | 0.9 | 1 | 1.1 | 1.25, taken from the list so that a new step is added in one
 * place. The type is gone at run time; the list stays as a value to check against.
 */
export type ZoomFactor = (typeof ZOOM_FACTORS)[number];

/**
 * Both settings requests reply with this whole record, while a change is sent as a part of it: `{
 * showOnTray: true }` alone is a valid patch.
 */
export interface DesktopSettings {
  zoomFactor: ZoomFactor;
  launchAtLogin: boolean;
  showOnTray: boolean;
  closeBehavior: 'background' | 'quit';
}

export type SystemSettingsPane = 'microphone' | 'notifications';

// Downloads

export interface DownloadSettings {
  directory: string;
  askBeforeSaving: boolean;
}

export interface DownloadStatusEvent {
  id: string;
  /** Empty with "expired". */
  filename: string;
  /**
   * One record type serves all six states, so read this before the other fields. The type doesn't
   * tie the byte counts to "progress".
   */
  state: 'started' | 'progress' | 'completed' | 'cancelled' | 'failed' | 'expired';
  receivedBytes?: number;
  /**
   * May be absent, so a percentage can't be worked out from `receivedBytes` without a check.
   */
  totalBytes?: number;
}

// Links

export interface TrustHostDecision {
  /** "open" means that the shell has already handed the link to the browser. */
  mode: 'preview' | 'open' | 'cancel';
}

export interface OpenExternalResult {
  /**
   * False without a `reason` is a valid result too: the request passed the checks, but the browser
   * didn't start.
   */
  ok: boolean;
  /** Only when a check refused the request, not when the browser failed to start. */
  reason?: 'untrusted-sender' | 'invalid-url' | 'non-http-url';
}

// Single sign-on

export type OidcFlowStartResult =
  { ok: true } | { ok: false; code: 'untrusted-sender' | 'invalid-origin' | 'invalid-flow' };

export interface OidcHttpProxyRequest {
  url: string;
  method: 'GET' | 'POST';
  body?: unknown;
  /** Only `token` is passed on. */
  headers?: Record<string, string | undefined>;
}

export interface OidcHttpProxyResponse {
  /**
   * A literal `true` that each reply must carry, by which a reader can tell this record from other
   * objects at run time.
   */
  __zunoOidcHttpResponse: true;
  ok: boolean;
  status: number;
  /** The parsed JSON, else the raw text; absent when the body is empty. */
  body?: unknown;
}

/**
 * `partial` is either true or absent. Code that looks at `ok` alone will take a partial clearing
 * for a full one.
 */
export type ClearAuthSessionResult =
  { ok: true; cleared: number; partial?: true } | { ok: false; code: 'untrusted-sender' | 'internal-error' };

// Notifications

export interface NativeNotificationOptions {
  title: string;
  body: string;
  /** A notification replaces the one with the same tag. */
  tag?: string;
  silent?: boolean;
  urgency?: 'low' | 'normal' | 'critical';
  timeoutType?: 'default' | 'never';
  /**
   * The click event names a button by `actionIndex` and not by its text, so the order of this list
   * matters to whoever handles the click.
   */
  actions?: { type: 'button'; text: string }[];
  /** Not shown; it comes back with the click. */
  channel?: unknown;
  icon?: string;
  fromUid?: string;
}

/**
 * Picked from the options so that the two can't drift apart: a renamed field fails to compile
 * here. `channel` comes back as unknown and has to be narrowed before use.
 */
export type NotificationClickedEvent = Pick<NativeNotificationOptions, 'tag' | 'title' | 'body' | 'channel'>;

export interface NotificationActionClickedEvent {
  /**
   * Absent when the notification had no tag. The number alone doesn't tell which notification was
   * clicked, so give a tag to one with buttons.
   */
  tag?: string;
  actionIndex: number;
}

// Updates

export interface UpdateCheckOptions {
  silent?: boolean;
}

export interface UpdateAvailableEvent {
  version: string;
  releaseNotes?: string;
  releaseDate?: string;
  url: string;
  forceUpdate: boolean;
}

/**
 * Repeats all that the available event told, so a listener needn't have kept that earlier event.
 */
export interface UpdateDownloadedEvent extends UpdateAvailableEvent {
  filePath: string;
}

/** A whole percent from 0 to 99, or a record whose percent is -1 while the size is unknown and 100 at the end. */
export type UpdateDownloadProgress = number | { percent: number; downloadedBytes: number; totalBytes?: number };

/**
 * A closed set, so a table typed `Record<UpdateErrorCode, string>` fails to compile until a new
 * code has its text. A cancelled download has a code here as well: an error event need not mean
 * that something broke.
 */
export type UpdateErrorCode =
  | 'check-failed'
  | 'updater-misconfigured'
  | 'updater-api-not-configured'
  | 'download-in-progress'
  | 'no-pending-update'
  | 'download-cancelled'
  | 'download-timeout'
  | 'package-verification-failed'
  | 'updater-permission-denied'
  | 'updater-architecture-mismatch'
  | 'linux-appimage-path-unavailable'
  | 'macos-install-failed'
  | 'update-failed';

export interface UpdateErrorEvent {
  message: string;
  code: UpdateErrorCode;
}

// Video compression

export interface VideoCompressRequest {
  /**
   * Progress events carry a `jobId`. A page that runs several jobs at once should send its own, or
   * it can't match those events to its requests.
   */
  jobId?: string;
  name?: string;
  /** Wins over `inputData`. */
  inputPath?: string;
  inputData?: Uint8Array;
}

/**
 * `ok` has to be tested before `data` can be read. A failure comes back as a value with a
 * `reason`, and its measurements may be missing.
 */
export type VideoCompressResult =
  | { ok: true; data: Uint8Array; name: string; size: number; duration: number; origSize: number }
  | { ok: false; reason: string; size?: number; duration?: number; origSize?: number };

export interface VideoCompressProgress {
  jobId: string;
  percent: number;
  /**
   * "done" is a stage of the progress and brings no data; the compressed bytes come with the reply
   * to the request.
   */
  stage: 'crf' | 'bitrate' | 'done';
}

// What each channel carries

interface Messages {
  /**
   * Each entry is a tuple of the values that follow the channel name, so this one permits
   * `send(IPC_CONVERSATION_UNREAD_COUNT, 3)`. An empty tuple makes any further value a compile
   * error.
   */
  [channels.IPC_CONVERSATION_UNREAD_COUNT]: [count: number];
  [channels.IPC_UPDATE_CHECK]: [options?: UpdateCheckOptions];
  [channels.IPC_UPDATE_DOWNLOAD]: [];
  [channels.IPC_UPDATE_CANCEL_DOWNLOAD]: [];
  [channels.IPC_SCREENSHOTS_START]: [value?: unknown];
  [channels.IPC_RESTART_APP]: [];
  [channels.IPC_QUIT_APP]: [];
}

interface Requests {
  /**
   * Replies are written without a Promise, though the page gets one: `BridgeRequest` and `invoke`
   * add it. Written here as well, it would be wrapped twice.
   */
  [channels.IPC_MEDIA_ACCESS_STATUS]: (mediaType: string) => string;
  [channels.IPC_NOTIFICATION_SHOW]: (options: NativeNotificationOptions) => boolean;
  [channels.IPC_NOTIFICATION_CLOSE]: (tag: string) => void;
  [channels.IPC_NOTIFICATION_CLOSE_ALL]: () => void;
  [channels.IPC_NOTIFICATION_TEST_ICON]: () => boolean;
  [channels.IPC_WINDOW_IS_FOCUSED]: () => boolean;
  [channels.IPC_KEEP_AWAKE_GET]: () => boolean;
  [channels.IPC_KEEP_AWAKE_SET]: (enabled: boolean) => boolean;
  [channels.IPC_DESKTOP_SETTINGS_GET]: () => DesktopSettings;
  [channels.IPC_DESKTOP_SETTINGS_SET]: (patch: Partial<DesktopSettings>) => DesktopSettings;
  [channels.IPC_DOWNLOAD_SETTINGS_GET]: () => DownloadSettings;
  /**
   * The patch leaves out `directory`. The folder has a request of its own below, which takes no
   * path from the page.
   */
  [channels.IPC_DOWNLOAD_SETTINGS_SET]: (patch: { askBeforeSaving?: boolean }) => DownloadSettings;
  [channels.IPC_DOWNLOAD_DIRECTORY_CHOOSE]: () => DownloadSettings;
  /**
   * The values go by position, so a caller that wants `saveAs` without the two before it passes
   * undefined for them.
   */
  [channels.IPC_DOWNLOAD_URL]: (url: string, filename?: string, requestId?: string, saveAs?: boolean) => string;
  [channels.IPC_OPEN_SYSTEM_SETTINGS]: (pane: SystemSettingsPane) => boolean;
  [channels.IPC_OIDC_AUTHORIZE_START]: (
    apiURL: string,
    authcode: string,
    providerId: string,
    authorizeUrl: string,
  ) => OidcFlowStartResult;
  [channels.IPC_OIDC_AUTHORIZE_END]: () => { ok: boolean };
  [channels.IPC_OIDC_HTTP_REQUEST]: (request: OidcHttpProxyRequest) => OidcHttpProxyResponse;
  [channels.IPC_OIDC_OPEN_EXTERNAL]: (endSessionUrl: string) => { ok: boolean };
  [channels.IPC_OIDC_CLEAR_AUTH_SESSION]: () => ClearAuthSessionResult;
  [channels.IPC_TRUSTED_DOMAINS_GET]: () => string[];
  [channels.IPC_TRUSTED_DOMAIN_REMOVE]: (host: string) => string[];
  [channels.IPC_ASK_TRUST_CONVOY_HOST]: (url: string) => TrustHostDecision;
  [channels.IPC_OPEN_EXTERNAL_URL]: (url: string) => OpenExternalResult;
  [channels.IPC_VIDEO_COMPRESS]: (request: VideoCompressRequest) => VideoCompressResult;
}

/**
 * Unlike a message, an event has a single payload and not a tuple; several values have to share
 * one record.
 */
interface Events {
  [channels.IPC_DOWNLOAD_STATUS]: DownloadStatusEvent;
  [channels.IPC_NOTIFICATION_CLICKED]: NotificationClickedEvent;
  [channels.IPC_NOTIFICATION_ACTION_CLICKED]: NotificationActionClickedEvent;
  [channels.IPC_SCREENSHOTS_OK]: { filePath: string };
  [channels.IPC_DEEP_LINK]: string;
  /**
   * The listener still gets two arguments, the second being undefined.
   */
  [channels.IPC_SHOW_CONVERSATIONS]: undefined;
  [channels.IPC_UPDATE_ERROR]: UpdateErrorEvent;
  [channels.IPC_UPDATE_AVAILABLE]: UpdateAvailableEvent;
  /**
   * An empty record, unlike the undefined of `IPC_SHOW_CONVERSATIONS`; no property of it can be
   * read to any use.
   */
  [channels.IPC_UPDATE_NOT_AVAILABLE]: Record<string, never>;
  /**
   * Test for `typeof payload === 'number'` before reading `percent`. In the record, -1 stands for
   * an unknown size and mustn't be drawn as a position.
   */
  [channels.IPC_UPDATE_DOWNLOAD_PROGRESS]: UpdateDownloadProgress;
  [channels.IPC_UPDATE_DOWNLOADED]: UpdateDownloadedEvent;
  [channels.IPC_VIDEO_COMPRESS_PROGRESS]: VideoCompressProgress;
}

/**
 * This lookup also guards the lists: a name added to `ALLOWED_SEND_CHANNELS` without an entry in
 * `Messages` fails to compile here. The lines below do the same for requests and events.
 */
export type MessageArguments<C extends SendChannel> = Messages[C];
/**
 * Turns the signature into a tuple that can be spread: for `IPC_KEEP_AWAKE_SET` it is `[enabled:
 * boolean]`, and the reply is `boolean`.
 */
export type RequestArguments<C extends InvokeChannel> = Parameters<Requests[C]>;
export type RequestReply<C extends InvokeChannel> = ReturnType<Requests[C]>;
export type EventPayload<C extends ReceiveChannel> = Events[C];

// The bridge object

/** The first argument is always an empty record: the platform's own event would lead past the allow-lists. */
export type DesktopEventListener<C extends ReceiveChannel> = (event: object, payload: EventPayload<C>) => void;

export type BridgeMessage<C extends SendChannel> = (...values: MessageArguments<C>) => void;
/**
 * Spreading the tuple restores named parameters, so `IPC_KEEP_AWAKE_SET` becomes `(enabled:
 * boolean) => Promise<boolean>`.
 */
export type BridgeRequest<C extends InvokeChannel> = (...values: RequestArguments<C>) => Promise<RequestReply<C>>;
/** Returns the remover of the callback. */
export type BridgeSubscription<C extends ReceiveChannel> = (callback: (payload: EventPayload<C>) => void) => () => void;

/**
 * `C` is inferred from the channel name and then fixes the other types of the call:
 * `invoke(IPC_WINDOW_IS_FOCUSED)` gives `Promise<boolean>`, and a name from another list is
 * refused.
 */
export interface DesktopIpcBridge {
  send<C extends SendChannel>(channel: C, ...values: MessageArguments<C>): void;
  invoke<C extends InvokeChannel>(channel: C, ...values: RequestArguments<C>): Promise<RequestReply<C>>;
  on<C extends ReceiveChannel>(channel: C, listener: DesktopEventListener<C>): void;
  once<C extends ReceiveChannel>(channel: C, listener: DesktopEventListener<C>): void;
  /**
   * Takes the listener itself again, so an inline function passed to `on` leaves the caller
   * nothing to remove. A `BridgeSubscription` hands back its remover instead.
   */
  removeListener<C extends ReceiveChannel>(channel: C, listener: DesktopEventListener<C>): void;
}

/**
 * Named methods for some of the channels. Their types come from the tables above, so a changed
 * signature there reaches the callers here without an edit.
 */
export interface ZunoDesktopBridge {
  ipc: DesktopIpcBridge;
  oidc: {
    /**
     * `typeof` is needed because `channels` is imported as a type and the parameter wants the
     * literal type of the constant.
     */
    authorizeStart: BridgeRequest<typeof channels.IPC_OIDC_AUTHORIZE_START>;
    authorizeEnd: BridgeRequest<typeof channels.IPC_OIDC_AUTHORIZE_END>;
    httpRequest: BridgeRequest<typeof channels.IPC_OIDC_HTTP_REQUEST>;
    /** Signs out at the identity provider in a hidden window; `links.openExternal` opens the browser. */
    openExternal: BridgeRequest<typeof channels.IPC_OIDC_OPEN_EXTERNAL>;
    clearAuthSession: BridgeRequest<typeof channels.IPC_OIDC_CLEAR_AUTH_SESSION>;
  };
  notification: {
    show: BridgeRequest<typeof channels.IPC_NOTIFICATION_SHOW>;
    close: BridgeRequest<typeof channels.IPC_NOTIFICATION_CLOSE>;
    closeAll: BridgeRequest<typeof channels.IPC_NOTIFICATION_CLOSE_ALL>;
    /**
     * The callback gets the payload alone, without the empty record that comes first in `ipc.on`.
     */
    onClicked: BridgeSubscription<typeof channels.IPC_NOTIFICATION_CLICKED>;
    onActionClicked: BridgeSubscription<typeof channels.IPC_NOTIFICATION_ACTION_CLICKED>;
    testNotificationIcon: BridgeRequest<typeof channels.IPC_NOTIFICATION_TEST_ICON>;
  };
  window: {
    isFocused: BridgeRequest<typeof channels.IPC_WINDOW_IS_FOCUSED>;
  };
  links: {
    openExternal: BridgeRequest<typeof channels.IPC_OPEN_EXTERNAL_URL>;
  };
  conversation: {
    setUnreadCount: BridgeMessage<typeof channels.IPC_CONVERSATION_UNREAD_COUNT>;
  };
  video: {
    compress: BridgeRequest<typeof channels.IPC_VIDEO_COMPRESS>;
    onProgress: BridgeSubscription<typeof channels.IPC_VIDEO_COMPRESS_PROGRESS>;
  };
  system: {
    startScreenshot: BridgeMessage<typeof channels.IPC_SCREENSHOTS_START>;
    getMediaAccessStatus: BridgeRequest<typeof channels.IPC_MEDIA_ACCESS_STATUS>;
    restartApp: BridgeMessage<typeof channels.IPC_RESTART_APP>;
    quitApp: BridgeMessage<typeof channels.IPC_QUIT_APP>;
  };
}

/** What the bridge script puts on every document of a shell window. A browser has none of it. */
export interface DesktopGlobals {
  __POWERED_DESKTOP__: boolean;
  /** The older form of `zunoDesktop.ipc`. */
  ipc: DesktopIpcBridge;
  zunoDesktop: ZunoDesktopBridge;
  /** The older form of `zunoDesktop.notification` and `zunoDesktop.window`. */
  shellNotification: ZunoDesktopBridge['notification'] & { isWindowFocused: ZunoDesktopBridge['window']['isFocused'] };
}

/**
 * `Partial` makes each global possibly undefined, so page code that also runs in a browser must
 * test first, as in `window.zunoDesktop?.window`.
 */
declare global {
  interface Window extends Partial<DesktopGlobals> {}
}
