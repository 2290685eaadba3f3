import type { JSONContent } from '@tiptap/core';
import { validSpans } from '@/im/message/parts';
import type { MentionEntity } from '@/imClient/contents';
import type { Subscriber } from '@/imClient/records';
import type { RichTextClipboardPayload } from '@/messages/clipboard/payload';
import { blockPlainText } from '@/messages/text/richTextContent';
import { SerialQueue } from '../../recovery/serialQueue';
import { standInForPicture } from '../parts/standIn';
import { mentionNode, textToInlineContent } from '../text/inlineNodes';
import { isMentionOfMember } from '../text/memberInfos';
import { imageBlockToPasteFile } from './pastedImage';

export interface PasteTarget {
  members(): readonly Subscriber[];
  insert(nodes: JSONContent[]): void;
  addFiles(files: File[]): Promise<unknown>;
}

/**
 * Rebuilds a copied message at once and whole, so that nobody sends half of it: its pictures have their places before
 * they are there. A file, and a picture that cannot be had, leave their placeholder.
 */
export async function pasteRichText(
  { blocks }: RichTextClipboardPayload,
  target: PasteTarget,
  fetchImage = imageBlockToPasteFile,
): Promise<void> {
  const adding: Promise<unknown>[] = [];
  const fetches = new SerialQueue();
  for (const block of blocks) {
    if (block.type === 'text') target.insert(textWithMentions(block.text, block.mentions ?? [], target.members()));
    else if (block.type === 'image') {
      const arrival = fetches.enqueue(() => fetchImage(block));
      adding.push(target.addFiles([standInForPicture(block.name, arrival)]));
    } else target.insert(textToInlineContent(blockPlainText(block)));
  }
  await Promise.all(adding);
}

/** A mention survives only when it names a member here by one of their names; a broadcast never does. */
function textWithMentions(text: string, mentions: readonly MentionEntity[], members: readonly Subscriber[]) {
  const nodes: JSONContent[] = [];
  let cursor = 0;
  for (const { uid, offset, length } of validSpans(text, mentions)) {
    const shown = text.slice(offset, offset + length);
    const label = shown.slice(1);
    const isReal = shown.startsWith('@') && isMentionOfMember(uid, label, members);
    nodes.push(...textToInlineContent(text.slice(cursor, offset)));
    nodes.push(...(isReal ? [mentionNode(uid, label)] : textToInlineContent(shown)));
    cursor = offset + length;
  }
  return [...nodes, ...textToInlineContent(text.slice(cursor))];
}
