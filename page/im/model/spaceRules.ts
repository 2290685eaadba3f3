/** The IM server keeps one set of conversations for each user. These rules say what of it the current space shows. */
import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { getImChannelSubscribers } from '@/imClient/cache/subscribers';
import {
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  extractSpaceIdFromPrefix,
  hasSpacePrefix,
  owningGroupOf,
  spaceMapKeyOf,
} from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { lastStoredOf } from '@/imClient/lastMessages';
import type { ImConversation, Message } from '@/imClient/records';
import { type ImScope, pageScope } from './imScope';
import { SYSTEM_BOTS } from './roles';

type CurrentSpace = Pick<ImScope, 'currentSpaceId'>;

/** The space in which a message of a person chat was sent; empty when its sender named none. */
export function spaceIdOfMessage(message: Message | undefined): string {
  return textOf(message?.content.contentObj?.space_id);
}

/** For a group that the user joined from another space: that space. */
function getMyMembershipSourceSpaceId(channel: ChannelRef, scope = pageScope): string | undefined {
  if (!channel.channelID) return undefined;
  return remembered(scope.channelMySourceSpaceMap, channel, () => {
    const me = scope.uid ? getImChannelSubscribers(scope.im, channel).find(({ uid }) => uid === scope.uid) : undefined;
    return me?.orgData?.source_space_id;
  });
}

export function shouldSkipChannelForSpace(channel: ChannelRef, scope = pageScope): boolean {
  if (!scope.currentSpaceId || !channel.channelID) return false;
  const prefixed = extractSpaceIdFromPrefix(channel.channelID);
  if (prefixed) return prefixed !== scope.currentSpaceId;

  switch (channel.channelType) {
    case CHANNEL_TYPE_PERSON:
      return false;
    case CHANNEL_TYPE_GROUP:
      return isGroupOfOtherSpace(channel, scope) ?? true;
    case CHANNEL_TYPE_THREAD: {
      const parent = owningGroupOf(channel);
      return (parent && isGroupOfOtherSpace(parent, scope)) ?? false;
    }
    default:
      return true;
  }
}

/** Whether a group shows in the current space is open until its information, or a sync, names its own. */
export function isSpaceUnknown(channel: ChannelRef, scope = pageScope): boolean {
  if (!scope.currentSpaceId || channel.channelType !== CHANNEL_TYPE_GROUP) return false;
  return !hasSpacePrefix(channel.channelID) && isGroupOfOtherSpace(channel, scope) === undefined;
}

/** A person who wrote last in another space stays, as long as there is a message of this one. */
export function shouldSkipConversationForSpace(conversation: ImConversation, scope = pageScope): boolean {
  const { channel, lastMessage } = conversation;
  if (shouldSkipChannelForSpace(channel, scope)) return true;
  return lastMessage !== undefined && !SYSTEM_BOTS.has(channel.channelID) && !lastMessageInSpace(conversation, scope);
}

/** What the list of chats shows: a message that the user is still sending, or the last stored one. */
export function lastMessageInSpace(conversation: ImConversation, scope = pageScope): Message | undefined {
  const { lastMessage } = conversation;
  return lastMessage?.messageSeq === 0 ? lastMessage : lastStoredInSpace(conversation, scope);
}

export function lastStoredInSpace(conversation: ImConversation, scope = pageScope): Message | undefined {
  const { channel, extra } = conversation;
  const last = lastStoredOf(conversation);
  const inSpace = isPersonInSpace(channel, scope) ? extra.spaceLastMessage : undefined;
  return inSpace ?? (isFromOtherSpace(channel, last, scope) ? undefined : last);
}

export function unreadInSpace({ channel, unread, extra, lastMessage }: ImConversation, scope = pageScope): number {
  if (!isPersonInSpace(channel, scope)) return unread;
  return extra.spaceUnread ?? (SYSTEM_BOTS.has(channel.channelID) && !spaceIdOfMessage(lastMessage) ? 0 : unread);
}

export function shouldSkipMessageForSpace(message: Message, scope = pageScope): boolean {
  return shouldSkipChannelForSpace(message.channel, scope) || isFromOtherSpace(message.channel, message, scope);
}

/** A command about a person says which space it is for, if it isn't for all. */
export function isCommandOfOtherSpace({ space_id }: JsonObject, { currentSpaceId }: CurrentSpace): boolean {
  const spaceId = textOf(space_id);
  return spaceId !== '' && currentSpaceId !== '' && spaceId !== currentSpaceId;
}

/** A person's message that names no space shows in every space, a system bot's in none. */
export function isFromOtherSpace(channel: ChannelRef, message: Message | undefined, scope: CurrentSpace): boolean {
  if (!isPersonInSpace(channel, scope)) return false;
  const sentIn = spaceIdOfMessage(message);
  return sentIn ? sentIn !== scope.currentSpaceId : SYSTEM_BOTS.has(channel.channelID);
}

/** Only then does a conversation belong to the space in part. */
function isPersonInSpace({ channelType }: ChannelRef, { currentSpaceId }: CurrentSpace): boolean {
  return currentSpaceId !== '' && channelType === CHANNEL_TYPE_PERSON;
}

/** Undefined while the group's space is not known. */
function isGroupOfOtherSpace(group: ChannelRef, scope: ImScope): boolean | undefined {
  const spaceId = remembered(scope.channelSpaceMap, group, () => getImChannelInfo(scope.im, group)?.orgData.space_id);
  if (!spaceId) return undefined;
  return spaceId !== scope.currentSpaceId && getMyMembershipSourceSpaceId(group, scope) !== scope.currentSpaceId;
}

function remembered(map: Map<string, string>, channel: ChannelRef, lookUp: () => unknown): string | undefined {
  const key = spaceMapKeyOf(channel);
  const spaceId = map.get(key) || textOf(lookUp());
  if (!spaceId) return undefined;
  map.set(key, spaceId);
  return spaceId;
}
