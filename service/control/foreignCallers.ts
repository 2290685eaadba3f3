import type { IncomingMessage } from 'node:http';
import { isIP } from 'node:net';
import { isTrustedOrigin } from '../http/crossOrigin';

const LOOPBACK_ADDRESS = /^(::ffff:)?127\.|^::1$/;

/**
 * Whether a page of another site is calling. It either names its origin, or has pointed its own host name at this
 * machine: the browser then names no origin and lets it read the answers, with every token in the request log.
 */
export function isForeignCaller({ headers, socket }: IncomingMessage): boolean {
  if (headers.origin) return !isTrustedOrigin(headers.origin);
  const hostName = (headers.host ?? '').replace(/:\d+$/, '').replace(/^\[|\]$/g, '');
  return LOOPBACK_ADDRESS.test(socket.localAddress ?? '') && hostName !== 'localhost' && !isIP(hostName);
}
