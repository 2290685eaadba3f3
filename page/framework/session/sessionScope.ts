// Each window has a login session of its own. Its fields are stored under their name followed by the session id.
import { durableLocalStorage } from '../durable/durableStorage';
import { eraseSessionValues, SID_KEY } from './ownership';
import { type SafeStorage, safeLocalStorage, safeSessionStorage } from './safeStorage';

const LAST_SID_KEY = 'zuno.session.last_sid';
const TOKEN_PREFIX = 'token';
const SERVICE_KEY = 'zuno.session.service';
const ENDED_KEY = 'zuno.session.ended_logins';
const ENDED_KEPT = 50;

/** What new windows find of a login, beside its token. */
export const SHARED_FIELDS = [
  'uid',
  'short_no',
  'app_id',
  'name',
  'role',
  'is_work',
  'sex',
  'login_provider',
  'device_flag',
];

/** Stands in for session storage where that is blocked. */
let sidInMemory = '';

export interface StoredSession {
  sid: string;
  token: string;
  uid: string;
}

export function getSessionSid(): string {
  return ensureSessionSid();
}

/** Chooses the window's session id and keeps it. */
export function ensureSessionSid(): string {
  return setSessionSid(
    new URLSearchParams(globalThis.location?.search).get('sid') ||
      safeSessionStorage.getItem(SID_KEY) ||
      sidInMemory ||
      findReusableStoredSessionSid(safeLocalStorage) ||
      getReusableLastActiveSid() ||
      randomSid(),
  );
}

/** For a login that other tabs know nothing of. They may share the present id, and go on as whoever they are. */
export function renewSessionSid(): void {
  setSessionSid(randomSid());
}

/** An empty id lets the next `getSessionSid` choose again. */
export function setSessionSid(sid: string): string {
  sidInMemory = sid;
  if (sid) safeSessionStorage.setItem(SID_KEY, sid);
  else safeSessionStorage.removeItem(SID_KEY);
  return sid;
}

export function markSessionSidActive(sid: string): void {
  if (sid) safeLocalStorage.setItem(LAST_SID_KEY, sid);
}

/** The sessions that hold a token, in the storage's own order. */
export function listStoredSessions(storage: SafeStorage): StoredSession[] {
  return storage.keys().flatMap((key) => {
    if (!key.startsWith(TOKEN_PREFIX) || key === 'tokenCallback') return [];
    const sid = key.slice(TOKEN_PREFIX.length);
    const token = storage.getItem(key);
    return sid && token ? [{ sid, token, uid: storage.getItem(`uid${sid}`) ?? '' }] : [];
  });
}

/** No new window finds them any more. Those that are open go on with copies of their own. */
export function forgetStoredSessions(isMeant: (session: StoredSession) => boolean): void {
  for (const { sid, token } of listStoredSessions(safeLocalStorage).filter(isMeant)) {
    for (const name of [TOKEN_PREFIX, ...SHARED_FIELDS]) safeLocalStorage.removeItem(name + sid);
    noteLogin(token, true);
  }
}

/** A browser that was killed may bring back a login that had ended. */
export const hasEnded = (token: string) => endedLogins().includes(traceOf(token));

/** The service may give a token again after its login had ended. */
export function noteLogin(token: string, ended: boolean): void {
  // Written before the database is open, it would make the next recovery drop all copies as outdated.
  if (!ended && !hasEnded(token)) return;
  const others = endedLogins().filter((trace) => trace !== traceOf(token));
  const noted = ended ? [...others, traceOf(token)].slice(-ENDED_KEPT) : others;
  durableLocalStorage.setItem(ENDED_KEY, noted.join(' '));
}

/** Tells a token apart, and is of no use to anybody. */
const traceOf = (token: string) => token.slice(-8);

const endedLogins = () => durableLocalStorage.getItem(ENDED_KEY)?.split(' ') ?? [];

/** A login is for the service that gave it. The port doesn't count: that of a local service changes. */
export function keepToService(address: string): void {
  const { hostname } = new URL(address);
  const isAnother = (storage: SafeStorage) => (storage.getItem(SERVICE_KEY) ?? hostname) !== hostname;
  if (isAnother(safeLocalStorage)) forgetStoredSessions(() => true);
  // A window that is only reloaded still has its copy.
  if (isAnother(safeSessionStorage)) eraseSessionValues();
  for (const storage of [safeLocalStorage, safeSessionStorage]) storage.setItem(SERVICE_KEY, hostname);
}

/** A new window takes over a stored session only when there is no doubt whose it is. */
export function findReusableStoredSessionSid(storage: SafeStorage): string {
  const [first, ...others] = listStoredSessions(storage);
  if (!first) return '';
  return others.every(({ uid }) => uid !== '' && uid === first.uid) ? first.sid : '';
}

function getReusableLastActiveSid(): string {
  const sid = safeLocalStorage.getItem(LAST_SID_KEY);
  return sid && safeLocalStorage.getItem(TOKEN_PREFIX + sid) ? sid : '';
}

/** Answers whether the page's address carried a session id. */
export function stripSessionSidFromUrl(): boolean {
  if (!new URLSearchParams(location.search).has('sid')) return false;
  try {
    history.replaceState(history.state, '', removeSidFromPath(location.href));
    return true;
  } catch {
    // A document whose address cannot change keeps the id there, which does no harm.
    return false;
  }
}

/** The path, query and fragment of an address, without its "sid". */
export function removeSidFromPath(path: string): string {
  const url = URL.parse(path, globalThis.location?.origin);
  if (!url) return path;
  if (url.searchParams.has('sid')) url.searchParams.delete('sid');
  return url.pathname + url.search + url.hash;
}

function randomSid(): string {
  return Math.random().toString(36).slice(2).padEnd(6, '0').slice(-6);
}
