// The picker's items, made from what the client knows of conversations, groups, people and search hits.
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { getImChannelDisplayName, namesOf, personName } from '@/im/channels/channelName';
import type { ForwardItem } from '@/im/services/overlayHost';
import {
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  parseThreadChannelId,
  stripSpacePrefix,
} from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { Channel, type ChannelInfo } from '@/imClient/records';

export const isPersonTarget = ({ channelType }: ChannelRef) => channelType === CHANNEL_TYPE_PERSON;

export const channelOf = ({ channelID, channelType }: ChannelRef) => new Channel(channelID, channelType);

/** As the viewer knows the target. What a list or a search calls it counts for strangers alone. */
function targetName(channel: ChannelRef, recorded: string): string {
  const known = isPersonTarget(channel)
    ? personName(stripSpacePrefix(channel.channelID), recorded)
    : getImChannelDisplayName(getCurrentImChannelInfo(channel));
  return known || recorded || channel.channelID;
}

export function toForwardItem({ channelID, channelType }: ChannelRef, info: ChannelInfo | undefined): ForwardItem {
  const name = textOf(info?.title);
  const isPerson = isPersonTarget({ channelID, channelType });
  return {
    channelID,
    channelType,
    displayName: targetName({ channelID, channelType }, getImChannelDisplayName(info)),
    names: isPerson ? namesOf({ uid: stripSpacePrefix(channelID), name, orgData: info?.orgData }) : [name],
    isAI: info?.orgData.robot === 1,
    isThread: channelType === CHANNEL_TYPE_THREAD,
    isPinned: info?.top === true,
    isExternal: channelType === CHANNEL_TYPE_GROUP && info?.orgData.is_external_group === 1,
  };
}

function chatTypeToChannelType(chatType: unknown): number {
  if (chatType === 'direct') return CHANNEL_TYPE_PERSON;
  return chatType === 'thread' ? CHANNEL_TYPE_THREAD : CHANNEL_TYPE_GROUP;
}

export function candidateToForwardItem(hit: JsonObject): ForwardItem {
  const channel = { channelID: String(hit.chat_id), channelType: chatTypeToChannelType(hit.chat_type) };
  const item = toForwardItem(channel, getCurrentImChannelInfo(channel));
  const groupNo = String(hit.parent_group_no ?? '') || parseThreadChannelId(channel.channelID)?.groupNo;
  return {
    ...item,
    displayName: targetName(channel, textOf(hit.name)),
    isAI: false,
    parentChannelID: item.isThread ? groupNo : undefined,
  };
}

/** Each thread goes behind its group. Those whose group is not listed come last, and the very last have none. */
export function nestThreads(items: readonly ForwardItem[]): ForwardItem[] {
  const byParent = new Map<string | undefined, ForwardItem[]>();
  for (const thread of items.filter(({ isThread }) => isThread)) {
    byParent.set(thread.parentChannelID, [...(byParent.get(thread.parentChannelID) ?? []), thread]);
  }
  const take = (parentId: string | undefined) => {
    const children = byParent.get(parentId) ?? [];
    byParent.delete(parentId);
    return children;
  };
  const orphans = take(undefined);
  const chats = items.filter(({ isThread }) => !isThread);
  const nested = chats.flatMap((chat) => [chat, ...take(chat.channelID)]);
  return [...nested, ...[...byParent.values()].flat(), ...orphans];
}

/** The first item of each channel id, whatever its type. One that has only its id for a name takes a later one's. */
export function mergeForwardSources(...lists: (readonly ForwardItem[])[]): ForwardItem[] {
  const merged = new Map<string, ForwardItem>();
  for (const item of lists.flat()) {
    const { channelID, channelType, displayName, names } = item;
    const known = merged.get(channelID);
    const isNameless = known?.displayName === channelID && known.channelType === channelType;
    if (!known || isNameless) merged.set(channelID, known ? { ...known, displayName, names } : item);
  }
  return [...merged.values()];
}
