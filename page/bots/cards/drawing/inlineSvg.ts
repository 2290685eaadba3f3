import { isVector } from '@/framework/pictures/plainVector';

const MAX_INLINE_IMAGE_DATA_URL_LENGTH = 4096;

/** Printable ASCII without quotes, parentheses and the backslash: nothing that could end a `url('…')`. */
const PLAIN_CHARACTERS = /^[!#-&*-[\]-~]+$/;
const DATA_URL = /^data:image\/svg\+xml(?:;charset=(?:utf-8|us-ascii))*(?<base64>;base64)?,(?<payload>.+)$/i;
const BASE64 = /^[a-z\d+/]+={0,2}$/i;
/** What runs, embeds or loads, and the character references that could hide it. */
const DENIED = [
  /<\s*(?:[\w.-]+:)?(?:script|foreignObject|iframe|object|embed|link|use\b|image\b)/i,
  /<!\s*(?:doctype|entity)/i,
  /\s(?:[\w.-]+:)?on[a-z-]+\s*=/i,
  /attributeName\s*=\s*["']?\s*(?:on|href|xlink:href)/i,
  /\bhref\s*=|javascript\s*:|@import|&#|\0/i,
  /url\s*\(\s*["']?\s*(?:https?|data|blob|file|filesystem):/i,
];

/** Whether a data address holds a small SVG picture that does nothing but show. It may still take any time to draw. */
export function isSafeInlineImageDataUrl(address: string): boolean {
  if (address.length > MAX_INLINE_IMAGE_DATA_URL_LENGTH || !PLAIN_CHARACTERS.test(address)) return false;
  const source = decode(address);
  return source !== undefined && isVector(source) && !DENIED.some((pattern) => pattern.test(source));
}

function decode(address: string): string | undefined {
  const { base64, payload } = DATA_URL.exec(address)?.groups ?? {};
  if (!payload || (base64 && !BASE64.test(payload))) return undefined;
  try {
    return base64 ? atob(payload) : decodeURIComponent(payload);
  } catch {
    return undefined;
  }
}
