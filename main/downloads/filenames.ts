import { parse } from 'node:path';
import { textOf } from '../values';

/** Leaves room for " (12)" and a browser's suffix below the 255 bytes that file systems allow. */
const MAX_NAME_BYTES = 240;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
const FORBIDDEN_CHARACTERS = /[\\/<>:"|?*\u0000-\u001f]/g;
/** They turn the text around, so that a name ending in "fdp.exe" shows as one ending in "exe.pdf". */
const DIRECTION_OVERRIDES = /[\u202a-\u202e\u2066-\u2069]/g;
const DEVICE_NAME = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

function cutToBytes(text: string, limit: number): string {
  const { read } = new TextEncoder().encodeInto(text, new Uint8Array(limit));
  return text.slice(0, read);
}

/** A name that is one harmless path segment on every system, whatever the sender of the file called it. */
export function sanitizeDownloadFilename(value: unknown, fallback = 'download'): string {
  const cleaned = textOf(value)
    .trim()
    .replace(FORBIDDEN_CHARACTERS, '_')
    .replace(DIRECTION_OVERRIDES, '_')
    .replace(/[. ]+$/, '');
  if (!cleaned) return fallback;

  const { name, ext } = parse(cleaned);
  const extension = cutToBytes(ext, MAX_NAME_BYTES);
  const stemLimit = Math.max(1, MAX_NAME_BYTES - Buffer.byteLength(extension));
  const stem = cutToBytes(DEVICE_NAME.test(name) ? `_${name}` : name, stemLimit);
  return (stem || 'download') + extension;
}

/** The name itself, else "name (1).ext", "name (2).ext" and so on. */
export function firstFreeName(filename: string, isTaken: (candidate: string) => boolean): string {
  const { name, ext } = parse(filename);
  let candidate = filename;
  for (let n = 1; isTaken(candidate); n++) candidate = `${name} (${n})${ext}`;
  return candidate;
}
