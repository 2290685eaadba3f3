import {
  extractZunoRichTextClipboardPayloadFromHtml,
  type RichTextClipboardPayload,
} from '@/messages/clipboard/payload';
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
  | { kind: 'default' };

export function snapshotComposerClipboard(data: DataTransfer): ClipboardSnapshot {
  const files = data.files.length > 0 ? [...data.files] : [...data.items].flatMap((item) => item.getAsFile() ?? []);
  return { plainText: data.getData('text/plain'), html: data.getData('text/html'), files };
}

export function decideComposerPaste({ plainText, html, files }: ClipboardSnapshot): PasteDecision {
  const payload = extractZunoRichTextClipboardPayloadFromHtml(html);
  const body = visibleBodyOf(html);
  const visibleText = body.textContent ?? '';

  const value = [plainText, visibleText, ...(payload ? textsOf(payload) : [])].map(detectPastedSecret).find(Boolean);
  if (value) return { kind: 'block-secret', value };
  if (payload) return { kind: 'zuno-rich-text', payload };
  // A browser copies a picture as a file together with its element; a spreadsheet its cells together with a picture.
  const isFilesAlone = !visibleText.trim() && (!plainText.trim() || namesFiles(plainText, files));
  if (files.length > 0 && isFilesAlone) return { kind: 'files', files };
  // The editor has no cells and would run them together, whereas the plain text keeps them apart.
  return plainText && body.querySelector('table') ? { kind: 'plain-text', text: plainText } : { kind: 'default' };
}

/** File managers add the names or paths of the files that were copied, one in each line. */
function namesFiles(text: string, files: readonly File[]): boolean {
  const lines = text.trim().split(/\r\n?|\n/);
  return lines.every((line) => files.some(({ name }) => line.split(/[\\/]/).at(-1) === name));
}

function visibleBodyOf(html: string): HTMLElement {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const unseen of body.querySelectorAll('script, style, template, noscript')) unseen.remove();
  return body;
}

function textsOf({ plain = '', blocks }: RichTextClipboardPayload): string[] {
  const texts = blocks.map((block) =>
    block.type === 'text' ? block.text : ` ${block.type === 'file' ? (block.name ?? '') : ''} `,
  );
  return [plain, texts.join('')];
}
