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
  return files.length > 0 && isFilesAlone ? { kind: 'files', files } : { kind: 'default' };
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
