import type { ReactNode } from 'react';
import { linkifySafeUrls } from './linkify';

/** Each link is an element of the page, and a text from somebody else has room for any number. */
const MAX_PARTS = 2000;

/** A text as it was typed, with its addresses as links. */
export function linkedText(text: string, drawText: (text: string) => ReactNode = (same) => same): ReactNode[] {
  const parts = linkifySafeUrls(text);
  const rest = parts.splice(MAX_PARTS).map((part) => (part.type === 'link' ? part.text : part.content));
  const drawn = parts.map((part, place) =>
    part.type === 'link' ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text are known by their place alone
      <a key={place} href={part.href} target="_blank" rel="noopener noreferrer" data-zuno-autolink="true">
        {part.text}
      </a>
    ) : (
      drawText(part.content)
    ),
  );
  return [...drawn, rest.join('')];
}
