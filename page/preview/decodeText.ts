import { withoutPiles } from '@/imClient/foreignJson';

const UNREADABLE = '\ufffd';

/**
 * The text of a file, which is UTF-8 or, as Windows still writes it, UTF-16 with a mark in front or GBK. One damaged
 * character makes no other encoding of a text.
 */
export function decodeText(bytes: Uint8Array | undefined): string {
  return withoutPiles(decode(bytes));
}

function decode(bytes: Uint8Array | undefined): string {
  if (bytes?.[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes?.[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const text = new TextDecoder().decode(bytes);
  if (!text.includes(UNREADABLE) || !isMostlyUnreadable(text)) return text;
  try {
    return new TextDecoder('gb18030', { fatal: true }).decode(bytes);
  } catch {
    return text;
  }
}

/** Beyond ASCII, which reads the same in both. */
function isMostlyUnreadable(text: string): boolean {
  let excess = 0;
  for (let at = 0; at < text.length; at++) {
    if (text[at] === UNREADABLE) excess++;
    else if (text.charCodeAt(at) > 0x7f) excess--;
  }
  return excess > 0;
}
