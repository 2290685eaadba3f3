import { decodeHTML } from 'entities';

const PREVIEW_LENGTH = 160;

/** An element that never ends takes the rest with it. */
const UNSEEN = /<(head|script|style)\b.*?(?:<\/\1>|$)|<!--.*?(?:-->|$)/gis;
const PREFORMATTED = /<(?=pre\b|[^<>]*white-space: ?pre)(\w+).*?(?:<\/\1>|$)/gis;
/** No document holds it, so it can stand for a blank that counts. */
const KEPT_BLANK = '\0';
const BLOCK_TAGS =
  'address|article|aside|blockquote|d[dlt]|div|fig\\w+|footer|form|h[1-6r]|header|li|main|nav|[ou]l|p|pre|section|t[dhr]|table';
const BLOCK_EDGE = new RegExp(`</?(?:${BLOCK_TAGS})\\b[^<>]*>`, 'gi');
/** With the signs that nobody sees, by which newsletters fill a preview. */
const GAP = /\s[\u034f\s\u00ad\u200b-\u200d\u2060]*/g;

/** Good enough to search, to pass on and to show a line of. */
export function plainTextOf({ text, html }: { text: string; html: string }): string {
  if (text.trim()) return text;
  const written = html
    .replace(UNSEEN, '')
    .replace(PREFORMATTED, (run) => run.replace(/\r?\n/g, '<br>').replace(/[ \t]/g, KEPT_BLANK))
    .replace(/\s+/g, ' ')
    .replace(/<br\b[^<>]*>/gi, '\n')
    .replace(BLOCK_EDGE, '\r')
    .replace(/<[^<>]*>/g, '');
  return decodeHTML(written).replace(GAP, lineEndOf).trim().replaceAll(KEPT_BLANK, ' ');
}

/** What stands between two words or lines. Only line breaks leave a line empty. */
function lineEndOf(gap: string): string {
  if (!/[\r\n]/.test(gap)) return ' ';
  return /\n.*\n/s.test(gap) ? '\n\n' : '\n';
}

export function previewOf(body: { text: string; html: string }): string {
  return plainTextOf(body).replace(GAP, ' ').trim().slice(0, PREVIEW_LENGTH).toWellFormed();
}
