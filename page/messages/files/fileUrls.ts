import { ZERuv } from '@/framework/app/ZERuv';
import { isSafeUrl } from '@/framework/format/security';

/** The absolute http or https address of a stored file, else the empty text. */
export function resolveFileUrl(path: string | undefined): string {
  if (!path) return '';
  const address = ZERuv.dataSource.commonDataSource.getFileURL(path) || path;
  const absolute = address.startsWith('http') ? address : `${location.origin}/${address.replace(/^\//, '')}`;
  return isSafeUrl(absolute) ? absolute : '';
}

export function resolveSafeFileUrl(content: { url?: string; remoteUrl?: string }): string {
  return resolveFileUrl(content.url || content.remoteUrl);
}
