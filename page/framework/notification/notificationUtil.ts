/*
 * Turns messages, calls and generic requests into notifications. Messages and calls pass through
 * #showForConversation into TaggedNotifications, which keeps one per tag and calls back into
 * createNotification. Generic requests reach createNotification directly, and their native handles
 * are kept in a bounded set. createNotification tries the shell first and the page second. Lookups
 * of the shell and of channels go through a host object, whose defaults a constructor argument can
 * override one by one.
 */
import type { ZunoDesktopBridge } from '@shared/desktopRecords';
import {
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  parseThreadChannelId,
} from '@/imClient/channelIds';
import { Channel, type ChannelInfo, type Message } from '@/imClient/records';
import { ZERuv } from '../app/ZERuv';
import { getDesktopNotificationBridge, getDesktopWindowBridge, isDesktopPowered } from '../desktop/desktopBridge';
import { isEffectivelyMuted } from '../im/channelMute';
import { getCurrentImChannelInfo } from '../im/currentImChannels';
import { t } from '../text/i18n';
import { hasNotificationProvider } from './hostNotifications';
import { getMessageTag } from './messageTag';
import {
  type NotificationBridge,
  type NotificationHandle,
  type NotificationRequest,
  pageNotificationPermission,
  showNativeNotification,
  showPageNotification,
} from './showNotification';
import { TaggedNotifications } from './taggedNotifications';

/**
 * For messages this closes the notification; for generic native ones it only ends the listening
 * for a click.
 */
const NOTIFICATION_TIMEOUT_MS = 5000;
const MAX_TRACKED_GENERIC = 50;
const CALL_TAG = 'call';

/** What notifications need of the shell and of the application. */
interface NotificationHost {
  /** Only in the desktop host. */
  bridge(): NotificationBridge | undefined;
  windowBridge(): ZunoDesktopBridge['window'] | undefined;
  channelInfo(channel: Channel): ChannelInfo | undefined;
  avatarChannel(channel: Channel): string;
  showConversation(channel: Channel, options?: { initLocateMessageSeq?: number }): void;
}

const pageHost: NotificationHost = {
  bridge: () => (isDesktopPowered() ? getDesktopNotificationBridge() : undefined),
  windowBridge: getDesktopWindowBridge,
  channelInfo: getCurrentImChannelInfo,
  avatarChannel: (channel) => ZERuv.shared.avatarChannel(channel),
  showConversation: (channel, options) => ZERuv.endpoints.showConversation(channel, options),
};

/** Raises the client's notifications: natively through the shell, else with the page's own facility. */
export class NotificationUtil {
  static getInstance(): NotificationUtil {
    return notificationUtil;
  }

  readonly #host: NotificationHost;
  readonly #tagged = new TaggedNotifications();
  /** Generic native notifications whose click is still listened for, oldest first. */
  readonly #generic = new Set<Required<NotificationHandle>>();
  #focusQuery: Promise<boolean> | undefined;

  constructor(host: Partial<NotificationHost> = {}) {
    this.#host = { ...pageHost, ...host };
  }

  isDesktopNativeNotificationAvailable(): boolean {
    return this.#host.bridge() !== undefined;
  }

  isNotificationSupported(): boolean {
    return this.isDesktopNativeNotificationAvailable() || pageNotificationPermission() !== 'denied';
  }

  /**
   * The user is asked only while the permission is undecided. Where the page has no Notification
   * at all, the answer is already 'denied', so the missing global is not touched.
   */
  async requestPermission(): Promise<NotificationPermission> {
    const permission = pageNotificationPermission();
    return permission === 'default' ? Notification.requestPermission() : permission;
  }

  getNotificationIcon(channel?: Channel): string {
    return channel ? this.#host.avatarChannel(channel) : '';
  }

  /** The shell knows better than the document, which also claims the focus in a minimised window. */
  async isWindowFocused(): Promise<boolean> {
    const shell = this.isDesktopNativeNotificationAvailable() ? this.#host.windowBridge() : undefined;
    if (!shell) return isPageFocused();
    // Callers that arrive during a pending query share its promise. A failed query falls back to
    // the page's own answer, and clearing the field at the end makes the next call ask afresh.
    this.#focusQuery ??= shell
      .isFocused()
      .catch(isPageFocused)
      .finally(() => {
        this.#focusQuery = undefined;
      });
    return this.#focusQuery;
  }

  async createNotification(request: NotificationRequest): Promise<NotificationHandle | undefined> {
    const bridge = this.#host.bridge();
    const native = bridge && (await showNativeNotification(bridge, request));
    // A host that embeds the page shows its own.
    return native ?? (hasNotificationProvider() ? undefined : showPageNotification(request));
  }

