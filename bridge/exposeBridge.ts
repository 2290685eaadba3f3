/*
 * Decides whether a document may use the desktop bridge and puts the resulting globals into it.
 * `findDistrustReason` judges the host's address and arguments, its answer selects an open or a
 * closed `DesktopIpcBridge`, and `createDesktopBridge` builds the grouped methods on top of the
 * chosen one. Those methods hold no checks of their own: they bind a channel and pass the values
 * to `ipc`, so a page finds the same shape in both cases and just the outcome differs.
 */
import type { BridgeHost } from '@platform/types';
import * as channels from '@shared/channels';
import type {
  BridgeMessage,
  BridgeRequest,
  BridgeSubscription,
  DesktopEventListener,
  DesktopGlobals,
  DesktopIpcBridge,
  ZunoDesktopBridge,
} from '@shared/desktopRecords';
import { closedIpcBridge, createIpcBridge } from './ipcBridge';
import { findDistrustReason } from './trust';

/** Every member goes through `ipc`, and so through its gates. */
function createDesktopBridge(ipc: DesktopIpcBridge): ZunoDesktopBridge {
  // Binding the channel ties the value types to it: `C` fixes which arguments the returned
  // function takes.
  function message<C extends channels.SendChannel>(channel: C): BridgeMessage<C> {
    return (...values) => ipc.send(channel, ...values);
  }

  function request<C extends channels.InvokeChannel>(channel: C): BridgeRequest<C> {
    return (...values) => ipc.invoke(channel, ...values);
  }

  function subscribeDisposable<C extends channels.ReceiveChannel>(channel: C): BridgeSubscription<C> {
    return (callback) => {
      // A new wrapper for each subscription drops the event and gives the subscription its own
      // identity, so a remover takes off its own registration even when the same callback was
      // subscribed twice.
      const listener: DesktopEventListener<C> = (_event, payload) => callback(payload);
      ipc.on(channel, listener);
      return () => ipc.removeListener(channel, listener);
    };
  }

  return {
    ipc,
    oidc: {
      authorizeStart: request(channels.IPC_OIDC_AUTHORIZE_START),
      authorizeEnd: request(channels.IPC_OIDC_AUTHORIZE_END),
      httpRequest: request(channels.IPC_OIDC_HTTP_REQUEST),
      openExternal: request(channels.IPC_OIDC_OPEN_EXTERNAL),
      clearAuthSession: request(channels.IPC_OIDC_CLEAR_AUTH_SESSION),
    },
    notification: {
      show: request(channels.IPC_NOTIFICATION_SHOW),
      close: request(channels.IPC_NOTIFICATION_CLOSE),
      closeAll: request(channels.IPC_NOTIFICATION_CLOSE_ALL),
      onClicked: subscribeDisposable(channels.IPC_NOTIFICATION_CLICKED),
      onActionClicked: subscribeDisposable(channels.IPC_NOTIFICATION_ACTION_CLICKED),
      testNotificationIcon: request(channels.IPC_NOTIFICATION_TEST_ICON),
    },
    window: { isFocused: request(channels.IPC_WINDOW_IS_FOCUSED) },
    links: { openExternal: request(channels.IPC_OPEN_EXTERNAL_URL) },
    conversation: { setUnreadCount: message(channels.IPC_CONVERSATION_UNREAD_COUNT) },
    video: {
      compress: request(channels.IPC_VIDEO_COMPRESS),
      onProgress: subscribeDisposable(channels.IPC_VIDEO_COMPRESS_PROGRESS),
    },
    system: {
      startScreenshot: message(channels.IPC_SCREENSHOTS_START),
      getMediaAccessStatus: request(channels.IPC_MEDIA_ACCESS_STATUS),
      restartApp: message(channels.IPC_RESTART_APP),
      quitApp: message(channels.IPC_QUIT_APP),
    },
  };
}

/** Every document gets the same globals; whether they lead anywhere is decided once, before any of its scripts runs. */
export function exposeBridge(host: BridgeHost): void {
  const distrustReason = findDistrustReason(host.documentAddress, host.arguments);
  // The reason is logged rather than thrown, so the globals are still exposed: on a foreign page
  // `send` then does nothing and `invoke` rejects.
  if (distrustReason) console.error(`[bridge] Desktop bridge disabled: ${distrustReason}`);

  const ipc = distrustReason ? closedIpcBridge : createIpcBridge(host);
  const zunoDesktop = createDesktopBridge(ipc);
  const globals: DesktopGlobals = {
    __POWERED_DESKTOP__: true,
    ipc,
    zunoDesktop,
    shellNotification: { ...zunoDesktop.notification, isWindowFocused: zunoDesktop.window.isFocused },
  };
  // The keys of `globals` become the names that page scripts see, so renaming one changes what
  // pages have to call.
  for (const [name, value] of Object.entries(globals)) host.expose(name, value);
}
