/*
 * Makes and checks addresses that carry their own permission: `presign` puts the grant and an
 * expiry into the query and signs it together with the path, and `checkPresigned` computes that
 * signature again and compares.
 */
import type { Service } from '../service';
import { Refusal } from './Refusal';
import { isSameSecret, sign } from './secrets';
import { nowInSeconds } from './time';

const VALID_SECONDS = 60 * 60;

/** An address that grants exactly what its query says, for an hour, without a token. */
export function presign(
  service: Service,
  origin: string,
  path: string,
  grant: Record<string, string | number>,
): string {
  const url = new URL(path, origin);
  for (const [name, value] of Object.entries(grant)) url.searchParams.set(name, String(value));
  url.searchParams.set('expires', String(nowInSeconds() + VALID_SECONDS));
  // Comes last, because the signature covers each parameter set before it, the expiry included.
  url.searchParams.set('signature', signatureOf(service, url));
  return url.href;
}

export function checkPresigned(service: Service, address: string): void {
  const url = new URL(address);
  const signature = url.searchParams.get('signature') ?? '';
  // The signature wasn't part of the query when it was made, so it must go before the comparison.
  url.searchParams.delete('signature');
  if (!isSameSecret(signature, signatureOf(service, url)) || Number(url.searchParams.get('expires')) < nowInSeconds()) {
    throw new Refusal(
      403,
      'err.server.file.bad_signature',
      '签名无效或已过期',
      'The signature is invalid or has expired.',
    );
  }
}

function signatureOf(service: Service, url: URL): string {
  return sign(service, 'address', url.pathname, url.searchParams.toString());
}
