import { isSafeUrl } from '../format/security';

export type LinkifyPart = { type: 'text'; content: string } | { type: 'link'; text: string; href: string };

/** Chinese is written without blanks, so its letters and marks end an address too. */
const SAFE_URL = /(?:https?:\/\/|www\.)[^\s<>"'\p{Script=Han}，。！？；：、…—～｜“”‘’（）【】『』「」《》〈〉]+/giu;
const TRAILING_PUNCTUATION = '.,!?;:*~';
const OPENING_BRACKETS = '([{';
const CLOSING_BRACKETS = ')]}';

/** Cuts a text into its http and https addresses and what lies between them. Joined, the parts are the text again. */
export function linkifySafeUrls(text: string): LinkifyPart[] {
  const parts: LinkifyPart[] = [];
  let end = 0;
  for (const { 0: candidate, index } of text.matchAll(SAFE_URL)) {
    const linkText = withoutTrailingPunctuation(candidate);
    const href = toSafeHref(linkText);
    if (!href) continue;
    if (index > end) parts.push({ type: 'text', content: text.slice(end, index) });
    parts.push({ type: 'link', text: linkText, href });
    if (linkText !== candidate) parts.push({ type: 'text', content: candidate.slice(linkText.length) });
    end = index + candidate.length;
  }
  if (end < text.length || parts.length === 0) parts.push({ type: 'text', content: text.slice(end) });
  return parts;
}

/** The marks at the end belong to the sentence, and so does a closing bracket that the address didn't open. */
function withoutTrailingPunctuation(candidate: string): string {
  const open = [...OPENING_BRACKETS].map(() => 0);
  let end = 0;
  for (const [place, character] of candidate.split('').entries()) {
    const opens = OPENING_BRACKETS.indexOf(character);
    const closes = CLOSING_BRACKETS.indexOf(character);
    if (opens >= 0) open[opens] = (open[opens] ?? 0) + 1;
    if (closes >= 0) {
      if (!open[closes]) continue;
      open[closes]--;
    }
    if (opens < 0 && !TRAILING_PUNCTUATION.includes(character)) end = place + 1;
  }
  return candidate.slice(0, end);
}

function toSafeHref(linkText: string): string {
  const href = startsWithWww(linkText) ? `https://${linkText}` : withPlainScheme(linkText);
  return isSafeUrl(href) ? href : '';
}

/** Phones begin an address with a capital letter, for which the sanitiser would drop it. */
export function withPlainScheme(address: string): string {
  return address.replace(/^https?:/i, (scheme) => scheme.toLowerCase());
}

export function startsWithWww(text: string): boolean {
  return /^www\./i.test(text);
}

export function startsAsAddress(text: string): boolean {
  return /^(?:https?:\/\/|www\.)/i.test(text);
}

/** The whole text is one address. */
export function isUrlLike(text: string): boolean {
  return /^https?:\/\/\S+$/i.test(text.trim());
}
