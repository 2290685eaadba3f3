import { ZERuv } from '@/framework/app/ZERuv';
import { isSafeUrl } from '@/framework/format/security';

const MAX_PASTE_IMAGE_BYTES = 20 * 1024 * 1024;
const MAX_IMAGE_NAME_LENGTH = 120;

/** Fetches the picture of a copied or recalled message. None when it is unsafe, too large, no picture or not there. */
export async function imageBlockToPasteFile({ url, name }: { url: string; name?: string }): Promise<File | undefined> {
  try {
    const address = ZERuv.dataSource.commonDataSource.getImageURL(url);
    if (!isSafeUrl(address)) return undefined;
    const response = await fetch(address, { mode: 'cors', credentials: 'omit' });
    const type = normalizeMime(response.headers.get('Content-Type'));
    if (!response.ok || !type.startsWith('image/')) return undefined;
    const chunks = await readCapped(response, MAX_PASTE_IMAGE_BYTES);
    const fileName = safeFileName(name ?? '', MAX_IMAGE_NAME_LENGTH) || `image.${type.split('/').at(-1) || 'png'}`;
    return chunks && new File(chunks, fileName, { type });
  } catch {
    return undefined;
  }
}

/** Gives up as soon as the body passes the limit, so that an oversized one is never held whole. */
export async function readCapped(response: Response, maxBytes: number): Promise<BlobPart[] | undefined> {
  const reader = response.body?.getReader();
  if (!reader) return undefined;
  const chunks: BlobPart[] = [];
  let size = 0;
  const isDeclaredTooLarge = Number(response.headers.get('Content-Length')) > maxBytes;
  while (!isDeclaredTooLarge && size <= maxBytes) {
    const { done, value } = await reader.read();
    if (done) return chunks;
    size += value.byteLength;
    chunks.push(value);
  }
  await reader.cancel();
  return undefined;
}

export function normalizeMime(value: string | null | undefined): string {
  return value?.split(';')[0]?.trim().toLowerCase() ?? '';
}

/** Empty when the name is blank. */
export function safeFileName(name: string, maxLength: number): string {
  return name
    .trim()
    .replace(/[\\/:*?"<>|]+/g, '_')
    .slice(0, maxLength);
}
