import type { Message } from '@/imClient/records';

let anonymousCount = 0;

/** The same message always gets the same tag; one that cannot be recognised again gets a tag of its own. */
export function getMessageTag({ messageID, clientMsgNo, messageSeq, channel }: Message): string {
  const id = messageID || clientMsgNo;
  if (id) return `message-${id}`;
  const place = messageSeq > 0 ? messageSeq : `anon-${Date.now()}-${++anonymousCount}`;
  return `message-${channel.channelType}-${channel.channelID}-${place}`;
}
