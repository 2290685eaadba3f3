/*
 * Decides whether a cookie matches a filter, which holds either a domain or a full address.
 */
import type { Cookie, CookieFilter } from '../types';

/**
 * The added dot keeps `evilid.test` from counting as part of `id.test`.
 */
const isWithin = (host: string, domain: string) => host === domain || host.endsWith(`.${domain}`);

export function matchesCookie(cookie: Cookie, filter: CookieFilter): boolean {
  const domain = cookie.domain.replace(/^\./, '');
  if ('domain' in filter) return isWithin(domain, filter.domain.replace(/^\./, ''));

  const { protocol, hostname, pathname } = new URL(filter.address);
  const coversSubdomains = cookie.domain.startsWith('.');
  // The closing slash makes `/auth` cover `/auth/end` but not `/authors`.
  const folder = cookie.path.endsWith('/') ? cookie.path : `${cookie.path}/`;
  return (
    (coversSubdomains ? isWithin(hostname, domain) : hostname === domain) &&
    (pathname === cookie.path || pathname.startsWith(folder)) &&
    (protocol === 'https:' || !cookie.secure)
  );
}
