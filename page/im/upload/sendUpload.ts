import type { APIClient } from '@/framework/rest/apiClient';
import { type HttpReply, type HttpRequest, sendHttp } from '@/framework/rest/http';
import { isOwnAddress } from '@/framework/rest/webOrigin';

const DEFAULT_TIMEOUT_MS = 60_000;

/** Sends to an address that the service has named. Only its own origin and the page's get the standard headers. */
export function sendUpload<Data>(api: APIClient, request: HttpRequest): Promise<HttpReply<Data>> {
  if (isOwnAddress(request.url, api.config.apiURL)) return api.request(request);
  return sendHttp({ timeout: DEFAULT_TIMEOUT_MS, ...request });
}
