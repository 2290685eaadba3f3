import { APIClient } from '@/framework/rest/apiClient';
import { isHttpOrigin } from '@/framework/rest/webOrigin';

const ROOT_PATH = '/mail-api/webapi/v0';
const DIRECT_GATEWAY_PATH = '/v1/mail-gateway/webapi/v0';

/** A page in a browser reaches the gateway under its own origin, the desktop shell's under that of the service. */
export function resolveMailApiRoot(origin: string | undefined, apiURL: string): string {
  if (isHttpOrigin(origin)) return new URL(ROOT_PATH, origin).href;
  return isHttpOrigin(apiURL) ? new URL(DIRECT_GATEWAY_PATH, apiURL).href : ROOT_PATH;
}

/** The path begins with "/". */
export function mailApiUrl(path: string): string {
  return resolveMailApiRoot(globalThis.location?.origin, APIClient.shared.config.apiURL) + path;
}
