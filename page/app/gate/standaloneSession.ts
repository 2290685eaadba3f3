// A page that opens without the main window often does so in a new window, which has no session of its own.
import { ZERuv } from '@/framework/app/ZERuv';
import { isDesktopPowered } from '@/framework/desktop/desktopBridge';
import { replaceWithShellDocument } from '@/framework/desktop/shellDocument';
import { WINDOW_USER_KEY } from '@/framework/session/ownership';
import { safeLocalStorage, safeSessionStorage } from '@/framework/session/safeStorage';
import { findReusableStoredSessionSid, listStoredSessions, setSessionSid } from '@/framework/session/sessionScope';

/**
 * Takes the window's own session, else another window's. Answers whether the window is signed in then.
 *
 * These pages never show whose account acts, so nothing is adopted while the stored sessions belong to several users,
 * or to another than has used this window. Only a sole session becomes the window's own.
 */
export function ensureSession({ persist }: { persist: boolean }): boolean {
  const { loginInfo } = ZERuv;
  if (!loginInfo.isLogined()) loginInfo.load();
  if (loginInfo.isLogined()) return true;

  const sessions = listStoredSessions(safeLocalStorage);
  const reusableSid = findReusableStoredSessionSid(safeLocalStorage);
  const session = sessions.find(({ sid }) => sid === reusableSid);
  if (!session || session.uid !== (safeSessionStorage.getItem(WINDOW_USER_KEY) ?? session.uid)) return false;

  if (persist && sessions.length === 1) {
    setSessionSid(session.sid);
    loginInfo.load();
  } else {
    loginInfo.token = session.token;
    loginInfo.uid = session.uid;
    loginInfo.name = safeLocalStorage.getItem(`name${session.sid}`) ?? '';
  }
  return true;
}

/**
 * A login may have ended in several tabs, and its user has signed in again in one. Answers whether this one goes on with
 * that, whoever else is signed in. Not with an invitation, which would be accepted unasked. The program's windows find
 * only their own login.
 */
export function adoptRenewedLogin(): boolean {
  const user = safeSessionStorage.getItem(WINDOW_USER_KEY);
  const renewed = listStoredSessions(safeLocalStorage).find(({ uid }) => uid !== '' && uid === user);
  const isInvited = new URLSearchParams(location.search).has('invite');
  if (!renewed || isInvited || isDesktopPowered() || ZERuv.loginInfo.isLogined()) return false;
  setSessionSid(renewed.sid);
  ZERuv.loginInfo.load();
  return true;
}

/** An adopted session lives in memory only. The window takes its id, so that the next page finds the same user. */
export function keepSessionForNextPage(): void {
  const { loginInfo } = ZERuv;
  if (safeSessionStorage.getItem(`token${loginInfo.getSID()}`) === loginInfo.token) return;
  const session = listStoredSessions(safeLocalStorage).find(({ token }) => token === loginInfo.token);
  if (session) setSessionSid(session.sid);
}

/** No window's copy of the expired session is left, or the reloaded page would adopt it again. */
export function clearExpiredStandaloneSessionAndReload(): void {
  ZERuv.loginInfo.logout();
  replaceWithShellDocument();
}
