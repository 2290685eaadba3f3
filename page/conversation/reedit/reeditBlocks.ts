/*
 * Turns a message into the blocks a composer can take back: inline content with mentions, pictures
 * and files. The class of the effective content decides the way. Plain text gives at most one
 * block, while rich text is walked block by block with the message's mention record cut to fit
 * each text. A lone picture or file needs a remote address, and without one, as for other kinds of
 * content, the list is empty.
 */
import type { JSONContent } from '@tiptap/core';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import { readMentionFlags, readMessageMention } from '@/im/message/mentions';
import type { MessageWrap } from '@/im/message/messageWrap';
import { rebaseMentionEntitiesForBlock } from '@/im/message/reedit';
import { PlainTextContent } from '@/imClient/contents';
import { FileContent } from '@/messages/files/fileContent';
import { ImageContent } from '@/messages/images/imageContent';
import {
  blockPlainText,
  locateBlocks,
  type RichTextBlock,
  RichTextBlockType,
  RichTextContent,
} from '@/messages/text/richTextContent';
import { textToInlineContent } from '../composer/text/inlineNodes';
import { buildInlineContent, inlineContentOfParts } from './mentionNodes';

export interface FileBlock {
  type: 'file';
  url: string;
  name: string;
  size?: number;
  mime?: string;
}

export type ReeditableBlock =
  { type: 'content'; content: JSONContent[] } | { type: 'image'; url: string; name?: string } | FileBlock;

/** What of a message can go back into the composer, in its order. */
export function getReeditableMessageBlocks(message: MessageWrap): ReeditableBlock[] {
  const content = getEffectiveContent(message.message);
  if (content instanceof PlainTextContent) return textBlocksOf(message, content);
  if (content instanceof RichTextContent) return richTextBlocksOf(content);
  if (content instanceof ImageContent && content.remoteUrl) {
    return [{ type: 'image', url: content.remoteUrl, name: content.name || 'image.png' }];
  }
  return content instanceof FileContent && content.remoteUrl ? [fileBlockOf(content.remoteUrl, content)] : [];
}

function textBlocksOf({ parts, message }: MessageWrap, content: PlainTextContent): ReeditableBlock[] {
  // An unmasked text wins even when it is empty, since only null and undefined fall through to the
  // shown text.
  const text = content.unmaskedText ?? content.text;
  if (!text.trim()) return [];
  // An edit says nothing of whom the message has alerted.
  const mention = readMessageMention(content) ?? readMentionFlags(message.content);
  // The parts are those of what was shown, which may have been masked or edited.
  const partsFit = parts.map((part) => part.text).join('') === text;
  // Parts are used only when they join to exactly this text. Those of "so ***" don't fit the
  // unmasked "so bad", so there the mentions are found from the text and its record instead.
  return [
    { type: 'content', content: partsFit ? inlineContentOfParts(parts, mention) : buildInlineContent(text, mention) },
  ];
}

function richTextBlocksOf(content: RichTextContent): ReeditableBlock[] {
  const mention = readMessageMention(content);
  // Offsets count through the whole message and are fixed before anything is dropped, so a skipped
  // picture or blank text doesn't move the mentions behind it.
  return locateBlocks(content.content).flatMap(({ block, offset }): ReeditableBlock | [] => {
    const { type, url, name, text = '' } = block;
    if (type === RichTextBlockType.image) return url ? { type, url, name } : [];
    if (type === RichTextBlockType.file) {
      // A file without an address can't be fetched again, so only its words come back.
      return url ? fileBlockOf(url, block) : { type: 'content', content: textToInlineContent(blockPlainText(block)) };
    }
    // An entity at 7 in a block that starts at 6 has to become 1, because buildInlineContent
    // slices this block's text alone.
    const own = rebaseMentionEntitiesForBlock(mention, offset, text.length);
    return text.trim() ? { type: 'content', content: buildInlineContent(text, own) } : [];
  });
}

function fileBlockOf(url: string, file: Pick<RichTextBlock, 'name' | 'size' | 'mime' | 'extension'>): FileBlock {
  const { name, size, mime, extension } = file;
  // Empty strings count as missing here. With no mime, the extension "pdf" gives
  // "application/pdf".
  return { type: 'file', url, name: name || 'file', size, mime: mime || (extension && `application/${extension}`) };
}
