import { isIncomingWebhookSender } from '@/im/channels/incomingWebhook';
import { CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { type MessageContent, nameOf, textOf } from '@/imClient/contents';
import { recordOf } from '../payload';

/** What the service writes into each message that an incoming webhook delivers. */
interface WebhookSender {
  kind: 'webhook';
  name?: unknown;
  avatar?: unknown;
}

/** The channel of whoever sent something, whose information names them. */
export function personSending(uid: string): ChannelRef | undefined {
  return isIncomingWebhookSender(uid) ? undefined : { channelID: uid, channelType: CHANNEL_TYPE_PERSON };
}

/** The uid decides, which the server vouches for; anybody could write such a record into a payload. */
export function webhookFromOfMessage(message: { fromUID: string; content: MessageContent }): WebhookSender | undefined {
  if (!isIncomingWebhookSender(message.fromUID)) return undefined;
  const from = recordOf(message.content.contentObj?.from);
  return { ...(from.kind === 'webhook' && from), kind: 'webhook' };
}

export function resolveWebhookRowDisplay({ name, avatar }: WebhookSender): { senderName: string; avatarUrl: string } {
  return { senderName: nameOf(name), avatarUrl: textOf(avatar) };
}

/** Nothing for a message of anybody else. */
export function webhookNameOf(message: Parameters<typeof webhookFromOfMessage>[0]): string | undefined {
  const webhook = webhookFromOfMessage(message);
  return webhook && resolveWebhookRowDisplay(webhook).senderName;
}
