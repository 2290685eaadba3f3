import { isSafeUrl } from '../format/security';
import { APIClient } from '../rest/apiClient';

type Api = Pick<APIClient, 'get'>;

/** An address under which the storage hands the file out with this name; the given one when the service has none. */
export function getPresignedDownloadUrl(url: string, filename: string, api: Api = APIClient.shared): Promise<string> {
  return presign(api, { path: url, filename });
}

/** The same, for showing the file instead of saving it. */
export function getPresignedPreviewUrl(url: string, filename: string, api: Api = APIClient.shared): Promise<string> {
  return presign(api, { path: url, filename, disposition: 'inline' });
}

async function presign(api: Api, param: { path: string; filename: string; disposition?: string }): Promise<string> {
  try {
    const reply = await api.get<{ url?: string } | undefined>('file/download/url', { param });
    // The answer becomes a link that we click, so it passes the same check as the address it replaces.
    if (reply?.url && isSafeUrl(new URL(reply.url, location.href).href)) return reply.url;
  } catch (error) {
    console.warn('[download] no presigned address, using the given one', error);
  }
  return param.path;
}
