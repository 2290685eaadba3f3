/*
 * Condenses a message, its channel and the given member list into one flat record of facts for
 * analytics, and sends or stores nothing itself. Facts about the reply and the mentioned bots are
 * spread in only when they apply, so their keys are absent otherwise.
 */
import { type MessageContent, PlainTextContent } from '@/imClient/contents';
import type { Channel, Subscriber } from '@/imClient/records';
import { readMentionFlags } from '../../message/mentions';
import type { ImScope } from '../../model/imScope';
import { SYSTEM_BOTS } from '../../model/roles';
import {
  isBotfatherChannelID,
  matchBotfatherCommandEvent,
  matchesCommandPrefix,
} from '../../services/botfatherCommands';
import { isAttachmentContentType, isMessageAuthorAi } from '../../services/messageClasses';
import type { SendIntent } from '../../services/sendAnalytics';

/** What a message was about, for the report that follows its acknowledgement. */
export function buildSendIntent(
  content: MessageContent,
  channel: Channel,
  members: readonly Subscriber[],
  { im, uid }: ImScope,
): SendIntent {
  const { reply, mention } = content;
  // A mentioned uid that is missing from the given members is dropped, even if it belongs to a
  // bot. With an empty list the report therefore has no `mentionedBots`.
  const bots = (mention?.uids ?? []).filter((id) => members.find((member) => member.uid === id)?.orgData?.robot === 1);
  return {
    channelId: channel.channelID,
    channelType: channel.channelType,
    userId: uid || undefined,
    hasAttachment: isAttachmentContentType(content.contentType),
    mentionAis: Boolean(readMentionFlags(content)?.ais),
    isReply: reply !== undefined,
    ...(reply && { messageId: reply.messageID, isReplyToAi: isMessageAuthorAi(reply.fromUID, im) }),
    ...(bots.length > 0 && {
      mentionedBots: bots.map((id) => ({ id, type: SYSTEM_BOTS.has(id) ? 'system' : 'custom' })),
    }),
    ...botfatherCommandOf(content, channel),
  };
}

function botfatherCommandOf(content: MessageContent, { channelID }: Channel): Partial<SendIntent> {
  if (!isBotfatherChannelID(channelID) || !(content instanceof PlainTextContent)) return {};
  const text = content.text.trim();
  // This goes first, so that "/newbot" is reported as the start of a bot and not also as a command
  // event.
  if (matchesCommandPrefix(text, '/newbot')) return { botCreateEntry: 'botfather_im' };
  return { botCommandEvent: matchBotfatherCommandEvent(text) };
}
