import type { ZunoDesktopBridge } from '@shared/desktopRecords';
import type { Channel } from '@/imClient/records';

export type NotificationBridge = Pick<ZunoDesktopBridge['notification'], 'show' | 'close' | 'onClicked'>;

export interface NotificationRequest {
  title: string;
  body: string;
  icon?: string;
  /** A notification replaces the one with the same tag. */
  tag?: string;
  channel?: Channel;
  fromUid?: string;
  onClick?: () => void;
  /** This and the next two apply to the page's own notifications only. */
  onShow?: () => void;
  onClose?: () => void;
  /** Milliseconds until it closes. */
  timeout?: number;
}

export interface NotificationHandle {
  close(): void;
  /** Native notifications only: stops listening for the click and leaves the notification on the screen. */
  dispose?(): void;
}

/** None when the shell refuses or fails. */
export async function showNativeNotification(
  bridge: NotificationBridge,
  { title, body, icon = '', tag, channel, fromUid, onClick }: NotificationRequest,
): Promise<NotificationHandle | undefined> {
  try {
    const options = { title, body, icon, tag, channel, fromUid };
    if (!(await bridge.show({ ...options, silent: false, urgency: 'normal', timeoutType: 'default' })))
      return undefined;
  } catch (error) {
    console.warn('[notification] the shell could not show a notification', error);
    return undefined;
  }

  let stopListening = onClick && bridge.onClicked((click) => click.tag === tag && onClick());
  function dispose() {
    stopListening?.();
    stopListening = undefined;
  }
  function close() {
    dispose();
    if (tag) bridge.close(tag).catch((error) => console.warn('[notification] the shell could not close one', error));
  }
  return { close, dispose };
}

export function pageNotificationPermission(): NotificationPermission {
  return typeof Notification === 'undefined' ? 'denied' : Notification.permission;
}

export function showPageNotification({
  title,
  body,
  icon = '',
  tag,
  onClick,
  onShow,
  onClose,
  timeout = 0,
}: NotificationRequest): NotificationHandle | undefined {
  // Unasked permission shows nothing either, and the browser would keep such a notification for as long as the page.
  if (pageNotificationPermission() !== 'granted') return undefined;
  try {
    const notification = new Notification(title, { body, icon, lang: 'zh-CN', tag });
    notification.onclick = onClick ?? null;
    notification.onshow = onShow ?? null;
    notification.onclose = onClose ?? null;
    if (timeout > 0) setTimeout(() => notification.close(), timeout);
    return notification;
  } catch (error) {
    console.warn('[notification] the page could not show a notification', error);
    return undefined;
  }
}
