import { countActs } from '../controls/usePage';
import { carry, type Fetch } from './http';
import { noticeRefusal } from './outdated';

const REDIRECT_STATUSES = [301, 302, 303, 307, 308];

/**
 * `fetch` for a request that carries the login token. The platform takes a custom header along wherever a redirect
 * leads; this follows a redirect only within the origin that was asked, and otherwise fails like a lost connection.
 * Only a request with `onUploadProgress` goes wherever it is sent on to, since nothing can stop an XMLHttpRequest there.
 */
export async function fetchWithinOrigin(address: string, init: RequestInit, send: Fetch = carry): Promise<Response> {
  const askedAfter = countActs();
  const response = await follow(address, init, send);
  noticeRefusal(init.method, response, askedAfter);
  return response;
}

async function follow(address: string, init: RequestInit, send: Fetch): Promise<Response> {
  const origin = originOf(address);
  if (origin === globalThis.location?.origin) return send(address, { ...init, mode: 'same-origin' });

  const response = await send(address, { ...init, redirect: 'manual' });
  if (response.type !== 'opaqueredirect' && !REDIRECT_STATUSES.includes(response.status)) return response;

  // A page may not read where another origin redirects to, so a bare GET, which changes nothing, finds out.
  const scout = await send(address, { signal: init.signal, credentials: 'omit' });
  await scout.body?.cancel();
  if (!scout.redirected || originOf(scout.url) !== origin) throw new TypeError('The redirect was not followed');
  return send(scout.url, { ...init, redirect: 'error' });
}

function originOf(address: string): string | undefined {
  return URL.parse(address, globalThis.location?.href)?.origin;
}
