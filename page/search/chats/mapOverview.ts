/*
 * Turns the service's untyped answer about conversations with hits into summaries that the panel
 * can list. The answer is read field by field, and a group without a usable id or type is left out
 * instead of failing the whole list. What a conversation is called and whose picture it shows
 * depends on its type: thread, direct chat or other. Preview hits are mapped with the conversation
 * as context, since they may not name it themselves.
 */
import { personName } from '@/im/channels/channelName';
import {
  CHANNEL_TYPE_GROUP,
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  stripSpacePrefix,
} from '@/imClient/channelIds';
import { finiteNumberOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { amountOf, recordOf, recordsOf } from '@/messages/payload';
import { conversationKey } from '../global/filters/globalFilterRules';
import type { GetSender } from '../service/dataSources';
import { type MappingContext, mapCombinedHit, mapMessageHit } from '../service/mapHits';
import type { SearchItem } from '../service/searchRecords';

/** A conversation that holds hits. */
export interface ConversationSummary extends MappingContext {
  /**
   * Identifies the conversation from one overview to the next, while the object itself is replaced
   * by each answer.
   */
  key: string;
  name: string;
  /** Of a thread: the name of its group. */
  subtitle?: string;
  /** Whose picture stands for it. */
  pictured: ChannelRef;
  /**
   * Counts all hits, so it may exceed the length of the preview.
   */
  matchCount: number;
  preview: SearchItem[];
}

export interface OverviewAnswer {
  /** The number of the request, if the service echoes it. */
  sequence?: number;
  conversations: ConversationSummary[];
  /** The service holds more than it has sent. */
  isTruncated: boolean;
}

export function mapOverviewResponse(response: unknown, getSender: GetSender): OverviewAnswer {
  const { data, pagination } = recordOf(response);
  const { sequence, groups } = recordOf(data);
  return {
    sequence: finiteNumberOf(sequence),
    conversations: recordsOf(groups).flatMap((group) => mapConversation(group, getSender) ?? []),
    isTruncated: Boolean(recordOf(pagination).has_more),
  };
}

function mapConversation(group: JsonObject, getSender: GetSender): ConversationSummary | undefined {
  const channelId = textOf(group.channel_id);
  const channelType = finiteNumberOf(group.channel_type);
  // A type of 0 is a valid number, so only undefined is refused, whereas an empty id counts as
  // missing.
  if (!channelId || channelType === undefined) return undefined;
  const channel = { channelId, channelType };
  return {
    ...channel,
    ...conversationPresentation(group, channel, getSender),
    key: conversationKey(channel),
    matchCount: amountOf(group.match_count),
    preview: recordsOf(group.preview).flatMap((hit) => mapPreviewHit(hit, channel) ?? []),
  };
}

function conversationPresentation(group: JsonObject, { channelId, channelType }: MappingContext, getSender: GetSender) {
  const groupName = textOf(group.group_name);
  const own = { channelID: channelId, channelType };
  if (channelType === CHANNEL_TYPE_THREAD) {
    // A thread shows the picture of its parent group. If the answer doesn't name that group, the
    // thread stands for itself.
    const parent = textOf(group.parent_group_no);
    const pictured = parent ? { channelID: parent, channelType: CHANNEL_TYPE_GROUP } : own;
    return { name: textOf(group.thread_name) || channelId, subtitle: groupName || undefined, pictured };
  }
  if (channelType !== CHANNEL_TYPE_PERSON) return { name: groupName || channelId, pictured: own };
  // The group name goes first in a direct chat too, then the name known for the uid. With neither
  // prefix nor group name, "bo" is looked up through getSender.
  const uid = stripSpacePrefix(channelId);
  return { name: personName(uid, groupName || getSender(uid).name), pictured: own };
}

/** A preview hit is a combined one or a bare message, and need not name its conversation. */
function mapPreviewHit(hit: JsonObject, conversation: MappingContext): SearchItem | undefined {
  // Either an id as text or a sequence number is enough, so a hit with just message_seq 4 is kept
  // and an empty object is dropped. The combined form is tried first.
  const isMessage = typeof hit.message_id === 'string' || typeof hit.message_seq === 'number';
  return mapCombinedHit(hit, conversation) ?? (isMessage ? mapMessageHit(hit, conversation) : undefined);
}
