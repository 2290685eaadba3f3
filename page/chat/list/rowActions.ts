// What a row's menu does. A failure shows a toast and leaves the list as it was.
import { muteChannelSetting, topChannelSetting } from '@/contacts/operations/settingOperations';
import { channelOpenedTrackPayload } from '@/framework/analytics/channelOpened';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { fetchCurrentImChannelInfo, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { isNotFound } from '@/framework/rest/normalizeApiError';
import { overruleReports } from '@/im/conversation/unread/unreadReport';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { pageScope } from '@/im/model/imScope';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { isMessageAuthorAi } from '@/im/services/messageClasses';
import { adoptUnread, readUnreadClear } from '@/im/services/unreadClear';
import { getBrowserUnreadConversationSync } from '@/im/services/unreadConversationSync';
import { CHANNEL_TYPE_THREAD, channelKeyOf, stripSpacePrefix } from '@/imClient/channelIds';
import { type Channel, type CommandMessage, ConversationAction, lastSeqOf, ReminderType } from '@/imClient/records';
import { attempt } from '../sidebar/attempt';
import {
  findCurrentImConversation,
  hideCurrentImConversation,
  notifyCurrentImConversationListeners,
} from '../store/currentImConversations';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'sidebar-unread-updated': { channelId: string; channelType: number; unread: number };
  }
}

export function trackOpening(channel: Channel): void {
  const isAi =
    getCurrentImChannelInfo(channel)?.orgData.robot === 1 || isMessageAuthorAi(stripSpacePrefix(channel.channelID));
  const payload = channelOpenedTrackPayload(channel, isAi);
  if (payload) Zoz.shared.track('channel_opened', payload);
}

export function setPinned(channel: Channel, top: boolean): Promise<boolean> {
  return attempt(
    'base.conversationList.error.pinFailed',
    channelKeyOf(channel),
    () => topChannelSetting({ channel, top }),
    () => {
      // The service announces every other pin as a change of the channel's information.
      if (channel.channelType !== CHANNEL_TYPE_THREAD) return;
      const info = getCurrentImChannelInfo(channel);
      if (info) info.top = top;
      // Looked up anew, since a sync may have replaced the record during the request.
      const conversation = findCurrentImConversation(channel);
      if (!conversation) return;
      conversation.extra.top = Number(top);
      notifyCurrentImConversationListeners(conversation, ConversationAction.update);
    },
  );
}

export function setMuted(channel: Channel, mute: boolean): Promise<boolean> {
  return attempt(
    'base.channelSetting.toggleFailed',
    `mute ${channelKeyOf(channel)}`,
    () => muteChannelSetting({ channel, mute }),
    () =>
      fetchCurrentImChannelInfo(channel).catch((error) => console.warn('[chat] no information after a mute', error)),
  );
}

export function markAsRead({ channel, reminders }: ConversationWrap): Promise<boolean> {
  const mentions = reminders.filter(({ reminderType, done }) => reminderType === ReminderType.mentionMe && !done);
  const upToSeq = knownSeqOf(channel);
  const im = currentImRuntime();
  let isTold = false;
  const noteCommand = (command: CommandMessage) => {
    isTold ||= channel.isEqual(readUnreadClear(command, pageScope));
  };
  return attempt(
    'base.conversationList.error.clearUnreadFailed',
    channelKeyOf(channel),
    () => {
      const stop = im.chatManager.addCommandListener(noteCommand);
      return overrule(channel, (clearUnread) => clearUnread()).finally(stop);
    },
    () => {
      // The service tells every window itself, also whether a later message counts, or another count from elsewhere.
      if (!isTold) {
        adoptUnread(channel, { unread: 0, upToSeq }, pageScope);
        publishUnreadCleared(channel, upToSeq);
      }
      updateFollowingUnread(channel);
      reloadFollowingSidebar();
      return im.reminderManager.done(mentions.map(({ reminderID }) => reminderID));
    },
  );
}

/**
 * Takes a conversation out of the list until its next message. Nothing changes here unless the service agreed, or doesn't
 * know it any more, like a thread that somebody has just deleted.
 */
export function hideChat(channel: Channel): Promise<boolean> {
  const upToSeq = knownSeqOf(channel);
  // The same person may have a row in the space that the user has gone to in the meantime.
  const isCurrent = captureCurrentImConversationSyncContext();
  const hide = async (clearUnread: () => Promise<void>) => {
    await clearUnread().catch(unlessGone);
    if (isCurrent()) await ZERuv.conversationProvider?.deleteConversation(channel, upToSeq).catch(unlessGone);
    if (!isCurrent()) return;
    hideCurrentImConversation(channel, upToSeq);
    updateFollowingUnread(channel);
    publishUnreadCleared(channel, upToSeq);
  };
  return attempt(
    'base.conversationList.error.hideFailed',
    channelKeyOf(channel),
    () => overrule(channel, hide),
    reloadFollowingSidebar,
  );
}

function unlessGone(failure: unknown): void {
  if (!isNotFound(failure)) throw failure;
}

/** The count with which the chat was closed may still be on its way, and the user in another space once it is there. */
function overrule(channel: Channel, act: (clearUnread: () => Promise<void>) => Promise<void>): Promise<void> {
  const { currentSpaceId: spaceId } = ZERuv.shared;
  const clearUnread = async () => {
    await ZERuv.conversationProvider?.markConversationUnread(channel, 0, spaceId);
  };
  return overruleReports({ channel, env: pageScope }, spaceId, () => act(clearUnread));
}

/** The newest message that this window has heard of. More may arrive during a request. */
function knownSeqOf(channel: Channel): number {
  return lastSeqOf(findCurrentImConversation(channel));
}

const cleared = ({ channelID, channelType }: Channel) => ({ channelId: channelID, channelType, unread: 0 });

function updateFollowingUnread(channel: Channel): void {
  ZERuv.mittBus.emit('sidebar-unread-updated', cleared(channel));
}

function publishUnreadCleared(channel: Channel, upToSeq: number): void {
  const owner = { accountId: ZERuv.loginInfo.uid, spaceId: ZERuv.shared.currentSpaceId };
  getBrowserUnreadConversationSync().publish({ ...owner, ...cleared(channel), upToSeq });
}

function reloadFollowingSidebar(): void {
  ZERuv.mittBus.emit('sidebar-reload');
}
