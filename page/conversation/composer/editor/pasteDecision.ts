import {
  extractZunoRichTextClipboardPayloadFromHtml,
  type RichTextClipboardPayload,
} from '@/messages/clipboard/payload';
import { pastedLines } from './pastedLines';
import { detectPastedSecret } from './secretGuard';

interface ClipboardSnapshot {
  plainText: string;
  html: string;
  files: File[];
}

type PasteDecision =
  | { kind: 'block-secret'; value: string }
  | { kind: 'zuno-rich-text'; payload: RichTextClipboardPayload }
  | { kind: 'files'; files: File[] }
  | { kind: 'plain-text'; text: string }
  | { kind: 'html'; html: string }
  | { kind: 'default' };

export function snapshotComposerClipboard(data: DataTransfer): ClipboardSnapshot {
  const files = data.files.length > 0 ? [...data.files] : [...data.items].flatMap((item) => item.getAsFile() ?? []);
  return { plainText: data.getData('text/plain'), html: data.getData('text/html'), files };
}

export function decideComposerPaste({ plainText, html, files }: ClipboardSnapshot): PasteDecision {
  const payload = extractZunoRichTextClipboardPayloadFromHtml(html);
  const visibleText = pastedLines(html)
    .map(({ textContent }) => textContent)
    .join('\n');

  const value = [plainText, visibleText, ...(payload ? textsOf(payload) : [])].map(detectPastedSecret).find(Boolean);
  if (value) return { kind: 'block-secret', value };
  if (payload) return { kind: 'zuno-rich-text', payload };
  // A browser copies a picture as a file together with its element; a spreadsheet its cells together with a picture.
  const isFilesAlone = !visibleText.trim() && (!plainText.trim() || namesFiles(plainText, files));
  if (files.length > 0 && isFilesAlone) return { kind: 'files', files };
  return lacksItsBox(html, visibleText, plainText) ? decideWithoutBox(html, plainText) : { kind: 'default' };
}

/** What says itself where its lines end */
const LAID_OUT = /<(?:div|h\d|li|p|pre|t[dr])\b|display:(?!\s*inline\s*[;"])/i;

/**
 * Whoever selects lines within a box that its page lays out, as code often is, copies them without that box. Then only the
 * plain text still has the line breaks.
 */
function lacksItsBox(html: string, visibleText: string, plainText: string): boolean {
  const isSplit = plainText.trim().includes('\n') && plainText.replace(/\r?\n/g, '') === visibleText;
  return isSplit && !LAID_OUT.test(html);
}

/** As code does. */
const KEEPS_BLANKS = /white-space(?:-collapse)?:\s*(?:pre(?!-line)|break-spaces)/i;
/** Any piece of it. In a sentence a link stands behind words. */
const BEGINS_WITH_LINK = /(?:^|>)\s*<a\b/i;
const PRICE = /^\p{Sc}?\s*\d+(?:\s*[.,]\s*\d+)*\s*\p{Sc}?$/u;

/** Unless they are code, a linked title and its number are no lines but a row, and the parts of a price one word. */
function decideWithoutBox(html: string, plainText: string): PasteDecision {
  if (!KEEPS_BLANKS.test(html)) {
    if (PRICE.test(plainText.trim())) return { kind: 'default' };
    if (BEGINS_WITH_LINK.test(html)) return { kind: 'html', html: `<div style="display: flex">${html}</div>` };
  }
  return { kind: 'plain-text', text: plainText };
}

/** File managers add the names or paths of the files that were copied, one in each line. */
function namesFiles(text: string, files: readonly File[]): boolean {
  const lines = text.trim().split(/\r\n?|\n/);
  return lines.every((line) => files.some(({ name }) => line.split(/[\\/]/).at(-1) === name));
}

function textsOf({ plain = '', blocks }: RichTextClipboardPayload): string[] {
  const texts = blocks.map((block) =>
    block.type === 'text' ? block.text : ` ${block.type === 'file' ? (block.name ?? '') : ''} `,
  );
  return [plain, texts.join('')];
}
