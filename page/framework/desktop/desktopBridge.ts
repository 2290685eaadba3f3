// The page's side of the bridge. In a browser every accessor gives nothing and every sender does nothing.
import {
  IPC_CONVERSATION_UNREAD_COUNT,
  IPC_OIDC_CLEAR_AUTH_SESSION,
  IPC_OPEN_SYSTEM_SETTINGS,
  IPC_QUIT_APP,
  IPC_UPDATE_CANCEL_DOWNLOAD,
  IPC_UPDATE_CHECK,
  IPC_UPDATE_DOWNLOAD,
} from '@shared/channels';
import type {
  ClearAuthSessionResult,
  DesktopGlobals,
  DesktopIpcBridge,
  SystemSettingsPane,
  UpdateCheckOptions,
  ZunoDesktopBridge,
} from '@shared/desktopRecords';

/**
 * Reads the window anew at each call, so globals that are set or replaced later are seen. Where
 * there is no window, the empty object makes each lookup undefined instead of throwing.
 */
const globals = (): Partial<DesktopGlobals> => globalThis.window ?? {};

/** True in every document of a shell window, also in one whose requests the bridge refuses. */
export function isDesktopPowered(): boolean {
  return Boolean(globals().__POWERED_DESKTOP__);
}

/**
 * Needs the shell's flag and one of the two bridges. A window with the flag alone gives false, and
 * so does a page with a bridge but no flag.
 */
export function isDesktopShellBridgeAvailable(): boolean {
  return isDesktopPowered() && Boolean(globals().zunoDesktop ?? globals().ipc);
}

export function getZunoDesktopBridge(): ZunoDesktopBridge | undefined {
  return globals().zunoDesktop;
}

/**
 * The newer bridge's ipc wins, and the older global serves only when that is missing. Neither path
 * looks at the desktop flag.
 */
export function getDesktopIpcBridge(): DesktopIpcBridge | undefined {
  return getZunoDesktopBridge()?.ipc ?? globals().ipc;
}

export function getDesktopNotificationBridge(): ZunoDesktopBridge['notification'] | undefined {
  return getZunoDesktopBridge()?.notification ?? globals().shellNotification;
}

/**
 * An older shell offers just the focus check, so it is wrapped in an object of the newer shape.
 * Called through that object, the function gets the wrapper as its this, not shellNotification.
 */
export function getDesktopWindowBridge(): ZunoDesktopBridge['window'] | undefined {
  const isFocused = globals().shellNotification?.isWindowFocused;
  return getZunoDesktopBridge()?.window ?? (isFocused && { isFocused });
}

function getDesktopSystemBridge(): ZunoDesktopBridge['system'] | undefined {
  return getZunoDesktopBridge()?.system;
}

/**
 * There is no older global to fall back on, so callers must expect undefined even inside a shell.
 */
export function getDesktopVideoBridge(): ZunoDesktopBridge['video'] | undefined {
  return getZunoDesktopBridge()?.video;
}

export function getDesktopLinksBridge(): ZunoDesktopBridge['links'] | undefined {
  return getZunoDesktopBridge()?.links;
}

/**
 * Uses the dedicated method or the channel, not both, so one call reports the count once.
 */
export function sendDesktopConversationUnreadCount(count: number): void {
  const conversation = getZunoDesktopBridge()?.conversation;
  if (conversation) conversation.setUnreadCount(count);
  else getDesktopIpcBridge()?.send(IPC_CONVERSATION_UNREAD_COUNT, count);
}

/**
 * Without options the message has no second argument at all, rather than an undefined one.
 */
export function sendDesktopCheckUpdate(options?: UpdateCheckOptions): void {
  if (options) getDesktopIpcBridge()?.send(IPC_UPDATE_CHECK, options);
  else getDesktopIpcBridge()?.send(IPC_UPDATE_CHECK);
}

export function sendDesktopUpdateApp(): void {
  getDesktopIpcBridge()?.send(IPC_UPDATE_DOWNLOAD);
}

export function sendDesktopCancelUpdateDownload(): void {
  getDesktopIpcBridge()?.send(IPC_UPDATE_CANCEL_DOWNLOAD);
}

export function quitDesktopApp(): void {
  const system = getDesktopSystemBridge();
  if (system) system.quitApp();
  else getDesktopIpcBridge()?.send(IPC_QUIT_APP);
}

/**
 * Without a bridge the result is undefined and not a promise, so await works but chaining needs a
 * check first.
 */
export function clearDesktopAuthSession(): Promise<ClearAuthSessionResult> | undefined {
  const oidc = getZunoDesktopBridge()?.oidc;
  return oidc ? oidc.clearAuthSession() : getDesktopIpcBridge()?.invoke(IPC_OIDC_CLEAR_AUTH_SESSION);
}

/**
 * Only a reply of exactly true counts as success. In a browser the awaited value is undefined,
 * which gives false. A rejected invoke rejects this promise too.
 */
export async function openDesktopSystemSettings(pane: SystemSettingsPane): Promise<boolean> {
  return (await getDesktopIpcBridge()?.invoke(IPC_OPEN_SYSTEM_SETTINGS, pane)) === true;
}
