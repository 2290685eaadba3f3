// The web pages that live beside the chat.
import { APIClient } from '../rest/apiClient';
import { resolveWebOrigin } from '../rest/webOrigin';

/** Empty when neither the page nor the service has one. */
export function webOrigin(): string {
  return resolveWebOrigin(globalThis.location?.origin, APIClient.shared.config.apiURL);
}

export function buildDocLink({ docId }: { docId: string }): string {
  return `${webOrigin()}/d/${encodeURIComponent(docId.toWellFormed())}`;
}
