/*
 * Cleans the service's custom emoji list, fingerprints it to detect changes, and turns its picture
 * addresses into loadable ones.
 */
import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import { publicFileOrigin } from '../sources/fileAddresses';

/** A custom emoji as the service publishes it. */
export interface ManifestItem {
  key: string;
  name: string;
  url: string;
}

export function sanitizeManifestList(list: unknown): ManifestItem[] {
  if (!Array.isArray(list)) return [];
  return list
    .filter(isJsonObject)
    .map((item) => ({ key: textOf(item.key), name: textOf(item.name), url: textOf(item.url) }))
    .filter(({ key }) => key.trim() !== '');
}

/**
 * Order counts too: the same items rearranged give another signature, and so a change event.
 */
export function manifestSignature(items: ManifestItem[]): string {
  return items.map(({ key, name, url }) => [key, name, url].join('\u0001')).join('\u0002');
}

export function resolveManifestUrl(url: string, apiURL: string, pageAddress: string | undefined): string {
  if (!url || /^(?:(?:https?:)?\/\/|data:image\/)/i.test(url)) return url;

  // For '/file/preview/e/a.png' this captures 'e/a.png', which then goes behind the public file
  // origin instead of the API base.
  const storedFile = /^\/?file\/preview\/(.*)$/s.exec(url)?.[1];
  const origin = storedFile !== undefined && publicFileOrigin(apiURL, pageAddress);
  if (origin) return `${origin}/file/${storedFile}`;

  const base = apiURL === '' || apiURL.endsWith('/') ? apiURL : `${apiURL}/`;
  return base + url.replace(/^\/+/, '');
}
