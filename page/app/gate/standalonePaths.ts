// The addresses of the pages that open without the main window.
import { type SafeStorage, safeSessionStorage } from '@/framework/session/safeStorage';

const STANDALONE_SUMMARY_PATH = /^\/s\/([\w-]+)\/?$/;
const STANDALONE_SUMMARY_SHARE_PATH = /^\/s\/share\/([\w-]+)\/?$/;

export const MAIL_AUTHORIZE_PATH = '/mail/authorize';
const MAIL_AUTHORIZE_SEARCH_KEY = 'zuno.mail.authorize.pending-search';

export function parseStandaloneSummaryTaskNo(path: string): string | null {
  return STANDALONE_SUMMARY_PATH.exec(path)?.[1] ?? null;
}

export function parseStandaloneSummaryShareId(path: string): string | null {
  return STANDALONE_SUMMARY_SHARE_PATH.exec(path)?.[1] ?? null;
}

export function isStandaloneSummaryPath(path: string): boolean {
  return STANDALONE_SUMMARY_PATH.test(path);
}

export function isMailAuthorizePath(path: string): boolean {
  return path.replace(/\/+$/, '') === MAIL_AUTHORIZE_PATH;
}

/** The authorisation page takes its code out of the address, so the query that carried it is kept in the storage. */
export function resolveMailAuthorizeSearch(
  path: string,
  search: string,
  storage: SafeStorage = safeSessionStorage,
): string {
  if (!isMailAuthorizePath(path)) return search;
  if (!new URLSearchParams(search).get('code')?.trim()) return storage.getItem(MAIL_AUTHORIZE_SEARCH_KEY) || search;
  storage.setItem(MAIL_AUTHORIZE_SEARCH_KEY, search);
  return search;
}
