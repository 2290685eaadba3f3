import { type Bytes, readBounded } from '@/framework/rest/readBounded';

const GZIP_SIGNATURE = 0x1f8b;
/** A sticker loads for everybody who scrolls past it, and a few kilobytes can unpack to gigabytes. */
const MAX_BYTES = 8 * 1024 ** 2;

/** The file at a stranger's address, unpacked. What didn't arrive fails with another error than what can't be unpacked. */
export async function fetchSticker(url: string, signal: AbortSignal): Promise<Bytes> {
  const file = await readBounded(url, MAX_BYTES, { credentials: 'omit', signal });
  const isPacked = file.length > 1 && new DataView(file.buffer).getUint16(0) === GZIP_SIGNATURE;
  if (!isPacked) return file;
  const unpacked = new Blob([file]).stream().pipeThrough(new DecompressionStream('gzip'));
  return readBounded('', MAX_BYTES, { signal }, async () => new Response(unpacked)).catch((cause) => {
    throw new Error('The sticker can’t be unpacked', { cause });
  });
}