  /** Whether the user wants to be alerted at all is the caller's question; the conversation's mute is ours. */
  async sendMessageNotification(message: Message, body: string | undefined): Promise<void> {
    const { channel, fromUID: fromUid, header, messageSeq } = message;
    if (!body || !header.reddot || header.noPersist || this.#isMuted(channel)) return;
    const request = {
      title: titleOf(this.#host.channelInfo(channel)),
      icon: this.getNotificationIcon(channel),
      tag: getMessageTag(message),
      body,
      channel,
      fromUid,
      messageSeq,
    };
    await this.#showForConversation(request, NOTIFICATION_TIMEOUT_MS);
  }

  closeMessageNotification(tag: string): void {
    this.#tagged.close(tag);
  }

  /**
   * Without caller info the texts fall back to general wording, while the channel comes from the
   * uid alone. No closing time is passed, so the notification stays until it is clicked, replaced
   * or closed under its tag.
   */
  sendCallNotification(fromUid: string, caller: ChannelInfo | undefined): Promise<NotificationHandle | undefined> {
    const channel = new Channel(fromUid, CHANNEL_TYPE_PERSON);
    const body = t('base.notification.calling', { values: { name: caller?.title || t('base.notification.user') } });
    return this.#showForConversation({ title: titleOf(caller), tag: CALL_TAG, body, channel, fromUid });
  }

  async sendGenericNotification(request: NotificationRequest): Promise<NotificationHandle | undefined> {
    const handle = await this.createNotification(request);
    return handle?.dispose ? this.#trackGeneric(handle) : handle;
  }

  /**
   * Tagged notifications are closed, generic ones only lose their click listener. Each dispose
   * deletes its entry from the set being walked, which a Set allows.
   */
  closeAllNotifications(): void {
    this.#tagged.closeAll();
    for (const handle of this.#generic) handle.dispose();
  }

  #showForConversation(
    request: NotificationRequest & { tag: string; channel: Channel; messageSeq?: number },
    closeAfterMs?: number,
  ) {
    // Taken when the notification is raised, because by the time of the click currentSpaceId may
    // name another space.
    const spaceId = ZERuv.shared.currentSpaceId;
    const showConversation = () => {
      const { openChannel } = ZERuv.shared;
      // An open conversation keeps its page, and the message is found in place.
      if (openChannel?.isEqual(request.channel))
        this.#host.showConversation(openChannel, { initLocateMessageSeq: request.messageSeq });
      else this.#host.showConversation(request.channel);
    };
    return this.#tagged.show({
      tag: request.tag,
      closeAfterMs,
      // This onClick is the wrapper from TaggedNotifications: it ignores clicks on a superseded
      // attempt and closes the notification before running the handler below.
      create: (onClick) => this.createNotification({ ...request, onClick }),
      onClick: () => {
        window.focus();
        ZERuv.mittBus.emit('vz:notification-clicked');
        // The user may have gone to another space since.
        if (ZERuv.enterSpace) ZERuv.enterSpace(spaceId, showConversation);
        else showConversation();
      },
    });
  }

  /**
   * For a thread the parent group's info is consulted too. Its number comes from the thread's own
   * record, else from the channel id; for other channels groupNo is false and no parent is looked
   * up.
   */
  #isMuted(channel: Channel): boolean {
    const channelInfo = this.#host.channelInfo(channel);
    const isThread = channel.channelType === CHANNEL_TYPE_THREAD;
    const groupNo =
      isThread && (channelInfo?.orgData.parentGroupNo || parseThreadChannelId(channel.channelID)?.groupNo);
    const parentChannelInfo = groupNo ? this.#host.channelInfo(new Channel(groupNo, CHANNEL_TYPE_GROUP)) : undefined;
    return isEffectivelyMuted({ isThread, channelInfo, parentChannelInfo });
  }

  /** The shell never says that a notification is gone, so listening for its click has to end by itself. */
  #trackGeneric(handle: NotificationHandle): NotificationHandle {
    // Refers to timer and tracked before their declarations below, which works because nothing can
    // call it until both are set.
    const dispose = () => {
      clearTimeout(timer);
      this.#generic.delete(tracked);
      handle.dispose?.();
    };
    const close = () => {
      dispose();
      handle.close();
    };
    const tracked = { close, dispose };
    const timer = setTimeout(dispose, NOTIFICATION_TIMEOUT_MS);

    this.#generic.add(tracked);
    // A Set keeps insertion order, so the first entry is the oldest. A 51st entry exceeds the
    // limit of 50 and disposes of that one, which stays on the screen without its click.
    const [oldest] = this.#generic;
    if (this.#generic.size > MAX_TRACKED_GENERIC) oldest?.dispose();
    return tracked;
  }
}

export const notificationUtil = new NotificationUtil();

function titleOf(info: ChannelInfo | undefined): string {
  return info?.orgData.displayName || t('base.notification.title');
}

/**
 * A visible window can still lack the focus, so visibility alone is not enough.
 */
function isPageFocused(): boolean {
  return document.visibilityState === 'visible' && document.hasFocus();
}
