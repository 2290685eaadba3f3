import { errorMessage } from './errorMessage';

export function parseUrl(value: unknown, base?: string): URL | undefined {
  return typeof value === 'string' && URL.canParse(value, base) ? new URL(value, base) : undefined;
}

/** An absolute http or https address, or nothing. */
export function parseHttpUrl(value: unknown): URL | undefined {
  const url = parseUrl(value);
  return url?.protocol === 'http:' || url?.protocol === 'https:' ? url : undefined;
}

export function parseHttpOrigin(value: unknown): string | undefined {
  return parseHttpUrl(value)?.origin;
}

/** An address as the log may show it: query and fragment can carry tokens. */
export function safeUrlLabel(value: unknown): string {
  const url = parseUrl(value);
  if (!url) return '(unparseable)';
  if (url.origin !== 'null') return url.origin + url.pathname;
  // Where no slashes follow the scheme ("data:", "javascript:"), the "path" is the whole payload.
  return url.href.startsWith(`${url.protocol}//`) ? `${url.protocol}//${url.host}${url.pathname}` : url.protocol;
}

/** The message of a failure that may quote the address it was about. */
export function safeFailureText(error: unknown, address: string): string {
  return errorMessage(error).replaceAll(address, () => safeUrlLabel(address));
}
