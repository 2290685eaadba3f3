import { SESSION_ENDED_KEY, WINDOW_USER_KEY } from './ownership';
import { safeLocalStorage, safeSessionStorage } from './safeStorage';
import { forgetStoredSessions, getSessionSid, markSessionSidActive, noteLogin, SHARED_FIELDS } from './sessionScope';

/**
 * The window's login session. Each window that uses a login has a copy of its own, which lasts as long as the window.
 * Another lies in local storage for new windows to find: only a sign-in puts its token there, so a login that has ended
 * anywhere can't come back.
 */
export class LoginInfo {
  appID = '';
  shortNo = '';
  name = '';
  role = '';
  isWork = false;
  sex = 0;
  /** "local", or the id of the identity provider. */
  loginProvider: string | undefined;
  deviceFlag: number | undefined;
  /** Unknown in a window that took the session over from another. */
  realnameVerified: boolean | undefined;
  realName: string | undefined;
  realnameVerifiedAt: number | undefined;

  #uid = '';
  #token: string | undefined;
  #sessionRevision = 0;

  get uid(): string {
    return this.#uid;
  }

  set uid(uid: string) {
    if (uid !== this.#uid) this.#sessionRevision++;
    this.#uid = uid;
  }

  get token(): string | undefined {
    return this.#token;
  }

  set token(token: string | undefined) {
    if (token !== this.#token) this.#sessionRevision++;
    this.#token = token;
  }

  /** Grows with every change of user or token; a request compares it to drop a late answer. */
  get sessionRevision(): number {
    return this.#sessionRevision;
  }

  isLogined(): boolean {
    return Boolean(this.#token);
  }

  selfDisplayName(): string {
    return (this.realnameVerified && this.realName) || this.name || '';
  }

  load(): void {
    const sid = this.getSID();
    const read = (name: string) => safeSessionStorage.getItem(name + sid) ?? safeLocalStorage.getItem(name + sid) ?? '';
    this.uid = read('uid');
    this.shortNo = read('short_no');
    this.token = read('token');
    this.name = read('name');
    this.appID = read('app_id');
    this.role = read('role');
    this.isWork = read('is_work') === '1';
    this.sex = read('sex') === '1' ? 1 : 0;
    this.loginProvider = read('login_provider') || undefined;
    this.deviceFlag = toNumber(read('device_flag'));
    this.realnameVerified = toFlag(read('realname_verified'));
    this.realName = read('real_name') || undefined;
    const verifiedAt = toNumber(read('realname_verified_at')) ?? 0;
    this.realnameVerifiedAt = verifiedAt > 0 ? verifiedAt : undefined;
    if (this.#token) this.#keepOwnCopy();
  }

  /** Stores a change. New windows see it for as long as they find the login. */
  save(): void {
    this.#keepOwnCopy();
    const sid = this.getSID();
    if (!this.#token || safeLocalStorage.getItem(`token${sid}`) !== this.#token) return;
    const values = this.#storedForm();
    for (const name of SHARED_FIELDS) safeLocalStorage.setItem(name + sid, values[name] ?? '');
    markSessionSidActive(sid);
  }

  /** Stores a new login, which new windows find from now on. */
  saveSignIn(): void {
    const token = this.#token ?? '';
    safeLocalStorage.setItem(`token${this.getSID()}`, token);
    noteLogin(token, false);
    this.save();
  }

  /** Ends this window's session. The application's logout does the rest. */
  logout(): void {
    const ended = this.#token;
    forgetStoredSessions(({ token }) => token === ended);
    this.token = undefined;
    this.uid = '';
    this.appID = '';
    this.shortNo = '';
    this.name = '';
    this.role = '';
    this.isWork = false;
    this.sex = 0;
    this.loginProvider = undefined;
    this.deviceFlag = undefined;
    this.realnameVerified = undefined;
    this.realName = undefined;
    this.realnameVerifiedAt = undefined;
    const sid = this.getSID();
    for (const name of Object.keys(this.#storedForm())) safeSessionStorage.removeItem(name + sid);
  }

  getSID(): string {
    return getSessionSid();
  }

  #keepOwnCopy(): void {
    const sid = this.getSID();
    for (const [name, value] of Object.entries(this.#storedForm())) {
      if (value === undefined) safeSessionStorage.removeItem(name + sid);
      else safeSessionStorage.setItem(name + sid, value);
    }
    safeSessionStorage.setItem(WINDOW_USER_KEY, this.uid);
    if (this.#token) safeSessionStorage.removeItem(SESSION_ENDED_KEY);
  }

  /** Every key of the session; one without a value is not stored. */
  #storedForm(): Record<string, string | undefined> {
    return {
      app_id: this.appID || '',
      short_no: this.shortNo || '',
      uid: this.uid || '',
      token: this.token || '',
      name: this.name || '',
      role: this.role || '',
      is_work: fromFlag(this.isWork),
      sex: fromFlag(this.sex === 1),
      login_provider: this.loginProvider || '',
      device_flag: this.deviceFlag?.toString() ?? '',
      realname_verified: this.realnameVerified === undefined ? undefined : fromFlag(this.realnameVerified),
      real_name: this.realName || undefined,
      realname_verified_at: this.realnameVerifiedAt?.toString(),
    };
  }
}

const fromFlag = (flag: boolean) => (flag ? '1' : '0');

const toFlag = (text: string) => (text === '1' || text === '0' ? text === '1' : undefined);

const toNumber = (text: string) => (text !== '' && Number.isFinite(Number(text)) ? Number(text) : undefined);
