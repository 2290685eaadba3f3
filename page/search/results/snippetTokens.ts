import type { Highlights } from './highlights';

export interface SnippetToken {
  /** Its place in the plain text. */
  start: number;
  text: string;
  highlighted: boolean;
  /** The picture of an emoji, whose key `text` is. */
  url?: string;
}

interface Emojis {
  emojiRegExp(): RegExp;
  getImage(key: string): string;
}

/** Cuts a text at the edges of its highlights and around its emoji. An emoji is highlighted whole or not at all. */
export function buildChannelSearchSnippetTokens({ text, ranges }: Highlights, emojis: Emojis): SnippetToken[] {
  const tokens: SnippetToken[] = [];
  let position = 0;

  function pushUpTo(end: number, highlighted: boolean) {
    if (end <= position) return;
    tokens.push({ start: position, text: text.slice(position, end), highlighted });
    position = end;
  }

  function pushTextUpTo(limit: number) {
    for (const { start, end } of ranges) {
      if (start >= limit) break;
      pushUpTo(start, false);
      pushUpTo(Math.min(end, limit), true);
    }
    pushUpTo(limit, false);
  }

  for (const { 0: key, index } of text.matchAll(new RegExp(emojis.emojiRegExp(), 'g'))) {
    const url = emojis.getImage(key);
    if (!url) continue;
    pushTextUpTo(index);
    position = index + key.length;
    const highlighted = ranges.some(({ start, end }) => index < end && position > start);
    tokens.push({ start: index, text: key, highlighted, url });
  }
  pushTextUpTo(text.length);
  return tokens;
}
