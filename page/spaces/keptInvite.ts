// An invitation that couldn't be accepted right after a sign-in, but may be at its user's next one. What belongs to the
// session is erased between the two.
import { ZERuv } from '@/framework/app/ZERuv';
import { safeLocalStorage } from '@/framework/session/safeStorage';

const keyOfUser = () => `zuno:kept-invite:${ZERuv.loginInfo.uid}`;

export function getKeptInvite(): string | undefined {
  return safeLocalStorage.getItem(keyOfUser()) ?? undefined;
}

export function keepInvite(code: string): void {
  safeLocalStorage.setItem(keyOfUser(), code);
}

export function forgetKeptInvite(code: string): void {
  if (getKeptInvite() === code) safeLocalStorage.removeItem(keyOfUser());
}
