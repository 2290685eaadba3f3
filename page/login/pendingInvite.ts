// An invitation that was followed in this window. It waits here until its user has signed in, or has a first space.
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { isInviteCode } from '@/spaces/inviteRules';

const KEY = 'pendingInviteCode';

export function getPendingInviteCode(): string | undefined {
  const code = safeSessionStorage.getItem(KEY);
  return code && isInviteCode(code) ? code : undefined;
}

export function savePendingInviteCode(code: string): void {
  safeSessionStorage.setItem(KEY, code);
}

export function clearPendingInviteCode(): void {
  safeSessionStorage.removeItem(KEY);
}

/** It was accepted by hand. Were it kept, a later sign-in would lead back into a space that was left since. */
export function forgetAcceptedInvite(code: string): void {
  if (getPendingInviteCode() === code) clearPendingInviteCode();
}
