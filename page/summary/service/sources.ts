// Chats as the sources of a summary. Three numberings meet here: the service's source types, its chat types, which are
// words, and the IM client's channel types.
import {
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  parseThreadChannelId,
} from '@/imClient/channelIds';
import { type ChatCandidate, type ChatType, SourceType, type SummarySource, type SummarySourceRef } from './records';

const CHAT_TYPES = [
  { chatType: 'group', sourceType: SourceType.GROUP_CHAT, channelType: CHANNEL_TYPE_GROUP },
  { chatType: 'thread', sourceType: SourceType.THREAD, channelType: CHANNEL_TYPE_THREAD },
  { chatType: 'direct', sourceType: SourceType.DIRECT_MESSAGE, channelType: CHANNEL_TYPE_PERSON },
] as const;

/** Requests name a source, and leave out what the service knows of it. */
export function toSourceRefs(sources: readonly SummarySourceRef[]): SummarySourceRef[] {
  return sources.map(({ source_type, source_id }) => ({ source_type, source_id }));
}

export function getSourceType({ channelID, channelType }: ChannelRef): SourceType | undefined {
  if (parseThreadChannelId(channelID)) return SourceType.THREAD;
  return CHAT_TYPES.find((type) => type.channelType === channelType)?.sourceType;
}

/** For a chat that is known to be supported. */
export function getOriginChannelType(channel: ChannelRef): SourceType {
  const type = getSourceType(channel);
  if (type === undefined) throw new Error(`不支持的频道类型: ${channel.channelType}`);
  return type;
}

export function chatTypeToOriginChannelType(chatType: ChatType): SourceType {
  const type = CHAT_TYPES.find((candidate) => candidate.chatType === chatType);
  if (!type) throw new Error(`不支持的 chat_type: ${chatType}`);
  return type.sourceType;
}

/** The IM client's channel of a chat that the service knows. */
export function channelOfChat({ chat_id, chat_type }: Pick<ChatCandidate, 'chat_id' | 'chat_type'>): ChannelRef {
  const type = CHAT_TYPES.find((candidate) => candidate.chatType === chat_type);
  return { channelID: chat_id, channelType: type?.channelType ?? CHANNEL_TYPE_GROUP };
}

/** The IM client's channel of a task's origin or source; nothing for a document. */
export function channelOfSource({ source_type, source_id }: SummarySourceRef): ChannelRef | undefined {
  const type = CHAT_TYPES.find((candidate) => candidate.sourceType === source_type);
  return type && { channelID: source_id, channelType: type.channelType };
}

/** A source as the pickers show it; nothing for a document. */
export function chatOfSource({ source_id, source_name, source_type }: SummarySource): ChatCandidate | undefined {
  const type = CHAT_TYPES.find((candidate) => candidate.sourceType === source_type);
  if (!type) return undefined;
  return { chat_id: source_id, name: source_name || source_id, chat_type: type.chatType, member_count: null };
}

export function sourceOfChat({ chat_id, chat_type, name }: ChatCandidate): SummarySource {
  return { source_id: chat_id, source_type: chatTypeToOriginChannelType(chat_type), source_name: name };
}

/** A picker that was opened and closed without a choice changes nothing. */
export function shouldApplySourceSelection(current: readonly unknown[], next: readonly unknown[]): boolean {
  return current.length > 0 || next.length > 0;
}
