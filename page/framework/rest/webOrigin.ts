import { SHELL_ORIGIN } from '@shared/shellDocument';

/** Whether a browser could reach this origin. The shell's own looks like a web origin, but is none. */
export function isHttpOrigin(origin: string | null | undefined): boolean {
  const url = URL.parse(origin ?? '');
  return (url?.protocol === 'http:' || url?.protocol === 'https:') && url.origin !== SHELL_ORIGIN;
}

/** Where the web pages beside the chat live: the page's origin, in the shell the service's, else the empty text. */
export function resolveWebOrigin(pageOrigin: string | null | undefined, apiURL: string | null | undefined): string {
  if (pageOrigin && isHttpOrigin(pageOrigin)) return pageOrigin;
  return URL.parse(apiURL ?? '')?.origin ?? '';
}

/** Whether a request goes to the service's or the page's origin, the only two that may see the login token. */
export function isOwnAddress(address: string, apiURL: string): boolean {
  const page = globalThis.location?.href;
  const origin = URL.parse(address, page)?.origin;
  if (!origin || origin === 'null') return false;
  return origin === URL.parse(apiURL, page)?.origin || origin === globalThis.location?.origin;
}
