/*
 * Shows native notifications for the app's pages and reports clicks and actions to the window that
 * asked. A manager keeps the open notifications by tag, and each one is tied to its window: it
 * closes when that window loads another page or is destroyed. Requests arrive over IPC, and the
 * answer to a show request tells the page whether it worked.
 */
import type { Desktop, NotificationOptions, PlatformNotification, PlatformWindow } from '@platform/types';
import {
  IPC_NOTIFICATION_ACTION_CLICKED,
  IPC_NOTIFICATION_CLICKED,
  IPC_NOTIFICATION_CLOSE,
  IPC_NOTIFICATION_CLOSE_ALL,
  IPC_NOTIFICATION_SHOW,
  IPC_NOTIFICATION_TEST_ICON,
} from '@shared/channels';
import { sendToPage } from './pageChannels';
import type { Shell } from './shell';
import { isFilledText, isRecord, textOf } from './values';
import { bringToFront } from './windows/bringToFront';

const TEST_NOTIFICATION = { title: 'Icon Test', body: 'Testing notification display', tag: 'icon-test' };

/**
 * The request comes from a page, so its fields are picked and checked one by one: urgency `odd`
 * becomes `normal`. A malformed action keeps its place, so an `actionIndex` still fits the page's
 * own list.
 */
function toNativeOptions(request: Record<string, unknown>): NotificationOptions {
  const { title, body, silent, urgency, timeoutType, actions } = request;
  return {
    title: textOf(title),
    body: textOf(body),
    silent: silent === true,
    urgency: urgency === 'low' || urgency === 'critical' ? urgency : 'normal',
    timeoutType: timeoutType === 'never' ? 'never' : 'default',
    actions: Array.isArray(actions) ? actions.map((action) => ({ text: textOf(action?.text) })) : [],
  };
}

/** The page decides what to alert; this only shows, replaces, closes and reports clicks. */
class DesktopNotificationManager {
  readonly #desktop: Desktop;
  /** By tag. One without a tag is its own key: no page can name it, and it stays reachable until it closes. */
  readonly #activeNotifications = new Map<unknown, PlatformNotification>();

  constructor(desktop: Desktop) {
    this.#desktop = desktop;
  }

  async showNotification(request: Record<string, unknown>, owner: PlatformWindow): Promise<boolean> {
    const tag = isFilledText(request.tag) ? request.tag : undefined;
    // Does nothing without a tag, so untagged notifications add up instead of replacing one
    // another.
    this.closeNotification(tag);

    const options = toNativeOptions(request);
    // Stays undefined if creating fails, when there is nothing registered to undo.
    let forget: (() => void) | undefined;
    try {
      const notification = this.#desktop.createNotification(options);
      // Registered before `show` is awaited, so that a second request with the same tag can
      // already close this one.
      forget = this.#keep(tag ?? notification, notification, owner);
      notification.on('close', forget);
      // Runs before the handler below: after a click, neither the tag nor a page load reaches this
      // notification any more.
      notification.on('click', forget);
      notification.on('click', () => {
        if (owner.isDestroyed()) return;
        bringToFront(owner);
        // `title` and `body` go back as they were shown, `channel` as the page sent it.
        const { title, body } = options;
        sendToPage(owner, IPC_NOTIFICATION_CLICKED, { tag, title, body, channel: request.channel });
      });
      notification.on('action', (actionIndex) => {
        sendToPage(owner, IPC_NOTIFICATION_ACTION_CLICKED, { tag, actionIndex });
      });
      await notification.show();
      return true;
    } catch (error) {
      forget?.();
      console.error('Failed to show native notification:', error);
      return false;
    }
  }

  closeNotification(tag: unknown): void {
    // The key of an untagged notification is an object, so closing all passes it over too.
    if (typeof tag !== 'string') return;
    this.#activeNotifications.get(tag)?.close();
    // Removed at once, without waiting for the `close` event.
    this.#activeNotifications.delete(tag);
  }

  closeAllNotifications(): void {
    for (const key of [...this.#activeNotifications.keys()]) this.closeNotification(key);
  }

  /** The close of a replaced notification can come late, and must not drop the entry of its successor. */
  #keep(key: unknown, notification: PlatformNotification, { contents }: PlatformWindow): () => void {
    this.#activeNotifications.set(key, notification);
    // The window's next page may be another user's, and would know nothing of a click.
    const stops = [
      contents.on('navigated', ({ isMainFrame }) => isMainFrame && notification.close()),
      contents.on('destroyed', () => notification.close()),
    ];
    return () => {
      for (const stop of stops) stop();
      if (this.#activeNotifications.get(key) === notification) this.#activeNotifications.delete(key);
    };
  }
}

export function setUpNotifications({ channels, platform, lifecycle, isDevelopment }: Shell): void {
  const manager = new DesktopNotificationManager(platform.desktop);
  const no = () => false;
  const nothing = () => {};

  channels.handle(
    IPC_NOTIFICATION_SHOW,
    (window, request) => isRecord(request) && manager.showNotification(request, window),
    no,
  );
  channels.handle(IPC_NOTIFICATION_CLOSE, (_window, tag) => manager.closeNotification(tag), nothing);
  channels.handle(IPC_NOTIFICATION_CLOSE_ALL, () => manager.closeAllNotifications(), nothing);
  // The fixed tag lets a repeated test replace the last one. Clicks go to the main window if there
  // is one, whichever window asked.
  channels.handle(
    IPC_NOTIFICATION_TEST_ICON,
    (window) => isDevelopment && manager.showNotification(TEST_NOTIFICATION, lifecycle.mainWindow ?? window),
    no,
  );
}
