// What a window remembers of its sign-on while it is away at the identity provider.

import { readStoredJson, safeSessionStorage } from '@/framework/session/safeStorage';
import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';

const KEY = 'pending_oidc_login';
/**
 * In milliseconds, measured from savedAt.
 */
const OIDC_AUTHCODE_TTL_MS = 300_000;

export interface PendingOidcLogin {
  providerId: string;
  authcode: string;
  savedAt: number;
}

/** False when the storage is blocked. */
export function savePendingOidcLogin(pending: PendingOidcLogin): boolean {
  return safeSessionStorage.setItem(KEY, JSON.stringify(pending));
}

/**
 * A stored value that fails the shape check is answered as undefined, which the flow takes as no
 * sign-on waiting.
 */
export function getPendingOidcLogin(): PendingOidcLogin | undefined {
  const stored = readStoredJson(safeSessionStorage, KEY);
  return isPendingOidcLogin(stored) ? stored : undefined;
}

export function clearPendingOidcLogin(): void {
  safeSessionStorage.removeItem(KEY);
}

export function isPendingExpired({ savedAt }: PendingOidcLogin): boolean {
  // The limit itself counts as expired: a record 299,999 ms old still serves, one 300,000 ms old
  // does not.
  return Date.now() - savedAt >= OIDC_AUTHCODE_TTL_MS;
}

/**
 * A record without a finite savedAt is turned down because its age would be NaN, and
 * isPendingExpired would then answer false for good.
 */
function isPendingOidcLogin(value: unknown): value is PendingOidcLogin {
  return (
    isJsonObject(value) &&
    textOf(value.providerId) !== '' &&
    textOf(value.authcode) !== '' &&
    Number.isFinite(value.savedAt)
  );
}
