import { useEffect, useReducer } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { isRealnameVerified } from '@/framework/people/displayName';
import { resolveExternalForViewer } from '@/framework/people/external';
import { memberOf, namesOf } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { MessageWrap } from '@/im/message/messageWrap';
import { CHANNEL_TYPE_PERSON, owningGroupOf } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { SenderSpaceFields } from '@/imClient/frames';
import type { OrgData, Subscriber } from '@/imClient/records';
import { personSending, resolveWebhookRowDisplay, webhookFromOfMessage } from './webhook/webhookSender';

/** Who sent a message, as its head line and picture show it. */
export interface Sender {
  kind: 'person' | 'bot' | 'webhook';
  uid: string;
  /** Empty until the sender's information has arrived. */
  name: string;
  /** Only where the picture is not that of the uid. */
  avatarUrl?: string;
  isOnline?: boolean;
  isRealnameVerified?: boolean;
  /** The sender's space, if it is another than the viewer's. */
  sourceSpaceName?: string;
}

/** Follows the sender of a message, and asks for what the caches lack. */
export function useSender(message: MessageWrap): Sender {
  const { fromUID, channel } = message;
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => message.watchSender(redraw), [message]);
  useChannelInfo(personSending(fromUID));
  useChannelInfo(channel.channelType === CHANNEL_TYPE_PERSON && channel.channelID !== fromUID ? channel : undefined);
  return senderOf(message);
}

export function senderOf(message: MessageWrap): Sender {
  const { fromUID: uid, from: info, channel } = message;
  const webhook = webhookFromOfMessage(message);
  if (webhook) {
    const { senderName, avatarUrl } = resolveWebhookRowDisplay(webhook);
    return { kind: 'webhook', uid, name: senderName, avatarUrl };
  }

  const member = memberOf(uid, channel);
  const isBotSender = info?.orgData.robot === 1;
  return {
    kind: isBotSender ? 'bot' : 'person',
    uid,
    name: (message.send && ZERuv.loginInfo.selfDisplayName()) || (namesOf({ ...member, uid })[0] ?? ''),
    isOnline: info?.online,
    isRealnameVerified: shouldShowRealnameBadge({
      isBotSender,
      isBotConversation: mayBeBotConversation(message),
      isOwnMessage: message.send,
      groupMemberOrgData: member?.orgData,
      channelInfoOrgData: info?.orgData,
      loginRealnameVerified: ZERuv.loginInfo.realnameVerified,
    }),
    sourceSpaceName: sourceSpaceNameOf(message, member),
  };
}

/** An unknown peer counts as a bot, so that the own badge doesn't show for a moment and go again. */
function mayBeBotConversation({ channel, send }: MessageWrap): boolean {
  const info = getCurrentImChannelInfo(channel);
  return info ? info.orgData.robot === 1 : channel.channelType === CHANNEL_TYPE_PERSON && send;
}

interface RealnameFacts {
  isBotSender: boolean;
  isBotConversation: boolean;
  isOwnMessage: boolean;
  groupMemberOrgData?: OrgData;
  channelInfoOrgData?: OrgData;
  loginRealnameVerified?: boolean;
}

function shouldShowRealnameBadge(facts: RealnameFacts): boolean {
  if (facts.isBotSender || facts.isBotConversation) return false;
  const records = [facts.groupMemberOrgData, facts.channelInfoOrgData];
  if (records.some((record) => isRealnameVerified({ realname_verified: record?.realname_verified }))) return true;
  return facts.isOwnMessage && facts.loginRealnameVerified === true;
}

/** What the message says of its origin counts first; in a group, the records of the member and the person speak for it. */
function sourceSpaceNameOf(message: MessageWrap, member: Subscriber | undefined): string {
  const hasOrigin = message.fromHomeSpaceId || (message.fromIsExternal && message.fromSourceSpaceName);
  if (hasOrigin) return resolveReplySourceSpaceName(message.message);
  const own = member?.orgData?.home_space_id ? member : message.from;
  const person = owningGroupOf(message.channel) && own?.orgData;
  return resolveExternalForViewer({
    homeSpaceId: textOf(person?.home_space_id),
    homeSpaceName: textOf(person?.home_space_name),
    isExternalLegacy: person?.is_external === 1 ? 1 : 0,
    sourceSpaceNameLegacy: textOf(person?.source_space_name),
  }).sourceSpaceName;
}

/** The space that a quoted or sent message comes from; empty when that is the viewer's own. */
export function resolveReplySourceSpaceName(origin: SenderSpaceFields | undefined): string {
  return resolveExternalForViewer({
    homeSpaceId: origin?.from_home_space_id,
    homeSpaceName: origin?.from_home_space_name,
    isExternalLegacy: Number(origin?.from_is_external),
    sourceSpaceNameLegacy: origin?.from_source_space_name,
  }).sourceSpaceName;
}
