/*
 * Decides whether an address from the page may be opened to sign the user out, and reads from an
 * accepted address where the provider will send the window. The checks run in a fixed order and
 * stop at the first refusal, whose key selects the hint for the log. The redirect is extracted
 * without repeating the checks, so pass only an address that validation has accepted; a malformed
 * one throws.
 */
import {
  OIDC_END_SESSION_PATH_SUFFIXES,
  OIDC_END_SESSION_QUERY_ALLOWLIST,
  OIDC_END_SESSION_REDIRECT_KEYS,
} from '@shared/endSession';
import { parseUrl } from '../addresses';
import { isFilledText } from '../values';

/** Why an end-session address is refused, with the hint for whoever reads the log. */
export const END_SESSION_REFUSALS = {
  'not-string': 'the value is not a non-empty string',
  'invalid-url': 'the address is malformed',
  scheme: 'an end-session endpoint must use https',
  origin: "the provider's origin is missing from the trusted sign-out origins",
  userinfo: 'the address carries embedded credentials',
  fragment: 'the address carries a fragment',
  path: 'the path does not end in an end-session segment',
  'query-unknown': 'the address carries a query parameter outside the allow-list',
  'redirect-duplicate':
    'a redirect parameter occurs more than once; the address is refused rather than guessing which value the provider would follow',
  'redirect-parse': 'a redirect parameter is not a valid address',
  'redirect-origin':
    "the origin of the post-sign-out address (the web application's origin, not the provider's) is missing from the trusted sign-out origins",
};

/**
 * Derived from the table, so a new reason can't be used without a hint.
 */
export type EndSessionRefusal = keyof typeof END_SESSION_REFUSALS;

type Validation = { ok: true; value: string } | { ok: false; reason: EndSessionRefusal };

export function validateOpenExternalUrl(value: unknown, trustedOrigins: ReadonlySet<string>): Validation {
  const refuse = (reason: EndSessionRefusal) => ({ ok: false, reason }) as const;
  if (!isFilledText(value)) return refuse('not-string');
  const url = parseUrl(value);
  if (!url) return refuse('invalid-url');
  if (url.protocol !== 'https:') return refuse('scheme');
  if (!trustedOrigins.has(url.origin)) return refuse('origin');
  if (url.username || url.password) return refuse('userinfo');
  if (url.hash) return refuse('fragment');

  // One trailing slash and the letter case are ignored, so /oauth/Logout/ yields "logout", while
  // /logout/now yields "now" and is refused.
  const lastSegment = url.pathname.replace(/\/$/, '').toLowerCase().split('/').at(-1) ?? '';
  if (!OIDC_END_SESSION_PATH_SUFFIXES.includes(lastSegment)) return refuse('path');
  const keys = [...url.searchParams.keys()];
  if (keys.some((key) => !OIDC_END_SESSION_QUERY_ALLOWLIST.includes(key))) return refuse('query-unknown');

  for (const key of OIDC_END_SESSION_REDIRECT_KEYS) {
    const values = url.searchParams.getAll(key);
    if (values.length === 0) continue;
    if (values.length > 1) return refuse('redirect-duplicate');
    // Relative targets resolve against the end-session address: /bye stays on the provider's
    // origin, but //evil.example names another host and fails the origin check.
    const target = parseUrl(values[0], url.href);
    if (!target) return refuse('redirect-parse');
    if (!trustedOrigins.has(target.origin)) return refuse('redirect-origin');
  }
  return { ok: true, value: url.href };
}

/** Where the provider will send the window once it has signed the user out. */
export function extractEndSessionRedirect(endSessionUrl: string): string | undefined {
  const { searchParams } = new URL(endSessionUrl);
  // The order of the key list decides, not the order in the address; empty values are skipped.
  const target = OIDC_END_SESSION_REDIRECT_KEYS.map((key) => searchParams.get(key)).find(isFilledText);
  return parseUrl(target, endSessionUrl)?.href;
}
