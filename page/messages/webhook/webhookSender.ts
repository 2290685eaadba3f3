import { type MessageContent, nameOf, textOf } from '@/imClient/contents';
import { recordOf } from '../payload';

const INCOMING_WEBHOOK_UID_PREFIX = 'iwh_';

/** What the service writes into each message that an incoming webhook delivers. */
interface WebhookSender {
  kind: 'webhook';
  name?: unknown;
  avatar?: unknown;
}

/** No user stands behind such a uid: it has no profile, and no information to fetch. */
export function isIncomingWebhookSender(uid: string | undefined): boolean {
  return uid?.startsWith(INCOMING_WEBHOOK_UID_PREFIX) ?? false;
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
