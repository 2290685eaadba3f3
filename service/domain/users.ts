import type { Service } from '../service';
import { nextNumber, table } from '../store/table';
import { invalid, type Language, notFound, Refusal } from './Refusal';
import { matchesPassword } from './secrets';

export interface BotCommand {
  command: string;
  description: string;
}

export interface User {
  /** Also the user name. */
  uid: string;
  name: string;
  shortNo: string;
  sex: number;
  email?: string;
  phone?: { countryCode: string; number: string };
  /** Chosen in the settings; every later login names it. */
  language?: Language;
  /** Absent for bots and for accounts that sign in elsewhere. */
  passwordHash?: string;
  robot?: boolean;
  /** Of a bot: who owns it, what it is for, and the commands that it offers. */
  creatorUid?: string;
  description?: string;
  commands?: BotCommand[];
  /** Of a bot: a request for its friendship waits for an answer. */
  asksOwner?: boolean;
  /** The key of an uploaded picture in the object store. */
  avatarKey?: string;
  realName?: { name: string; verifiedAt: number };
  lastOffline?: number;
  /** Counts as online without a connection, which bots never have. */
  seemsOnline?: boolean;
}

/** The system's own bot, which belongs to no space and which everybody may write to. */
export const BOT_FATHER = 'botfather';

/** What a webhook's messages carry before its id. Clients trust such a sender with cards, so no user may begin so. */
export const WEBHOOK_UID_PREFIX = 'iwh_';

export const users = table<User>('users');

/** A uid is part of paths and channel ids, and must not look like a space prefix. */
const UID_PATTERN = /^(?!s[0-9a-f]{32}_)[a-z0-9][a-z0-9_-]{0,39}$/i;
const SHORT_NO_BASE = 10_000;

export function createUser(service: Service, fields: Omit<User, 'shortNo' | 'sex'> & { sex?: number }): User {
  if (!UID_PATTERN.test(fields.uid) || fields.uid.startsWith(WEBHOOK_UID_PREFIX)) throw invalid('username');
  if (users(service).has(fields.uid)) throw new Refusal(400, 'err.server.user.name_taken', '该用户名已存在');
  if (fields.email) requireFreeEmail(service, fields.email);
  const user = { sex: 0, ...fields, shortNo: String(SHORT_NO_BASE + nextNumber(service, 'shortNo')) };
  users(service).set(user.uid, user);
  return user;
}

export function getUser(service: Service, uid: string): User {
  const user = users(service).get(uid);
  if (!user) throw notFound('user');
  return user;
}

export function nameOf(service: Service, uid: string): string {
  return users(service).get(uid)?.name ?? uid;
}

export function findUserByEmail(service: Service, email: string): User | undefined {
  const wanted = email.trim().toLowerCase();
  return [...users(service).values()].find((user) => user.email?.toLowerCase() === wanted);
}

/** By the whole number, with or without its country code. */
export function findUserByPhone(service: Service, typed: string): User | undefined {
  const digits = typed.replace(/^\+|[\s-]/g, '');
  return [...users(service).values()].find(
    ({ phone }) => phone && [phone.number, phone.countryCode + phone.number].includes(digits),
  );
}

export function requireFreeEmail(service: Service, email: string): void {
  if (findUserByEmail(service, email)) throw new Refusal(400, 'err.server.user.email_taken', '该邮箱已注册');
}

/** An unknown account and a wrong password are refused alike. */
export async function checkPassword(user: User | undefined, password: string): Promise<User> {
  const matches = await matchesPassword(password, user?.passwordHash);
  if (!user || !matches) throw new Refusal(400, 'err.server.user.bad_credentials', '用户名或密码错误');
  return user;
}

export function realNameFields({ realName }: User) {
  return {
    realname_verified: realName ? 1 : 0,
    real_name: realName?.name ?? '',
    realname_verified_at: realName?.verifiedAt ?? 0,
  };
}
