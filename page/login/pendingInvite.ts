// An invitation that the user followed while signed out. It waits here until the root gate joins its space.
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { isInviteCode } from '@/spaces/inviteRules';

const KEY = 'pendingInviteCode';

export function getPendingInviteCode(): string | undefined {
  const code = safeLocalStorage.getItem(KEY);
  return code && isInviteCode(code) ? code : undefined;
}

export function savePendingInviteCode(code: string): void {
  safeLocalStorage.setItem(KEY, code);
}

export function clearPendingInviteCode(): void {
  safeLocalStorage.removeItem(KEY);
}

/** It was accepted by hand. Were it kept, a later sign-in would lead back into a space that was left since. */
export function forgetAcceptedInvite(code: string): void {
  if (getPendingInviteCode() === code) clearPendingInviteCode();
}
