import { withoutPiles } from '@/imClient/foreignJson';

const UNREADABLE = '\ufffd';

/**
 * The text of a file, which is UTF-8 or, as Windows still writes it, UTF-16 with a mark in front, Windows-1252 or GBK.
 * One damaged character makes no other encoding of a text.
 */
export function decodeText(bytes: Uint8Array | undefined): string {
  return withoutPiles(decode(bytes));
}

function decode(bytes: Uint8Array | undefined): string {
  if (bytes?.[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes?.[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const text = new TextDecoder().decode(bytes);
  if (!text.includes(UNREADABLE) || !isMostlyUnreadable(text)) return text;
  if (bytes && isWestern(bytes)) return new TextDecoder('windows-1252').decode(bytes);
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

/** At least half of the bytes beyond ASCII stand alone, as in "Müller". Chinese characters have two, often many in a row. */
function isWestern(bytes: Uint8Array): boolean {
  const isForeign = (byte = 0) => byte > 0x7f;
  let excess = 0;
  for (let at = 0; at < bytes.length; at++) {
    if (isForeign(bytes[at])) excess += isForeign(bytes[at - 1]) || isForeign(bytes[at + 1]) ? -1 : 1;
  }
  return excess >= 0;
}
