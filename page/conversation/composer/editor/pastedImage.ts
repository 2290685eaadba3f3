import { ZERuv } from '@/framework/app/ZERuv';
import { isSafeUrl } from '@/framework/format/security';
import type { Fetch } from '@/framework/rest/http';
import { readBounded } from '@/framework/rest/readBounded';

const MAX_PASTE_IMAGE_BYTES = 20 * 1024 * 1024;
const MAX_IMAGE_NAME_LENGTH = 120;
const PATIENCE_MS = 30_000;

/** Fetches the picture of a copied or recalled message. None when it is unsafe, too large, no picture or not there. */
export async function imageBlockToPasteFile({ url, name }: { url: string; name?: string }): Promise<File | undefined> {
  const address = ZERuv.dataSource.commonDataSource.getImageURL(url);
  if (!isSafeUrl(address)) return undefined;
  const picture = await fetchAgain(address, MAX_PASTE_IMAGE_BYTES, (type) => type.startsWith('image/'));
  if (!picture) return undefined;
  const fileName =
    safeFileName(name ?? '', MAX_IMAGE_NAME_LENGTH) || `image.${picture.type.split('/').at(-1) || 'png'}`;
  return new File([picture], fileName, { type: picture.type });
}

/** None when it can't be had, or when nothing more of it comes: a message may be waiting for it. */
export async function fetchAgain(
  address: string,
  maxBytes: number,
  isWanted = (_type: string) => true,
): Promise<Blob | undefined> {
  let type = '';
  const send: Fetch = async (url, init) => {
    const response = await fetch(url, init);
    type = normalizeMime(response.headers.get('Content-Type'));
    if (response.ok && !isWanted(type)) throw new Error(`Unexpected type: ${type}`);
    return response;
  };
  try {
    const bytes = await readBounded(
      address,
      maxBytes,
      { mode: 'cors', credentials: 'omit', patience: PATIENCE_MS },
      send,
    );
    return new Blob([bytes], { type });
  } catch {
    return undefined;
  }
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
