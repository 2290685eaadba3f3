/*
 * Keeps users' named secrets: the value is sealed before it is stored, and at most its last four
 * characters stay readable. Creating and changing both check that the name is free among the
 * owner's secrets before they touch the entry. Messages are also searched for these names, to
 * record when a secret was last used. Records for clients carry neither the sealed value nor the
 * owner.
 */
import { isJsonObject } from '@/imClient/frames';
import { textOf } from '../im/protocol';
import type { Service } from '../service';
import type { StoredMessage } from '../store/MessageLog';
import { table } from '../store/table';
import { notFound, Refusal } from './Refusal';
import { peopleIn, roomOfKey } from './rooms';
import { randomId, seal } from './secrets';
import { isoTime } from './time';
import { users } from './users';

/** Of a shorter value, four characters would give away too much. */
const MIN_LENGTH_FOR_LAST4 = 12;

export interface SecretFields {
  name: string;
  kind: 'llm' | 'external';
  value: string;
}

/** A key that a user keeps for their agents. */
interface StoredSecret extends Omit<SecretFields, 'value'> {
  id: string;
  uid: string;
  sealed: string;
  last4?: string;
  createdAt: string;
  updatedAt: string;
  lastUsedAt?: string;
}

const storedSecrets = table<StoredSecret>('storedSecrets');

/**
 * Names are compared in this form but stored as typed: "  My   Key " and "my key" count as the
 * same.
 */
const normalForm = (text: string) => text.trim().replace(/\s+/g, ' ').toLowerCase();

export function secretsOf(service: Service, uid: string): StoredSecret[] {
  return [...storedSecrets(service).values()].filter((secret) => secret.uid === uid);
}

/** Another user's is as unknown as one that never was. */
export function getOwnSecret(service: Service, uid: string, id: string): StoredSecret {
  const secret = storedSecrets(service).get(id);
  // The optional chaining covers a missing entry too: its uid is undefined, which differs from the
  // caller's.
  if (secret?.uid !== uid) throw notFound('entry');
  return secret;
}

export function createSecret(service: Service, uid: string, { name, kind, value }: SecretFields): StoredSecret {
  const [id, now] = [randomId(), isoTime()];
  requireFreeName(service, uid, name);
  const secret = { id, uid, name, kind, ...hide(service, value), createdAt: now, updatedAt: now };
  storedSecrets(service).set(id, secret);
  return secret;
}

export function changeSecret(service: Service, secret: StoredSecret, changes: Partial<SecretFields>): StoredSecret {
  const { name = secret.name, kind = secret.kind, value } = changes;
  requireFreeName(service, secret.uid, name, secret);
  // Without a new value, or with an empty one, the sealed value and `last4` stay. With a new short
  // value `hide` returns `last4` as undefined, and `Object.assign` copies that as well, so the old
  // value's ending does not linger.
  return Object.assign(secret, { name, kind, updatedAt: isoTime() }, value && hide(service, value));
}

export function deleteSecret(service: Service, { id }: StoredSecret): void {
  storedSecrets(service).delete(id);
}

/** A secret counts as used when its owner names it to a bot of their own. */
export function noteSecretUse(service: Service, { fromUid, roomKey, payload }: StoredMessage): void {
  const text = normalForm(textOf(payload.content));
  // A name counts wherever it occurs in the text, even inside a longer word, and one message can
  // name several secrets.
  const named = secretsOf(service, fromUid).filter(({ name }) => text.includes(normalForm(name)));
  const room = named.length > 0 ? roomOfKey(service, roomKey) : undefined;
  if (!room) return;
  const mentioned = isJsonObject(payload.mention) && Array.isArray(payload.mention.uids) ? payload.mention.uids : [];
  // In a direct chat both people count as addressed without a mention; elsewhere only those
  // mentioned who are also in the room.
  const addressed = peopleIn(room).filter((uid) => room.kind === 'direct' || mentioned.includes(uid));
  // One bot created by the sender is enough, and then the secrets named are all marked.
  if (!addressed.some((uid) => users(service).get(uid)?.creatorUid === fromUid)) return;
  for (const secret of named) secret.lastUsedAt = isoTime();
}

export function secretRecord({ id, name, kind, last4, createdAt, updatedAt, lastUsedAt }: StoredSecret) {
  return {
    secret_id: id,
    display_name: name,
    kind,
    last4,
    created_at: createdAt,
    updated_at: updatedAt,
    last_used_at: lastUsedAt ?? null,
  };
}

function hide(service: Service, value: string) {
  // The limit itself still shows an ending: 12 characters "abcdefghijkl" give "ijkl", 11 give
  // undefined.
  return { sealed: seal(service, value), last4: value.length < MIN_LENGTH_FOR_LAST4 ? undefined : value.slice(-4) };
}

/**
 * Pass the stored object itself as `own` when changing a secret: it is left out by identity, so
 * that an entry can keep its name or alter just its case. A copy would collide with the original.
 */
function requireFreeName(service: Service, uid: string, name: string, own?: StoredSecret): void {
  if (secretsOf(service, uid).some((other) => other !== own && normalForm(other.name) === normalForm(name)))
    throw new Refusal(409, 'err.server.secret.duplicate_name', '已有同名密钥', 'A secret has this name already.');
}
