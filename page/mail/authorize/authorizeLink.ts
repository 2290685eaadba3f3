// The address of the authorization page. The root gate needs it too, so the sign-in page loads this file.
import { safeSessionStorage } from '@/framework/session/safeStorage';

export const MAIL_AUTHORIZE_PATH = '/mail/authorize';

/** Tells the window that the link has done its work, or never will, so that no sign-in leads back to it. */
export const MAIL_AUTHORIZATION_RESOLVED_EVENT = 'zuno-mail-authorization-resolved';

/** A logout clears it. */
export const PENDING_SEARCH_KEY = 'zuno.mail.authorize.pending-search';

export function isMailAuthorizePath(path: string): boolean {
  return path.replace(/\/+$/, '') === MAIL_AUTHORIZE_PATH;
}

/** The page takes its code out of the address, so the query that carried it is kept in the storage. */
export function resolveMailAuthorizeSearch(path: string, search: string): string {
  if (!isMailAuthorizePath(path)) return search;
  if (!new URLSearchParams(search).get('code')?.trim()) return safeSessionStorage.getItem(PENDING_SEARCH_KEY) || search;
  safeSessionStorage.setItem(PENDING_SEARCH_KEY, search);
  return search;
}
