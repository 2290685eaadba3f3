// Whose a stored value is, and therefore when it goes. A new key needs a line here only when it is an exception.
//
// Session storage is the window's. What lies there is its user's and goes with the session.
// Local storage is the computer's. What is one user's there names them in its key, so that nobody else ever finds it.
// A login lies in both; see `LoginInfo`.

import { safeLocalStorage, safeSessionStorage } from './safeStorage';

export const SID_KEY = 'zuno.session.sid';
/** The id of the user who was signed in last in this window. */
export const WINDOW_USER_KEY = 'zuno.session.uid';

/** Set when the window's session has ended by itself, until the window has another. */
export const SESSION_ENDED_KEY = 'zuno.session.ended';

/** In session storage, and the window's own, whoever uses it. */
const WINDOW_KEYS = [SID_KEY, WINDOW_USER_KEY, SESSION_ENDED_KEY, 'deviceId', 'theme-mode', 'vz_version_reload_count'];

/** In session storage, but with the user's name on it: they may come back after their session has expired. */
const WAITING_PREFIXES = ['zuno.draft:', 'zuno:last-space:', 'summary-workbench-session:'];

/** In both storages, and so private that it doesn't wait for a user who has signed out. The user's id follows. */
const PRIVATE_PREFIXES = ['agent-chat-session:', 'agent-chat-request:', 'agent-chat-referenced:'];

/** A session has ended, in whichever way. */
export function eraseSessionValues(): void {
  const stays = (key: string) => WINDOW_KEYS.includes(key) || WAITING_PREFIXES.some((prefix) => key.startsWith(prefix));
  for (const key of safeSessionStorage.keys()) if (!stays(key)) safeSessionStorage.removeItem(key);
  // It names nobody, because earlier versions had one space for all users.
  safeLocalStorage.removeItem('currentSpaceId');
}

/** The user has asked to sign out. */
export function erasePrivateValues(uid: string): void {
  const workbench = `summary-workbench-session:v2:${encodeURIComponent(uid)}:`;
  // An earlier version named nobody.
  const isPrivate = (key: string) =>
    key.startsWith(workbench) ||
    PRIVATE_PREFIXES.some(
      (prefix) => key.startsWith(prefix) && (key.startsWith(`${prefix}${uid}/`) || !key.includes('/')),
    );
  for (const storage of [safeLocalStorage, safeSessionStorage]) {
    for (const key of storage.keys()) if (isPrivate(key)) storage.removeItem(key);
  }
}
