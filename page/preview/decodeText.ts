const UNREADABLE = '\ufffd';

/**
 * The text of a file, which is UTF-8 or, as Windows still writes it in China, GBK. One damaged character makes no other
 * encoding of a text.
 */
export function decodeText(bytes: Uint8Array | undefined): string {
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
