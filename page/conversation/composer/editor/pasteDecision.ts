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
  const visibleText = textOfLines(html);

  const value = [plainText, visibleText, ...(payload ? textsOf(payload) : [])].map(detectPastedSecret).find(Boolean);
  if (value) return { kind: 'block-secret', value };
  if (payload) return { kind: 'zuno-rich-text', payload };
  // A browser copies a picture as a file together with its element; a spreadsheet its cells together with a picture.
  const isFilesAlone = !visibleText.trim() && (!plainText.trim() || namesFiles(plainText, files));
  if (files.length > 0 && isFilesAlone) return { kind: 'files', files };
  return decideLines(html, visibleText, plainText);
}

const textOfLines = (html: string): string =>
  pastedLines(html)
    .map(({ textContent }) => textContent)
    .join('\n')
    .trimEnd();

/** What says itself where its lines end */
const LAID_OUT = /<(?:div|h\d|li|p|pre|t[dr])\b|display:(?!\s*inline\s*[;"])/i;

/** As code does. */
const KEEPS_BLANKS = /white-space(?:-collapse)?:\s*(?:pre(?!-line)|break-spaces)/i;
/** Its parts are one word. */
const PRICE = /^\p{Sc}?\s*\d+(?:\s*[.,]\s*\d+)*\s*\p{Sc}?$/u;

/**
 * Whoever selects lines within a box that its page lays out, as menus and code often are, copies them without that box. Then
 * only the plain text still has the line breaks. If each piece is one of its lines, they keep their links.
 */
function decideLines(html: string, visibleText: string, plainText: string): PasteDecision {
  const text = plainText
    .replaceAll('\r', '')
    .trimEnd()
    .replace(/^\s*\n/, '');
  const lacksItsBox = text.includes('\n') && !visibleText.includes('\n') && !LAID_OUT.test(html);
  if (!lacksItsBox || (PRICE.test(text) && !KEEPS_BLANKS.test(html))) return { kind: 'default' };
  const inLines = `<div style="display: grid">${html}</div>`;
  if (textOfLines(inLines) === text) return { kind: 'html', html: inLines };
  // Firefox's plain text has no break between two spans of a row: "Size 42129,00 €". Elsewhere any two alike have none.
  const gaps = [/<\/span><span\b[^<>]*>/gi, /<\/(\w+)><\1\b[^<>]*>/gi];
  if (/<a\b/i.test(html) && gaps.some((gap) => textOfLines(inLines.replace(gap, '')) === text)) {
    // Several rows stay below each other.
    const pieces = text.split('\n').length > 2 ? inLines : `<div style="display: flex">${html}</div>`;
    if (countWords(textOfLines(pieces)) > countWords(text)) return { kind: 'html', html: pieces };
  }
  return text.replaceAll('\n', '').trim() === visibleText.trim() ? { kind: 'plain-text', text } : { kind: 'default' };
}

const countWords = (text: string) => text.match(/[\p{L}\p{N}]+/gu)?.length ?? 0;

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
