import { webOrigin } from '@/framework/navigation/docLink';

/** Makes an address whole. A path means a page beside the web client, also when this page runs in the shell. */
export function resolveWebAddress(address: string): string | undefined {
  return URL.parse(address, webOrigin() || undefined)?.href;
}
