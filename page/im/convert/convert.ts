/*
 * Reshapes the service's conversations, messages and reminders into the records that the IM client
 * works with. Converting a conversation also converts its newest message, the last message of its
 * space and its extra, where the service sent them. The runtime supplies the content registry and
 * the viewer's uid; it is handed down, so that nested messages are decoded with the same one.
 */
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { decodeMessage, decodeMessageExtra } from '@/imClient/decodeRecords';
import type { WireMessage, WireMessageExtra } from '@/imClient/frames';
import {
  Channel,
  type ConversationExtra,
  ImConversation,
  type Message,
  type MessageExtra,
  type Reminder,
} from '@/imClient/records';
import { normalizeMessageReactions } from '../reactions/reactionRecords';
import { groupToChannelInfo, userToChannelInfo } from './channelInfos';
import { applyMsgLevelExternalFieldsWithFallback } from './senderSpace';
import type { ServerConversation, ServerConversationExtra, ServerReminder } from './serverRecords';

/**
 * The first entry of `recents` counts as the newest; without one, `lastMessage` is undefined. An
 * empty space id becomes undefined, but a `space_unread` of 0 stays 0: only null or a missing
 * value turns into undefined.
 */
function toConversation(json: ServerConversation, im = currentImRuntime()): ImConversation {
  const conversation = new ImConversation(im, new Channel(json.channel_id, json.channel_type));
  const [newest] = json.recents ?? [];
  conversation.unread = json.unread ?? 0;
  conversation.timestamp = json.timestamp ?? 0;
  conversation.lastMessage = newest && toMessage(newest, im);
  conversation.extra = {
    top: json.stick,
    categoryId: json.category_id ?? null,
    categorySort: json.category_sort ?? 0,
    spaceId: json.space_id || undefined,
    mySourceSpaceId: json.my_source_space_id || undefined,
    spaceUnread: json.space_unread ?? undefined,
    spaceLastMessage: json.space_last_message ? toMessage(json.space_last_message, im) : undefined,
  };
  if (json.extra) conversation.remoteExtra = toConversationExtra(conversation.channel, json.extra);
  return conversation;
}

/**
 * The sender space step comes last, since it takes sender and channel from the decoded record to
 * look up a missing home space.
 */
function toMessage(json: WireMessage, im = currentImRuntime()): Message {
  const message = decodeMessage(json, im.contents, im.config.uid);
  message.zunoReactions = normalizeMessageReactions(json.reactions);
  applyMsgLevelExternalFieldsWithFallback(message, json, im);
  return message;
}

function toMessageExtra(json: WireMessageExtra, im = currentImRuntime()): MessageExtra {
  return decodeMessageExtra(json, im.contents);
}

/**
 * A missing `done` becomes false, so `selectDoneReminderIDs` still treats the reminder as open.
 */
function toReminder(json: ServerReminder): Reminder {
  return {
    reminderID: json.id,
    channel: new Channel(json.channel_id, json.channel_type),
    messageID: json.message_id,
    messageSeq: json.message_seq,
    reminderType: json.reminder_type,
    text: json.text,
    data: json.data,
    isLocate: json.is_locate === 1,
    version: json.version,
    done: json.done === 1,
  };
}

/**
 * The JSON names no channel, so the caller passes the one it belongs to.
 */
function toConversationExtra(channel: Channel, json: ServerConversationExtra): ConversationExtra {
  return {
    channel,
    browseTo: json.browse_to ?? 0,
    keepMessageSeq: json.keep_message_seq ?? 0,
    keepOffsetY: json.keep_offset_y ?? 0,
    draft: json.draft ?? '',
    version: json.version ?? 0,
  };
}

/** Turns the service's REST records into those of the IM client. */
export const Convert = {
  toConversation,
  toMessage,
  toMessageExtra,
  toReminder,
  toConversationExtra,
  userToChannelInfo,
  groupToChannelInfo,
  // Encodes as UTF-8, so the result can be longer than the text: 'é' gives two bytes.
  stringToUint8Array: (text: string): Uint8Array => new TextEncoder().encode(text),
};
