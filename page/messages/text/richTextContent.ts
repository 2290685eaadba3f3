import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { finiteNumberOf, MessageContent, nameOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { optionalTextOf, recordOf } from '../payload';

export const RichTextBlockType = { text: 'text', image: 'image', file: 'file' } as const;

/** Mention offsets count them, so they are the same in every language. */
export const RichTextImagePlaceholder = '[图片]';
export const RichTextFilePlaceholder = '[文件]';

export interface RichTextBlock {
  /** One of `RichTextBlockType`, or a kind that only a newer client knows. */
  type?: string;
  text?: string;
  url?: string;
  width?: number;
  height?: number;
  size?: number;
  name?: string;
  extension?: string;
  mime?: string;
  caption?: string;
}

/** Texts, images and files in one message. */
export class RichTextContent extends MessageContent {
  content: RichTextBlock[] = [];
  plain = '';

  override get contentType(): number {
    return MessageContentTypeConst.richText;
  }

  /** The plain text has the placeholders of the wire, in Chinese. These are the reader's. */
  override get conversationDigest(): string {
    const shown = this.content.map(blockDigest).join('');
    return [shown, this.plain].find((text) => text.trim()) ?? t('base.message.digest.richText');
  }

  override encodeJSON(): JsonObject {
    return { content: this.content, plain: this.plain };
  }

  override decodeJSON({ content, plain }: JsonObject): void {
    if (Array.isArray(content)) this.content = content.map((block) => decodeBlock(recordOf(block)));
    else this.content = textOf(content) ? [makeTextBlock(textOf(content))] : [];
    this.plain = textOf(plain).trim() ? textOf(plain) : buildRichTextPlain(this.content);
  }
}

export function decodeBlock(json: JsonObject): RichTextBlock {
  return {
    type: optionalTextOf(json.type),
    text: optionalTextOf(json.text),
    url: optionalTextOf(json.url),
    width: finiteNumberOf(json.width),
    height: finiteNumberOf(json.height),
    size: finiteNumberOf(json.size),
    name: nameOf(json.name) || undefined,
    extension: optionalTextOf(json.extension),
    mime: optionalTextOf(json.mime),
    caption: optionalTextOf(json.caption),
  };
}

export function createRichTextContent(blocks: RichTextBlock[]): RichTextContent {
  return Object.assign(new RichTextContent(), { content: blocks, plain: buildRichTextPlain(blocks) });
}

export function makeTextBlock(text: string): RichTextBlock {
  return { type: RichTextBlockType.text, text };
}

export function makeImageBlock(
  image: Pick<RichTextBlock, 'url' | 'width' | 'height' | 'size' | 'name'>,
): RichTextBlock {
  const { url, width, height, size = 0, name } = image;
  return { type: RichTextBlockType.image, url, width, height, ...(size > 0 && { size }), ...(name && { name }) };
}

/** What stands for a block in the message's plain text. */
export function blockPlainText({ type, text = '', name }: RichTextBlock): string {
  if (type === RichTextBlockType.image) return RichTextImagePlaceholder;
  if (type === RichTextBlockType.file) return name ? `${RichTextFilePlaceholder} ${name}` : RichTextFilePlaceholder;
  return text;
}

function blockDigest(block: RichTextBlock): string {
  if (block.type === RichTextBlockType.image) return t('base.message.digest.image');
  if (block.type !== RichTextBlockType.file) return blockPlainText(block);
  return [t('base.message.digest.file'), block.name, block.caption].filter(Boolean).join(' ');
}

export function buildRichTextPlain(blocks: readonly RichTextBlock[]): string {
  return blocks.map(blockPlainText).join('');
}

/** Each block with its place in the list and in the plain text, which the offsets of mentions count in. */
export function locateBlocks(
  blocks: readonly RichTextBlock[],
): { block: RichTextBlock; index: number; offset: number }[] {
  let end = 0;
  return blocks.map((block, index) => {
    const offset = end;
    end += blockPlainText(block).length;
    return { block, index, offset };
  });
}
