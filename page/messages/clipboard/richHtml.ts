/*
 * Turns a rich text message into one HTML string for the clipboard. The blocks travel twice:
 * encoded in an attribute of the wrapper, and inside it as pictures or escaped text, in their
 * order.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { isSafeUrl } from '@/framework/format/security';
import {
  blockPlainText,
  type RichTextBlock,
  RichTextBlockType,
  type RichTextContent,
  RichTextImagePlaceholder,
} from '../text/richTextContent';
import {
  buildZunoRichTextClipboardPayload,
  encodeZunoRichTextClipboardPayload,
  ZUNO_RICHTEXT_CLIPBOARD_ATTR,
} from './payload';

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** What other programs paste as text with pictures, and our own composer as the message's blocks. */
export function buildRichTextHtml(content: RichTextContent): string {
  const payload = encodeZunoRichTextClipboardPayload(buildZunoRichTextClipboardPayload(content));
  return `<div ${ZUNO_RICHTEXT_CLIPBOARD_ATTR}="${payload}">${content.content.map(richTextBlockToHtml).join('')}</div>`;
}

function richTextBlockToHtml(block: RichTextBlock): string {
  const { type, url, name } = block;
  const address = type === RichTextBlockType.image && url ? ZERuv.dataSource.commonDataSource.getImageURL(url) : '';
  // Whatever has no picture address that passes the check is written as its text. Escaping must
  // come before the line breaks, or their tags would be escaped too and be read as words.
  if (!isSafeUrl(address)) return escapeHtml(blockPlainText(block)).replaceAll('\n', '<br>');
  return `<img src="${escapeHtml(address)}" alt="${escapeHtml(name || RichTextImagePlaceholder)}" />`;
}

function escapeHtml(text: string): string {
  // One pass over the text, so the ampersand of an entity just put in isn't escaped again.
  return text.replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);
}
