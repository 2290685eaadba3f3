import { parseHttpOrigin, parseUrl } from '../addresses';

/** The sign-on that one window is waiting for. */
export interface OidcExpectedFlow {
  /** The API origin of the build, never a value from the page. */
  origin: string;
  authcode: string;
  providerId: string;
  authorizeUrl: string;
  expiresAt: number;
}

const CALLBACK_QUERY_KEYS = {
  '/login': ['oidc_error', 'error', 'error_description', 'authcode', 'provider'],
  '/oidc/bind': ['token', 'authcode', 'return_to', 'provider'],
};

interface OidcCallback {
  path: keyof typeof CALLBACK_QUERY_KEYS;
  query: Record<string, string>;
}

type OidcNavigationDecision =
  | { kind: 'callback'; callback: OidcCallback }
  | { kind: 'expired' | 'invalid-callback' | 'authorize' | 'same-origin' | 'external' };

function parseOidcCallback(address: string, expectedOrigin: string): OidcCallback | undefined {
  const url = parseUrl(address);
  if (url?.origin !== expectedOrigin) return undefined;
  const path = url.pathname;
  if (path !== '/login' && path !== '/oidc/bind') return undefined;
  const allowed = [...url.searchParams].filter(([key]) => CALLBACK_QUERY_KEYS[path].includes(key));
  return { path, query: Object.fromEntries(allowed) };
}

/** A login callback may name neither code nor provider: the login screen then resumes from its own record. */
function isMatchingOidcCallback({ path, query }: OidcCallback, authcode: string, providerId: string): boolean {
  if (path === '/oidc/bind') return query.authcode === authcode && query.provider === providerId;
  const isError = query.oidc_error === '1' || 'error' in query;
  if (!isError && query.authcode && query.authcode !== authcode) return false;
  return !query.provider || query.provider === providerId;
}

export function classifyOidcNavigation(address: string, flow: OidcExpectedFlow, now: number): OidcNavigationDecision {
  if (now >= flow.expiresAt) return { kind: 'expired' };
  const callback = parseOidcCallback(address, flow.origin);
  if (callback) {
    const matches = isMatchingOidcCallback(callback, flow.authcode, flow.providerId);
    return matches ? { kind: 'callback', callback } : { kind: 'invalid-callback' };
  }
  if (parseUrl(address)?.href === flow.authorizeUrl) return { kind: 'authorize' };
  return { kind: parseHttpOrigin(address) === flow.origin ? 'same-origin' : 'external' };
}

/** The query with which the shell page comes back. The page knows a bind callback by the route key, set only here. */
export function withTrustedSessionSid({ path, query }: OidcCallback, sid: string): Record<string, string> {
  return path === '/oidc/bind' ? { ...query, sid, __zuno_route: path } : { ...query, sid };
}
