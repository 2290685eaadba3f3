import type { PendingOidcLogin } from '../oidc/pendingLogin';

const DEFAULT_RETURN_TO = '/';

export interface BindLink {
  token: string;
  authcode: string;
  /** A path on the page's own origin. */
  returnTo: string;
  provider: string | undefined;
}

export function parseBindEntryParams(search: string, origin = location.origin): BindLink | undefined {
  const query = new URLSearchParams(search);
  const token = query.get('token');
  if (!token) return undefined;
  return {
    token,
    authcode: query.get('authcode') ?? '',
    returnTo: sanitizeReturnTo(query.get('return_to') ?? '', origin),
    provider: query.get('provider') ?? undefined,
  };
}

/**
 * Only the window that started the sign-on may finish it. A stranger could otherwise send the link of their own
 * sign-on to someone, whose password would then link the stranger's identity to that person's account.
 */
export function belongsToSignOn(link: BindLink, pending: PendingOidcLogin | undefined): boolean {
  if (!pending || link.authcode !== pending.authcode) return false;
  return !link.provider || link.provider === pending.providerId;
}

function sanitizeReturnTo(value: string, origin: string): string {
  const isPlainPath = value.startsWith('/') && !value.startsWith('//') && !/\\|%5c/i.test(value);
  return isPlainPath && URL.parse(value, origin)?.origin === origin ? value : DEFAULT_RETURN_TO;
}

/** Someone who has just signed in has no business on the login page. */
export function postLoginReturnTo(returnTo: string): string {
  return /^\/login(?:[/?#]|$)/.test(returnTo) ? DEFAULT_RETURN_TO : returnTo;
}
