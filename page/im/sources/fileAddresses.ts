import { isHttpOrigin } from '@/framework/rest/webOrigin';

const PREVIEW_PREFIX = 'file/preview/';

/** The address at which the page can load a stored image or file. */
export function storedFileURL(path: string | undefined, apiURL: string, pageAddress: string): string {
  if (!path) return '';
  if (path.length > 4 && path.startsWith('http')) return path;
  return path.startsWith(PREVIEW_PREFIX) ? resolvePublicFileURL(path, apiURL, pageAddress) : apiURL + path;
}

function resolvePublicFileURL(path: string, apiURL: string, pageAddress: string): string {
  const publicPath = `file/${path.slice(PREVIEW_PREFIX.length)}`;
  const origin = publicFileOrigin(apiURL, pageAddress);
  return origin ? `${origin}/${publicPath}` : apiURL + publicPath;
}

/** A preview is served from the root of the service's origin, not from under its REST path. */
export function publicFileOrigin(apiURL: string, pageAddress = ''): string | undefined {
  return [apiURL, pageAddress]
    .map((address) => URL.parse(address, pageAddress || undefined)?.origin)
    .find(isHttpOrigin);
}
