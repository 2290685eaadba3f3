// How an authorization link outlives the page that it was opened in.
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { isMailAuthorizePath, MAIL_AUTHORIZATION_RESOLVED_EVENT, PENDING_SEARCH_KEY } from './authorizeLink';

/** The code for which a sign-in was asked. A logout clears it. */
const RECOVERY_ATTEMPT_KEY = 'zuno.mail.authorize.recovery-attempt';

/** Takes the code out of the address and the history, where others could read it. */
export function stripMailAuthorizeCodeFromUrl(): void {
  const url = new URL(location.href);
  if (!isMailAuthorizePath(url.pathname) || !url.searchParams.has('code')) return;
  url.searchParams.delete('code');
  history.replaceState(history.state, '', url.pathname + url.search + url.hash);
}

/** The link is done with: nothing leads back to it any more. */
export function resolveMailAuthorization(): void {
  safeSessionStorage.removeItem(PENDING_SEARCH_KEY);
  window.dispatchEvent(new Event(MAIL_AUTHORIZATION_RESOLVED_EVENT));
}

/** Each code may ask for one new sign-in, or a service that refuses every login would ask for ever. */
export function claimMailAuthorizationRecoveryAttempt(code: string): boolean {
  if (safeSessionStorage.getItem(RECOVERY_ATTEMPT_KEY) === code) return false;
  safeSessionStorage.setItem(RECOVERY_ATTEMPT_KEY, code);
  return true;
}

export function clearMailAuthorizationRecoveryAttempt(code: string): void {
  if (safeSessionStorage.getItem(RECOVERY_ATTEMPT_KEY) === code) safeSessionStorage.removeItem(RECOVERY_ATTEMPT_KEY);
}
