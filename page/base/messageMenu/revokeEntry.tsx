/*
 * Offers recalling a message when the rule in revokeRule allows it. The entry gathers the facts
 * for that rule from the message, the login, the cached sender and the group's member list. A menu
 * is built synchronously, so a sender's missing role can't be awaited: it is fetched in the
 * background and kept in the member cache or among the outsiders, for the next menu to use.
 */
import { Undo2 } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import {
  getCurrentImChannelInfo,
  getCurrentImChannelLocallyRemovedSubscriberUids,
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
import { Channel, type Message, type Subscriber } from '@/imClient/records';
import { quickMuteStore } from '../quickMute/quickMuteStore';
import type { MenuEntry } from './menuEntry';
import { canShowRevokeMenu, type RevokeFacts } from './revokeRule';

/**
 * Menus may be built again while an answer is on its way; a key in here stops a second request for
 * the same sender and group.
 */
const pendingRevokeRoleFetches = new Set<string>();
/** Senders of whom the service has said that they are no members, by group. */
const outsiders = new Set<string>();

export const revokeEntry: MenuEntry = (message, context) => {
  const { channel, contentType } = message;
  if (isSystemContentType(contentType) || isConversationClosed(currentImRuntime(), channel)) return undefined;
  // The service's clock is in milliseconds and the rule counts in seconds, so 1,000,900 becomes
  // 1000. Using that clock keeps a wrongly set computer from shifting the time limit.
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
  // If nothing is cached about the sender, they don't count as the user's bot.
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
  // Without a group there are no roles, and only the user's own messages and those of their bots
  // remain open to recall.
  const group = owningGroupOf(channel);
  if (!group) return {};
  const members = getCurrentImChannelSubscribers(group);
  const myRole = members.find(({ uid }) => uid === ZERuv.loginInfo.uid)?.role;
  // A webhook is nobody's equal or superior.
  if (isIncomingWebhookSender(fromUID)) return { myRole, targetRole: GroupRole.normal };
  const target = members.find(({ uid }) => uid === fromUID);
  // Only a manager's right depends on the sender's role, so only a manager's menu looks up an
  // unlisted sender. An owner may recall without it.
  if (myRole !== GroupRole.manager || target) return { myRole, targetRole: target?.role };
  return { myRole, targetRole: roleOfUnlisted(new Channel(group.channelID, group.channelType), fromUID) };
}

/** Whoever has left the group is nobody's superior, either. Otherwise the next menu knows the role. */
function roleOfUnlisted(group: Channel, uid: string): number | undefined {
  const key = `${group.getChannelKey()}:${uid}`;
  // Somebody removed on this device counts as gone at once, though the service is still asked. A
  // sender who returns is found in the member list first, so an old entry among the outsiders does
  // no harm.
  const hasLeft = outsiders.has(key) || getCurrentImChannelLocallyRemovedSubscriberUids(group).includes(uid);
  if (!outsiders.has(key)) void warmRevokeTargetRole(group, uid, key);
  // Undefined withholds the item for now, since the sender might be the owner or another manager.
  return hasLeft ? GroupRole.normal : undefined;
}

/**
 * Handles its own failures, so the caller may drop the promise. The key is noted before the first
 * await, which is what makes the check for a running request reliable.
 */
async function warmRevokeTargetRole(group: Channel, uid: string, key: string): Promise<void> {
  if (pendingRevokeRoleFetches.has(key)) return;
  pendingRevokeRoleFetches.add(key);
  try {
    const member = await ZERuv.dataSource.channelDataSource.subscriber(group, uid);
    if (member) putIntoCache(group, member);
    else outsiders.add(key);
  } catch {
    // The next menu asks again.
  } finally {
    pendingRevokeRoleFetches.delete(key);
  }
}

function putIntoCache(group: Channel, member: Subscriber): void {
  const members = getCurrentImChannelSubscribersCacheRaw(group) ?? [];
  const index = members.findIndex((held) => held.uid === member.uid);
  // For a new member the index is -1 and spreading the missing entry adds nothing. For a known
  // one, fields that the answer lacks are kept and the others are replaced.
  const merged = { ...members[index], ...member, channel: group };
  // Both branches build a new array and leave the cached one untouched.
  setCurrentImChannelSubscribersCache(group, index < 0 ? [...members, merged] : members.with(index, merged));
  // Comes after the cache is set, so that listeners who read it find the new role.
  notifyCurrentImSubscriberChangeListeners(group);
}
