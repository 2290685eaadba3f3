import { buildMessageMentions, isBroadcastSentinelUid, MENTION_UID_RENDER_ALL } from '@/im/message/mentions';
import { PartType, validSpans } from '@/im/message/parts';
import { rebaseMentionEntitiesForBlock } from '@/im/message/reedit';
import type { Mention } from '@/imClient/contents';
import type { MentionItem } from '../markdown/segments';

/** The people that a text block names, in their order, and the broadcasts of the whole message. */
export function getTextBlockMentions(mention: Mention | undefined, text: string, offset: number): MentionItem[] {
  const named = rebaseMentionEntitiesForBlock(mention, offset, text.length)?.entities?.filter(
    (entity) =>
      text[entity.offset] === '@' && (entity.uid === MENTION_UID_RENDER_ALL || !isBroadcastSentinelUid(entity.uid)),
  );
  // Twenty thousand names that lie within each other would fill the memory.
  const parts = validSpans(text, named ?? []).map(({ uid, offset: start, length }) => ({
    type: PartType.mention,
    text: text.slice(start, start + length),
    data: { uid },
  }));
  return buildMessageMentions(parts, mention, PartType.mention);
}
