// The words of a pasted link are sent as Markdown. Whoever writes or copies such a text sees them as words again.
import { isSafeUrl } from '@/framework/format/security';
import { linkifySafeUrls } from '@/framework/markdown/linkify';

export interface WrittenLink {
  label: string;
  url: string;
}

/** A sign before it may be escaped for its sake. */
const LINK = /(\\!|(?<![\\!]))\[(?!\s*\])((?:\\[^\n]|[^\\[\]\n]){1,2000})\]\((https?:\/\/[^\s()]{1,5000})\)/;
/** A pasted page brings none of it, so the links beside it were typed as well. */
const TYPED_MARKDOWN = /^#{1,6} \S|\*\*\S|^\|?(?: *:?-+:? *\|)+/m;
/** Of code, nothing is a link. */
const CODE = /((?<![\\\w])(?:```[\s\S]*?```|`[^`\n]+`))/;

export function writeLink({ label, url }: WrittenLink): string {
  const safeLabel = label
    .replaceAll('&', '&amp;')
    .replaceAll(':', '&#58;')
    .replace(/[\\[\]`*_~|<>]/g, '\\$&');
  return `[${safeLabel}](${url})`;
}

/** The words of a link as they were before `writeLink`. */
export const labelOf = (source: string) =>
  source.replace(/\\(.)/g, '$1').replaceAll('&#58;', ':').replaceAll('&amp;', '&');

/** In the one form that a link has here, so that it can be compared and stands in brackets. */
export function normalizeUrl(href: string): string {
  return new URL(href).href.replaceAll('(', '%28').replaceAll(')', '%29');
}

/** Cuts a text into the links that `writeLink` may have written, and what lies between them. */
export function splitWrittenLinks(text: string): (string | WrittenLink)[] {
  const pieces: (string | WrittenLink)[] = [''];
  const add = (more: string) => {
    pieces[pieces.length - 1] += more;
  };
  const fields = text.split(LINK);
  for (let at = 0; at < fields.length; at += 4) {
    const [between = '', before, source = '', url = ''] = fields.slice(at, at + 4);
    add(between);
    if (before === undefined) continue;
    const label = labelOf(source);
    // Anything else was typed: "[**a**](https://a.io)".
    if (isSafeUrl(url) && normalizeUrl(url) === url && writeLink({ label, url }) === `[${source}](${url})`) {
      add(before.slice(1));
      pieces.push({ label, url }, '');
    } else add(`${before}[${source}](${url})`);
  }
  return pieces;
}

/** Whether the address alone, as a text, is found as a whole and leads to the same page. */
export function showsItsAddress(label: string, href: string, after = ''): boolean {
  const [link] = linkifySafeUrls(label + after);
  const isFound = link?.type === 'link' && link.text === label && !/[_*~\]]$/.test(label);
  return isFound && URL.parse(link.href)?.href === URL.parse(href)?.href;
}

const ENDS_ADDRESS = /^(?:[\s，。！？；：、]|[,.:!)]\s)/;

/** Blanks keep the address apart from its neighbours, so that the reader's client finds its ends. */
export function spellLink({ label, url }: WrittenLink, next?: unknown): string {
  const isBareAddress = URL.parse(label)?.href === url;
  const isFollowedClosely = next !== undefined && !(typeof next === 'string' && ENDS_ADDRESS.test(next));
  return `${isBareAddress ? url : `${label} ${url}`}${isFollowedClosely ? ' ' : ''}`;
}

/** A message's text for the clipboard, with each link as its words and its address. */
export function withSpelledLinks(text: string): string {
  if (TYPED_MARKDOWN.test(text)) return text;
  // The line's end, for as long as it takes: a stop before it needs no blank.
  return `${text}\n`
    .split(CODE)
    .flatMap((part, place) => (place % 2 === 1 ? part : splitWrittenLinks(part)))
    .filter(Boolean)
    .map((piece, place, pieces) => (typeof piece === 'string' ? piece : spellLink(piece, pieces[place + 1])))
    .join('')
    .slice(0, -1);
}

/** The end of an excerpt may lie within an address. */
const CUT_LINK = /(?<![\\!])\[((?:\\[^\n]|[^\\[\]\n]){1,2000})\]\(https?:\/\/[^\s()<]*…$/;

/** What a search has found, with the words of each link. One whose address was found stays as it was written. */
export function withLinkWords(found: string): string {
  return found
    .replace(new RegExp(LINK, 'g'), (link, before: string, source: string, url: string) =>
      url.includes('<') ? link : before.slice(1) + labelOf(source),
    )
    .replace(CUT_LINK, (_, source: string) => `${labelOf(source)}…`);
}
