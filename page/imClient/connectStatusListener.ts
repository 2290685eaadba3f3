import { isRecent } from './clock';
import { ConnectStatus, type ConnectStatusListener } from './connectManager';
import { MessageReasonCode } from './frames';
import type { ImClient } from './ImClient';
import type { Unsubscribe } from './listeners';

export interface ImConnectStatusActions {
  logout(): void;
  resetTyping(): void;
  rotateConnectAddress(): void;
}

/** The one listener that acts on the connection for the whole page. */
export function registerImConnectStatusListener(im: ImClient, actions: ImConnectStatusActions): Unsubscribe {
  return im.connectManager.addConnectStatusListener((status, reasonCode) => {
    if (status === ConnectStatus.kicked || reasonCode === MessageReasonCode.reasonAuthFail) actions.logout();
    else if (status === ConnectStatus.connected) actions.resetTyping();
    else if (status === ConnectStatus.disconnected) actions.rotateConnectAddress();
  });
}

export function getImConnectStatus(im: ImClient): ConnectStatus {
  return im.connectManager.status;
}

export function isImConnected(im: ImClient): boolean {
  return getImConnectStatus(im) === ConnectStatus.connected;
}

/** Also calls the listener at once with the current status. That call is no reconnection. */
export function addImConnectStatusListener(im: ImClient, listener: ConnectStatusListener): Unsubscribe {
  const remove = im.connectManager.addConnectStatusListener(listener);
  listener(getImConnectStatus(im));
  return remove;
}

export function removeImConnectStatusListener(im: ImClient, listener: ConnectStatusListener): void {
  im.connectManager.removeConnectStatusListener(listener);
}

export function reconnectImWhenNotConnected(im: ImClient, status: ConnectStatus): void {
  if (status !== ConnectStatus.connected) im.connect();
}

export interface ImReconnectRefreshOptions {
  now?: () => number;
  debounceMs?: number;
  getLastRefreshAt(): number;
  setLastRefreshAt(time: number): void;
  refreshMessages(): void;
  resyncSubscribers?(): void;
}

/** Lets a view catch up after a reconnection, but not each time that a bad line flickers. True when it did. */
export function handleImReconnectRefresh(status: ConnectStatus, options: ImReconnectRefreshOptions): boolean {
  if (status !== ConnectStatus.connected) return false;
  const { now = Date.now, debounceMs = 5000 } = options;
  const time = now();
  if (isRecent(options.getLastRefreshAt(), debounceMs, time)) return false;
  options.setLastRefreshAt(time);
  options.refreshMessages();
  options.resyncSubscribers?.();
  return true;
}
