// A copied rich text carries its blocks in an attribute of its HTML, so that our own composer can rebuild it.

import { readMessageMention } from '@/im/message/mentions';
import { rebaseMentionEntitiesForBlock } from '@/im/message/reedit';
import type { MentionEntity } from '@/imClient/contents';
import { finiteNumberOf } from '@/imClient/contents';
import { parseForeignJson } from '@/imClient/foreignJson';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { optionalTextOf, recordOf, recordsOf } from '../payload';
import { locateBlocks, RichTextBlockType, type RichTextContent } from '../text/richTextContent';

export const ZUNO_RICHTEXT_CLIPBOARD_ATTR = 'data-zuno-richtext';

const MAX_BLOCKS = 100;
const MAX_TEXT_LENGTH = 20_000;
const MAX_IMAGES = 20;
const MAX_IMAGE_URL_LENGTH = 4096;
/**
 * Checked before decoding, so an oversized marker costs no parsing; it allows about 192,000 bytes
 * of JSON.
 */
const MAX_ENCODED_PAYLOAD_LENGTH = 256_000;

/**
 * The lookbehind keeps longer attribute names that end in ours from matching. Each way of quoting
 * has its own group, and just one of them is filled.
 */
const MARKER = new RegExp(
  `(?<=^|[\\s<])${ZUNO_RICHTEXT_CLIPBOARD_ATTR}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s"'=<>\`]+))`,
  'i',
);

/** Its offset counts from the start of its block. */
export type RichTextClipboardMention = MentionEntity;

export type RichTextClipboardBlock =
  | { type: 'text'; text: string; mentions?: RichTextClipboardMention[] }
  | { type: 'image'; url: string; width?: number; height?: number; size?: number; name?: string; mime?: string }
  | { type: 'file'; name?: string };

export interface RichTextClipboardPayload {
  version: 1;
  blocks: RichTextClipboardBlock[];
  plain?: string;
}

/**
 * Reduces each block to the fields that a paste can use. An image without an address and without
 * text is left out, and a block of an unknown type survives as text if it has any.
 */
export function buildZunoRichTextClipboardPayload(content: RichTextContent): RichTextClipboardPayload {
  const mention = readMessageMention(content);
  const blocks = locateBlocks(content.content).flatMap(({ block, offset }): RichTextClipboardBlock[] => {
    const { type, text = '', url, width, height, size, name, mime } = block;
    if (type === RichTextBlockType.image && url) return [{ type, url, width, height, size, name, mime }];
    if (type === RichTextBlockType.file) return [{ type, name }];
    if (type !== RichTextBlockType.text && !text) return [];
    // Mentions count from the start of the whole text, but the payload wants them from the start
    // of each block.
    return [textBlock(text, rebaseMentionEntitiesForBlock(mention, offset, text.length)?.entities ?? [])];
  });
  return { version: 1, blocks: blocks.slice(0, MAX_BLOCKS), plain: content.plain || undefined };
}

function textBlock(text: string, entities: MentionEntity[]): RichTextClipboardBlock {
  // Picks out the three fields by name, so nothing else that an entity carries reaches the
  // clipboard.
  const mentions = entities.map(({ uid, offset, length }) => ({ uid, offset, length }));
  return { type: 'text', text, ...(mentions.length > 0 && { mentions }) };
}

export function encodeZunoRichTextClipboardPayload(payload: RichTextClipboardPayload): string {
  // `btoa` takes only characters up to 255, so the text is turned into UTF-8 bytes first. The
  // reader undoes the steps in reverse order.
  const bytes = new TextEncoder().encode(JSON.stringify(payload));
  const base64 = btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
  // The URL-safe alphabet needs no escaping within an attribute, and it is all that the reader
  // accepts.
  return base64.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}

/** Any page can put such HTML on the clipboard, so every field is checked and every size bounded. */
export function extractZunoRichTextClipboardPayloadFromHtml(html: string): RichTextClipboardPayload | undefined {
  // Groups that took no part are undefined, and `join` writes them as nothing, which leaves the
  // value of the one that matched.
  const marker = MARKER.exec(html)?.slice(1).join('') ?? '';
  if (marker.length > MAX_ENCODED_PAYLOAD_LENGTH || !/^[\w-]+$/.test(marker)) return undefined;
  try {
    // `atob` does without the padding that was cut off. It throws on an impossible length, and the
    // catch turns that into undefined, as it does for broken JSON.
    const bytes = Uint8Array.from(atob(marker.replaceAll('-', '+').replaceAll('_', '/')), (byte) => byte.charCodeAt(0));
    return normalizePayload(parseForeignJson(new TextDecoder().decode(bytes)));
  } catch {
    return undefined;
  }
}

function normalizePayload(value: unknown): RichTextClipboardPayload | undefined {
  // The envelope must be exact, while a bad block inside it is merely skipped.
  if (!isJsonObject(value) || value.version !== 1 || !Array.isArray(value.blocks)) return undefined;
  const blocks: RichTextClipboardBlock[] = [];
  // Shared by all text blocks: after one of 19,995 characters, the next is cut to 5.
  let textBudget = MAX_TEXT_LENGTH;
  let images = 0;

  for (const block of value.blocks.slice(0, MAX_BLOCKS).map(recordOf)) {
    const [text, url, name] = [block.text, block.url, block.name].map(optionalTextOf);
    if (block.type === 'text' && text) {
      // Ends the whole reading, not just this block, so no later image or file appears to follow
      // directly on text that was cut short.
      if (textBudget === 0) break;
      const kept = text.slice(0, textBudget);
      textBudget -= kept.length;
      blocks.push(
        textBlock(
          kept,
          recordsOf(block.mentions).flatMap((each) => normalizeMention(each, kept.length) ?? []),
        ),
      );
    } else if (block.type === 'image' && url && images++ < MAX_IMAGES) {
      // Counted only for images with an address, so those without one don't use up the allowance.
      const [width, height, size] = [block.width, block.height, block.size].map(finiteNumberOf);
      const mime = optionalTextOf(block.mime);
      blocks.push({ type: 'image', url: url.slice(0, MAX_IMAGE_URL_LENGTH), width, height, size, name, mime });
    } else if (block.type === 'file') {
      blocks.push({ type: 'file', name });
    }
  }
  return { version: 1, blocks, plain: optionalTextOf(value.plain) };
}

/**
 * Here `textLength` is the length after cutting, so a mention that reaches into the lost part is
 * dropped rather than shortened.
 */
function normalizeMention(mention: JsonObject, textLength: number): RichTextClipboardMention | undefined {
  const uid = optionalTextOf(mention.uid);
  const offset = Math.floor(finiteNumberOf(mention.offset) ?? -1);
  const length = Math.floor(finiteNumberOf(mention.length) ?? 0);
  const fits = offset >= 0 && length >= 1 && offset + length <= textLength;
  return uid !== undefined && fits ? { uid, offset, length } : undefined;
}
