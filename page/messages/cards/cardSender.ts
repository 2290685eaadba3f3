/*
 * Sorts a card's sender by uid and cached information, then reduces the class to yes or no. A
 * pending sender gets the same no as a human until the information arrives.
 */
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { isIncomingWebhookSender } from '@/im/channels/incomingWebhook';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';

export type CardSenderClass = 'webhook' | 'bot' | 'human' | 'pending';

/** From the cache only. Who gets "pending" asks again when the sender's information has arrived. */
export function classifyCardSender(uid: string): CardSenderClass {
  if (isIncomingWebhookSender(uid)) return 'webhook';
  // An empty uid has no information to wait for, so it must not stay pending.
  if (!uid) return 'human';
  const info = getCurrentImChannelInfo(new Channel(uid, CHANNEL_TYPE_PERSON));
  if (!info) return 'pending';
  return info.orgData.robot === 1 ? 'bot' : 'human';
}

export function isTrustedCardSender(sender: CardSenderClass): boolean {
  return sender === 'webhook' || sender === 'bot';
}
