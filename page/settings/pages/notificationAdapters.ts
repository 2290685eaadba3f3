/*
 * Picks how the notification permission is read and requested from the environment's capabilities,
 * and hides the choice behind one small interface.
 */
import { notificationUtil } from '@/framework/notification/notificationUtil';
import type { RuntimeEnvironment } from '../environment';

/** "managed": the system decides, and tells nobody. */
export type NotificationAccess = NotificationPermission | 'managed' | 'unsupported';

interface NotificationAdapter {
  getPermission(): NotificationAccess;
  requestPermission(): Promise<NotificationAccess>;
}

const webNotificationAdapter: NotificationAdapter = {
  getPermission: () => Notification.permission,
  requestPermission: () => notificationUtil.requestPermission(),
};

/**
 * An adapter with a fixed answer: a request resolves to the same access and prompts nobody.
 */
const always = (access: NotificationAccess): NotificationAdapter => ({
  getPermission: () => access,
  requestPermission: async () => access,
});

export function createNotificationAdapter({ capabilities }: RuntimeEnvironment): NotificationAdapter {
  // Native notifications are looked at first, so an environment with both capabilities never
  // reaches the browser's permission.
  if (capabilities.has('nativeNotifications'))
    return always(notificationUtil.isNotificationSupported() ? 'managed' : 'unsupported');
  return capabilities.has('browserNotifications') ? webNotificationAdapter : always('unsupported');
}
