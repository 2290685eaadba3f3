/*
 * Cuts a text in three steps: split it into parts, join neighbours again while they fit the limit,
 * and cut by length whatever is still too long. A text that is one section over the limit is split
 * at its blank lines instead of its headings. The signature joins the last message if it fits
 * there.
 */
import { t } from '@/framework/text/i18n';

/** In UTF-16 units. */
const MAX_MESSAGE_LENGTH = 4500;

/** Cuts a summary into chat messages, between its sections where that is possible. The last one carries a signature. */
export function splitSummaryText(text: string, limit = MAX_MESSAGE_LENGTH): string[] {
  if (!text.trim()) return [];
  // The lookahead consumes nothing, so each heading stays with the section below it.
  const sections = splitTrimmed(text, /^(?=## )/m);
  const [only = ''] = sections;
  const parts = sections.length === 1 && only.length > limit ? splitTrimmed(only, /\n{2,}(?=\S)/) : sections;
  const messages = mergeParts(parts, limit).flatMap((message) => hardCut(message, limit));

  const signature = t('summary.splitMessage.signature');
  const signed = `${messages.at(-1)}\n\n${signature}`;
  return signed.length <= limit ? [...messages.slice(0, -1), signed] : [...messages, signature];
}

function splitTrimmed(text: string, separator: RegExp): string[] {
  return text
    .split(separator)
    .map((part) => part.trim())
    .filter((part) => part !== '');
}

function mergeParts(parts: readonly string[], limit: number): string[] {
  const messages: string[] = [];
  for (const part of parts) {
    // The blank line counts too: parts of 2000 and 2498 units make exactly 4500 and stay together.
    const joined = `${messages.at(-1)}\n\n${part}`;
    if (messages.length > 0 && joined.length <= limit) messages[messages.length - 1] = joined;
    else messages.push(part);
  }
  return messages;
}

/** Never inside a character. */
function hardCut(text: string, limit: number): string[] {
  const pieces = [''];
  for (const character of text) {
    if (`${pieces.at(-1)}${character}`.length > limit) pieces.push('');
    pieces[pieces.length - 1] += character;
  }
  return pieces;
}
