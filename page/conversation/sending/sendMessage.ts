/*
 * Sends or resends a message unless its channel has been disbanded. The check comes before the
 * conversation is touched, and a refusal reaches the caller as a rejected promise. A plain text
 * sent to a configured assistant is also counted for analytics.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { t } from '@/framework/text/i18n';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { isConversationDisbanded } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_PERSON, stripSpacePrefix } from '@/imClient/channelIds';
import { type MessageContent, PlainTextContent } from '@/imClient/contents';
import type { Channel, Message } from '@/imClient/records';
import { classifyAssistantIntentText } from './assistantIntent';
import { SendRefusal } from './sendFailure';

/** Resolves once the message shows as waiting. From there the outbox keeps the order, and its row tells of a failure. */
export async function sendMessage(
  conversation: Pick<ConversationVM, 'channel' | 'sendMessage'>,
  content: MessageContent,
  channel = conversation.channel,
): Promise<Message> {
  refuseIfDisbanded(channel);
  const message = await conversation.sendMessage(content, channel);
  // Counted only after the conversation has accepted the message, so a rejected send leaves no
  // event. Resending isn't counted.
  if (content instanceof PlainTextContent && isAssistant(channel)) {
    Zoz.shared.track('zuno_assistant_queried', { intent_tag: classifyAssistantIntentText(content.text) });
  }
  return message;
}

export async function resendMessage(
  conversation: Pick<ConversationVM, 'resendMessage'>,
  message: Message,
): Promise<Message> {
  refuseIfDisbanded(message.channel);
  return conversation.resendMessage(message);
}

/**
 * Throws directly, so a caller can stop before it starts an upload. The translated words are for
 * the user, and the second argument becomes the error's message.
 */
export function refuseIfDisbanded(channel: Channel): void {
  if (isConversationDisbanded(currentImRuntime(), channel)) {
    throw new SendRefusal(t('base.conversation.disband.inputNotice'), 'group disbanded');
  }
}

/**
 * The configured uids are compared with the channel id after its space prefix is stripped.
 */
function isAssistant({ channelID, channelType }: Channel): boolean {
  return (
    channelType === CHANNEL_TYPE_PERSON && ZERuv.remoteConfig.zunoAssistantUids.includes(stripSpacePrefix(channelID))
  );
}
