import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { isSafeInlineImageDataUrl } from './inlineSvg';

/** The first two would make the renderer draw what the validation has never seen. */
const DROPPED_KEYS = new Set(['fallback', 'requires', '__proto__']);
/** The renderer leaves out a text that is written as a number, such as the value of a fact. */
const TEXT_KEYS = new Set(['text', 'title', 'value']);
/** The renderer writes a background's address into `url('…')`, where these would start another one. */
const ENDS_CSS_URL = /["'()\\\s]/g;

/** A copy of a card without what the renderer must not act on. An element whose picture is refused stays without it. */
export function sanitizeCardTree(card: JsonObject): JsonObject {
  const entries = Object.entries(card)
    .filter(([key]) => !DROPPED_KEYS.has(key))
    .map(([key, value]) => [key, sanitizeEntry(card, key, value)])
    .filter(([, value]) => value !== undefined);
  return Object.fromEntries(entries);
}

function sanitizeEntry({ type }: JsonObject, key: string, value: unknown): unknown {
  if (typeof value === 'number' && TEXT_KEYS.has(key) && type !== 'Input.Number') return String(value);
  const isPicture = key === 'url' && type === 'Image';
  const isIcon = key === 'iconUrl' && typeof type === 'string' && type.startsWith('Action.');
  if (isPicture || isIcon) return renderableImageUrl(value);
  if (key !== 'backgroundImage') return sanitizeNode(value);
  if (!isJsonObject(value)) return renderableImageUrl(value);
  const url = renderableImageUrl(value.url);
  return url && { ...value, url };
}

function sanitizeNode(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sanitizeNode);
  return isJsonObject(value) ? sanitizeCardTree(value) : value;
}

/** An https address as it was parsed, or a harmless inline SVG. */
function renderableImageUrl(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined;
  if (isSafeInlineImageDataUrl(value)) return value;
  const url = URL.parse(value);
  return url?.protocol === 'https:' ? url.href.replace(ENDS_CSS_URL, percentEncode) : undefined;
}

function percentEncode(character: string): string {
  return `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`;
}
