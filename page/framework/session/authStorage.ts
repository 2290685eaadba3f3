import { safeLocalStorage, safeSessionStorage } from './safeStorage';
import { CROSS_TAB_KEYS } from './storageService';

const AUTH_STORAGE_KEYS = [
  'currentSpaceId',
  'pending_oidc_login',
  'zuno.mail.authorize.pending-search',
  'zuno.mail.authorize.recovery-attempt',
  'zuno.docs.standaloneReturn',
];

export const AUTH_STORAGE_PREFIXES = [...CROSS_TAB_KEYS, 'realname_verified', 'real_name', 'realname_verified_at'];

/** Of a chat's conversation with the summary agent, which would show the next account what this one quoted. */
const AGENT_CHAT_PREFIX = 'agent-chat-';

const POST_LOGOUT_KEY = 'zuno_oidc_post_logout_cleanup';

const isAuthKey = (key: string) =>
  AUTH_STORAGE_KEYS.includes(key) ||
  [...AUTH_STORAGE_PREFIXES, AGENT_CHAT_PREFIX].some((prefix) => key.startsWith(prefix));

/** Removes the stored sessions of every session id, so that no new window can take one over. */
export function clearAuthStorage(): void {
  for (const storage of [safeSessionStorage, safeLocalStorage]) {
    for (const key of storage.keys().filter(isAuthKey)) storage.removeItem(key);
  }
}

/** Notes that the page leaves for the identity provider, so that its next load sweeps once more. */
export function markOidcPostLogoutCleanup(): boolean {
  return safeSessionStorage.setItem(POST_LOGOUT_KEY, '1');
}

export function consumeOidcPostLogoutCleanup(): boolean {
  if (safeSessionStorage.getItem(POST_LOGOUT_KEY) !== '1') return false;
  safeSessionStorage.removeItem(POST_LOGOUT_KEY);
  return true;
}
