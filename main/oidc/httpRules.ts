/*
 * Checks a request from the page against one origin, a fixed set of paths and the method that
 * belongs to each path. Only the address, method, body and token are taken over, so other headers
 * never reach the proxy.
 */
import { parseHttpUrl } from '../addresses';
import { isRecord } from '../values';

const LOGIN_PATHS = ['/v1/user/thirdlogin/authcode', '/v1/user/thirdlogin/authstatus'];
const PROVIDER_PATH =
  /^\/v1\/auth\/oidc\/((?:[\w.!~*'()-]|%[\da-f]{2})+)\/(?:logout|bind\/(?:info|confirm|create|verify\/(?:password|otp\/(?:send|check))))$/i;

export interface ProxiedRequest {
  url: string;
  method: 'GET' | 'POST';
  body: unknown;
  token: string | undefined;
}

type Validation = { ok: true; value: ProxiedRequest } | { ok: false; error: string };

/**
 * The provider segment is decoded before it is judged: a%2Fb fits the pattern but hides a slash,
 * and %ff makes decoding throw, which counts as a refusal.
 */
function isProviderPath(path: string): boolean {
  const segment = PROVIDER_PATH.exec(path)?.[1];
  if (!segment) return false;
  try {
    return !/^\.\.?$|[/\\]/.test(decodeURIComponent(segment));
  } catch {
    return false;
  }
}

/** The proxy serves a fixed list of sign-on endpoints on one origin; it must never become a relay. */
export function validateOidcHttpRequest(request: unknown, expectedOrigin: string | undefined): Validation {
  const refuse = (error: string) => ({ ok: false, error }) as const;
  if (!isRecord(request)) return refuse('Invalid OIDC request');
  const { method, body, headers } = request;
  if (typeof request.url !== 'string' || (method !== 'GET' && method !== 'POST')) return refuse('Invalid OIDC request');

  const url = parseHttpUrl(request.url);
  if (!url) return refuse('Invalid OIDC URL');
  // Without a configured origin every request ends here, since a parsed origin never equals
  // undefined.
  if (url.origin !== expectedOrigin) return refuse('OIDC origin is not allowed');

  const isLoginPath = LOGIN_PATHS.includes(url.pathname);
  if (!isLoginPath && !isProviderPath(url.pathname)) return refuse('OIDC endpoint is not allowed');
  const expectedMethod = isLoginPath || url.pathname.endsWith('/info') ? 'GET' : 'POST';
  if (method !== expectedMethod) return refuse('Invalid OIDC method');

  // Headers that aren't a record count as no token, but a token of another type is refused.
  const token = isRecord(headers) ? headers.token : undefined;
  if (token !== undefined && typeof token !== 'string') return refuse('Invalid OIDC headers');
  return { ok: true, value: { url: url.href, method, body, token } };
}
