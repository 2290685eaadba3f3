// Mails are shown as text. The HTML is never laid out: only tags, attributes and inline styles decide.
import { parseForeignHtml } from '@/framework/format/foreignHtml';
import { withoutPiles } from '@/imClient/foreignJson';
import type { MailMessage } from './gateway/records';

/** What becomes of blanks (tabs and spaces) and line feeds: collapsed, only the line feeds kept, or all kept. */
type WhitespaceMode = 'normal' | 'preserve-breaks' | 'preserve';

const WHITESPACE_MODES: Record<string, WhitespaceMode> = {
  normal: 'normal',
  nowrap: 'normal',
  'pre-line': 'preserve-breaks',
  pre: 'preserve',
  'pre-wrap': 'preserve',
  'break-spaces': 'preserve',
};

const BLOCK_TAGS = new Set(
  [
    'address article aside blockquote div dl dt dd fieldset figcaption figure footer form h1 h2 h3 h4 h5 h6',
    'header hr li main nav ol p pre section table textarea tr td th ul',
  ].flatMap((tags) => tags.split(' ')),
);
const IGNORED_TAGS = new Set(['head', 'noscript', 'script', 'style', 'template']);

// The structure goes through the text as markers. No parsed document holds a NUL, so a mail can't forge them.
const BLOCK = '\0zuno-mail-block\0';
const BREAK = '\0zuno-mail-br\0';
const preformattedMarker = (index: number | string) => `\0zuno-mail-pre-${index}\0`;

/** A backslash may begin the escaped letter of a name. */
const TELLING_STYLE = /display|visibility|white-space|\\/i;
const BLANKS = /[\t\f\v ]+/g;
const BLANKS_AND_FEEDS = /[\t\f\v \n]+/g;
const BLOCK_RUN = new RegExp(`(?:${BLOCK})+`, 'g');
const SEPARATOR_RUN = new RegExp(`(?:(?:${BLOCK}|${BREAK})[\\t\\f\\v ]*)+`, 'g');
const PREFORMATTED = new RegExp(preformattedMarker('(\\d+)'), 'g');

type MessageBodyFields = Pick<MailMessage, 'bodyText' | 'bodyHtml' | 'preview'>;

/** The body as plain text, or the preview when nothing in it can be shown. */
export function getMessageText({ bodyText, bodyHtml, preview }: MessageBodyFields): string {
  if (bodyText?.trim()) return bodyText;
  const text = bodyHtml ? withoutPiles(htmlToText(bodyHtml)) : '';
  return text.trim() ? text : preview || '';
}

function htmlToText(html: string): string {
  const { body } = parseForeignHtml(html);
  const preformatted: string[] = [];
  const text = normalizeMessageSeparators(extractMessageNodeText(body, preformatted, 'normal', true))
    .split('\n')
    .map((line) => line.replace(BLANKS, ' ').trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  // Last, so that nothing collapses the blanks in them.
  return insertPreformatted(text, preformatted);
}

/** A run that holds another comes after it in the list. */
function insertPreformatted(text: string, preformatted: readonly string[]): string {
  return text.replace(PREFORMATTED, (_marker, index) => insertPreformatted(preformatted[index] ?? '', preformatted));
}

function extractMessageNodeText(
  node: Node,
  preformatted: string[],
  inheritedMode: WhitespaceMode,
  inheritedVisible: boolean,
): string {
  if (node instanceof Text) {
    if (!inheritedVisible) return '';
    return normalizeWhitespaceForMode(node.data.replace(/\u00A0/g, ' ').replace(/\r\n?/g, '\n'), inheritedMode);
  }
  if (!(node instanceof Element)) return '';

  const tag = node.localName;
  const { display, visibility, whiteSpace } = inlineStyleOf(node);
  if (IGNORED_TAGS.has(tag) || node.hasAttribute('hidden') || display === 'none') return '';
  const isVisible =
    visibility === 'visible' || (inheritedVisible && visibility !== 'hidden' && visibility !== 'collapse');
  if (tag === 'br') return isVisible ? BREAK : '';

  const isPreformattedTag = tag === 'pre' || tag === 'textarea';
  const mode = WHITESPACE_MODES[whiteSpace] ?? (isPreformattedTag ? 'preserve' : inheritedMode);
  const isBlock = BLOCK_TAGS.has(tag);
  let text = '';
  for (let child = node.firstChild; child; child = child.nextSibling) {
    text += extractMessageNodeText(child, preformatted, mode, isVisible);
  }

  if (mode !== inheritedMode) {
    text = mode === 'normal' ? collapse(text, isBlock) : setAside(text, mode, preformatted);
  }
  return isBlock ? BLOCK + text + BLOCK : text;
}

/** Leaves the preformatted surroundings: their separators become line feeds here, and blanks count no more. */
function collapse(text: string, isBlock: boolean): string {
  const collapsed = normalizeMessageSeparators(text).replace(BLANKS, ' ');
  return isBlock ? collapsed.trim() : collapsed;
}

/** Keeps a preformatted run out of all later steps, and answers the marker that stands for it. */
function setAside(text: string, mode: WhitespaceMode, preformatted: string[]): string {
  const inner = normalizePreservedBlockBoundaries(trimSyntheticBlockBoundaries(text));
  const run = normalizeWhitespaceForMode(normalizeMessageSeparators(inner), mode);
  return run && preformattedMarker(preformatted.push(run) - 1);
}

/** No pattern that ends in `$`: it would take a square's time for a mail of nothing but empty blocks. */
function trimSyntheticBlockBoundaries(text: string): string {
  let [start, end] = [0, text.length];
  while (text.startsWith(BLOCK, start)) start += BLOCK.length;
  while (end > start && text.endsWith(BLOCK, end)) end -= BLOCK.length;
  return text.slice(start, end);
}

/** Between two blocks is one line feed, and none where the text has its own. */
function normalizePreservedBlockBoundaries(text: string): string {
  return text.replace(BLOCK_RUN, (run, start: number) =>
    text[start - 1] === '\n' || text[start + run.length] === '\n' ? '' : '\n',
  );
}

/** Each run of markers gives as many line feeds as it has line breaks, and one when it has none. */
function normalizeMessageSeparators(text: string): string {
  return text.replace(SEPARATOR_RUN, (run) => '\n'.repeat(Math.max(1, run.split(BREAK).length - 1)));
}

function normalizeWhitespaceForMode(text: string, mode: WhitespaceMode): string {
  if (mode === 'preserve') return text;
  return text.replace(mode === 'normal' ? BLANKS_AND_FEEDS : BLANKS, ' ');
}

/** Reading a parsed style is slow, and long mails repeat one on every cell that says nothing about these three. */
function inlineStyleOf(element: Element) {
  const isTelling = TELLING_STYLE.test(element.getAttribute('style') ?? '');
  const {
    display = '',
    visibility = '',
    whiteSpace = '',
  } = isTelling && 'style' in element ? (element.style as CSSStyleDeclaration) : {};
  return { display, visibility, whiteSpace };
}
