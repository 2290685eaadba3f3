import {
  buildMessageMentions,
  isBroadcastSentinelUid,
  MENTION_UID_RENDER_ALL,
  readMessageMention,
} from '@/im/message/mentions';
import { PartType } from '@/im/message/parts';
import { rebaseMentionEntitiesForBlock } from '@/im/message/reedit';
import type { MentionEntity, MessageContent } from '@/imClient/contents';
import type { MentionItem } from '../markdown/segments';

/** The entities that lie wholly inside a text block, counted from its start. `offset` is the block's in the plain text. */
export function blockMentionEntities(content: MessageContent, text: string, offset: number): MentionEntity[] {
  return rebaseMentionEntitiesForBlock(readMessageMention(content), offset, text.length)?.entities ?? [];
}

/** The people that a text block names, in their order, and the broadcasts of the whole message. */
export function getTextBlockMentions(content: MessageContent, text: string, offset: number): MentionItem[] {
  const parts = blockMentionEntities(content, text, offset)
    .filter(({ uid }) => uid === MENTION_UID_RENDER_ALL || !isBroadcastSentinelUid(uid))
    .sort((a, b) => a.offset - b.offset)
    .map(({ uid, offset: start, length }) => ({
      type: PartType.mention,
      text: text.slice(start, start + length),
      data: { uid },
    }))
    .filter((part) => part.text.startsWith('@'));
  return buildMessageMentions(parts, readMessageMention(content), PartType.mention);
}
