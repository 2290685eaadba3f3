// A page that opens without the main window often does so in a new window, which has no session of its own.
import { ZERuv } from '@/framework/app/ZERuv';
import { replaceWithShellDocument } from '@/framework/desktop/shellDocument';
import { AUTH_STORAGE_PREFIXES } from '@/framework/session/authStorage';
import type { LoginInfo } from '@/framework/session/loginInfo';
import { type SafeStorage, safeLocalStorage, safeSessionStorage } from '@/framework/session/safeStorage';
import { findReusableStoredSessionSid, listStoredSessions, setSessionSid } from '@/framework/session/sessionScope';

const SESSION_KEY_PREFIXES = AUTH_STORAGE_PREFIXES.filter((prefix) => prefix !== 'device_flag');

/**
 * Fills an empty login session from another window's. These pages never show whose account acts, so nothing is
 * adopted while the stored sessions belong to several users. Only a sole session is saved as the window's own.
 */
function adoptStoredSession(loginInfo: LoginInfo, storage: SafeStorage, { persist = false } = {}): boolean {
  if (loginInfo.token) return false;
  const sessions = listStoredSessions(storage);
  const reusableSid = findReusableStoredSessionSid(storage);
  const session = sessions.find(({ sid }) => sid === reusableSid);
  if (!session) return false;

  loginInfo.token = session.token;
  loginInfo.uid = session.uid;
  loginInfo.name = storage.getItem(`name${session.sid}`) ?? '';
  if (persist && sessions.length === 1) loginInfo.save();
  return true;
}

function recoverZunoSessionFromStorage(persist: boolean): void {
  adoptStoredSession(ZERuv.loginInfo, safeLocalStorage, { persist });
}

/** Takes the window's own session, else another window's. Answers whether the window is signed in then. */
export function ensureSession({ persist }: { persist: boolean }): boolean {
  const { loginInfo } = ZERuv;
  if (!loginInfo.isLogined()) loginInfo.load();
  recoverZunoSessionFromStorage(persist);
  return loginInfo.isLogined();
}

function findSidForToken(storage: SafeStorage, token: string | undefined): string | null {
  return listStoredSessions(storage).find((session) => session.token === token)?.sid ?? null;
}

/** An adopted session lives in memory only. The window takes its id, so that the next page finds the same user. */
export function keepSessionForNextPage(): void {
  const { loginInfo } = ZERuv;
  if (loginInfo.getStorageItemForSID('token') === loginInfo.token) return;
  const sid = findSidForToken(safeLocalStorage, loginInfo.token);
  if (sid) setSessionSid(sid);
}

function clearSessionsWithToken(token: string, ...storages: SafeStorage[]): void {
  const sids = storages.flatMap((storage) =>
    storage
      .keys()
      .filter((key) => key.startsWith('token') && key !== 'tokenCallback' && storage.getItem(key) === token)
      .map((key) => key.slice('token'.length)),
  );
  const keys = sids.flatMap((sid) => SESSION_KEY_PREFIXES.map((prefix) => prefix + sid));
  for (const storage of storages) {
    for (const key of keys) storage.removeItem(key);
  }
}

/** Removes every window's copy of the expired session, or the reloaded page would adopt it again. */
export function clearExpiredStandaloneSessionAndReload(): void {
  const { token } = ZERuv.loginInfo;
  ZERuv.loginInfo.logout();
  if (token) clearSessionsWithToken(token, safeSessionStorage, safeLocalStorage);
  replaceWithShellDocument();
}
