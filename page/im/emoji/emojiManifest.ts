import { isHttpOrigin } from '@/framework/rest/webOrigin';
import { textOf } from '../client/contents';
import { isJsonObject } from '../client/frames';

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

export function manifestSignature(items: ManifestItem[]): string {
  return items.map(({ key, name, url }) => [key, name, url].join('\u0001')).join('\u0002');
}

export function resolveManifestUrl(url: string, apiURL: string, pageAddress: string | undefined): string {
  if (!url || /^(?:(?:https?:)?\/\/|data:image\/)/i.test(url)) return url;

  // Stored files are served from the root of the service's origin, beside the REST interface.
  const storedFile = /^\/?file\/preview\/(.*)$/s.exec(url)?.[1];
  if (storedFile !== undefined) {
    const origin = [apiURL, ''].map((address) => originOf(address, pageAddress)).find(isHttpOrigin);
    if (origin) return `${origin}/file/${storedFile}`;
  }
  const base = apiURL === '' || apiURL.endsWith('/') ? apiURL : `${apiURL}/`;
  return base + url.replace(/^\/+/, '');
}

function originOf(address: string, base: string | undefined): string | undefined {
  return URL.canParse(address, base) ? new URL(address, base).origin : undefined;
}
