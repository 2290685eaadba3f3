/*
 * Decides which web origins may read the service's answers. The middleware sets its headers on
 * Node's raw response before any route runs, so refusals carry them as well. It answers each
 * OPTIONS request itself and passes the others on.
 */
import type { Next } from 'hono';
import type { HttpContext } from './context';

const SHELL_ORIGIN = 'https://app.local';
const LOOPBACK_ORIGIN = /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/;

export function isTrustedOrigin(origin: string): boolean {
  return origin === SHELL_ORIGIN || LOOPBACK_ORIGIN.test(origin);
}

/** Lets the shell's page and pages on this machine call the service, and nobody else. */
export async function allowCrossOrigin(http: HttpContext, next: Next): Promise<Response | undefined> {
  const { outgoing } = http.env;
  const origin = http.req.header('origin') ?? '';
  // Caches must keep answers apart by origin, and by encoding because page files may be gzipped.
  outgoing.setHeader('vary', 'Origin, Accept-Encoding');
  if (isTrustedOrigin(origin)) {
    outgoing.setHeader('access-control-allow-origin', origin);
    outgoing.setHeader('access-control-expose-headers', 'etag, content-range, content-disposition, accept-ranges');
  }
  if (http.req.method !== 'OPTIONS') {
    await next();
    return undefined;
  }
  return http.body(null, 204, {
    'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
    'access-control-allow-headers': http.req.header('access-control-request-headers') ?? '',
    'access-control-allow-private-network': 'true',
    'access-control-max-age': '7200',
  });
}
