import { ZERuv } from '@/framework/app/ZERuv';
import { resolveWebOrigin } from '@/framework/rest/webOrigin';

/** Makes an address whole. A path means a page beside the web client, also when this page runs in the shell. */
export function resolveWebAddress(address: string): string | undefined {
  return URL.parse(address, resolveWebOrigin(location.origin, ZERuv.apiClient.config.apiURL) || undefined)?.href;
}
