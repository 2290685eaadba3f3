import { Undo2 } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import {
  getCurrentImChannelInfo,
  getCurrentImChannelSubscribers,
  getCurrentImChannelSubscribersCacheRaw,
  notifyCurrentImSubscriberChangeListeners,
  setCurrentImChannelSubscribersCache,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { t } from '@/framework/text/i18n';
import { isIncomingWebhookSender } from '@/im/channels/incomingWebhook';
import { GroupRole } from '@/im/model/roles';
import { isConversationClosed } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_PERSON, owningGroupOf } from '@/imClient/channelIds';
import { isSystemContentType } from '@/imClient/contentRegistry';
import { Channel, type Message } from '@/imClient/records';
import { quickMuteStore } from '../quickMute/quickMuteStore';
import type { MenuEntry } from './menuEntry';
import { canShowRevokeMenu, type RevokeFacts } from './revokeRule';

const pendingRevokeRoleFetches = new Set<string>();

export const revokeEntry: MenuEntry = (message, context) => {
  const { channel, contentType } = message;
  if (isSystemContentType(contentType) || isConversationClosed(currentImRuntime(), channel)) return undefined;
  if (!canShowRevokeMenu(revokeFactsOf(message), Math.floor(quickMuteStore.serverNow() / 1000))) return undefined;
  return {
    actionKey: 'revoke',
    group: 'control',
    title: t('base.module.contextMenus.revoke'),
    icon: <Undo2 />,
    onClick: () =>
      context.revokeMessage(message).catch(beginDeed('base.module.contextMenus.revokeFailed', message.clientMsgNo)),
  };
};

function revokeFactsOf(message: Message): RevokeFacts {
  const sender = getCurrentImChannelInfo({ channelID: message.fromUID, channelType: CHANNEL_TYPE_PERSON })?.orgData;
  return {
    messageID: message.messageID,
    messageSend: message.send,
    messageTimestamp: message.timestamp,
    revokeSecond: ZERuv.remoteConfig.revokeSecond,
    isBotOwner: sender?.robot === 1 && sender.bot_creator_uid === ZERuv.loginInfo.uid,
    ...rolesOf(message),
  };
}

/** A thread has the roles of its group. */
function rolesOf({ channel, fromUID }: Message): Pick<RevokeFacts, 'myRole' | 'targetRole'> {
  const group = owningGroupOf(channel);
  if (!group) return {};
  const members = getCurrentImChannelSubscribers(group);
  const myRole = members.find(({ uid }) => uid === ZERuv.loginInfo.uid)?.role;
  // A webhook is nobody's equal or superior.
  if (isIncomingWebhookSender(fromUID)) return { myRole, targetRole: GroupRole.normal };
  const target = members.find(({ uid }) => uid === fromUID);
  if (myRole === GroupRole.manager && !target) {
    void warmRevokeTargetRole(new Channel(group.channelID, group.channelType), fromUID);
  }
  return { myRole, targetRole: target?.role };
}

/** Fetches one member, so that the next menu knows their role. */
async function warmRevokeTargetRole(group: Channel, uid: string): Promise<void> {
  const key = `${group.getChannelKey()}:${uid}`;
  if (pendingRevokeRoleFetches.has(key)) return;
  pendingRevokeRoleFetches.add(key);
  const member = await ZERuv.dataSource.channelDataSource.subscriber(group, uid).catch(() => undefined);
  pendingRevokeRoleFetches.delete(key);
  if (!member) return;

  const members = getCurrentImChannelSubscribersCacheRaw(group) ?? [];
  const index = members.findIndex((held) => held.uid === uid);
  const merged = { ...members[index], ...member, channel: group };
  setCurrentImChannelSubscribersCache(group, index < 0 ? [...members, merged] : members.with(index, merged));
  notifyCurrentImSubscriberChangeListeners(group);
}
