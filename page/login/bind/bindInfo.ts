/*
 * Checks the service's answer about an identity and derives from it what the user may do.
 * Validation comes first and yields the BindInfo that the other functions read; they weigh the
 * offer to create an account against the available methods, to tell a choice from a dead end and
 * to word the hint.
 */
import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import { type LoginTextKey, loginT } from '../texts/loginT';

/**
 * Gives the method type, the filter in the validation and the order of names in the hint.
 */
const KNOWN_METHODS = ['password', 'sms_otp'] as const;
export type BindMethod = (typeof KNOWN_METHODS)[number];

/** Who signed in at the provider, and which ways to an account are open to them. */
export interface BindInfo {
  name: string;
  masked_email: string;
  masked_phone: string | undefined;
  methods: BindMethod[];
  support_contact: string | undefined;
  allow_create: boolean;
  create_blocked: string;
}

type CreateOffer = { kind: 'hidden' | 'available' } | { kind: 'blocked'; reason: LoginTextKey };

/**
 * `disabled` has no text here because `deriveCreateState` hides the offer before it looks up a
 * reason.
 */
const BLOCKED_REASONS = new Map<string, LoginTextKey>([
  ['claims_incomplete', 'bind.blocked.claimsIncomplete'],
  ['manual_conflict', 'bind.blocked.manualConflict'],
  ['consumed', 'bind.blocked.consumed'],
]);

export function validateBindInfo(reply: unknown): BindInfo {
  if (!isJsonObject(reply)) throw new Error('Invalid bind/info response');
  const { name, masked_email, methods } = reply;
  if (typeof name !== 'string') throw new Error('Invalid bind/info: name must be string');
  if (typeof masked_email !== 'string') throw new Error('Invalid bind/info: masked_email must be string');
  if (!Array.isArray(methods)) throw new Error('Invalid bind/info: methods must be array');
  // The remaining fields are softened instead of refused: empty text becomes undefined for the
  // phone and the contact, and only a literal true allows creating. Unknown methods are dropped,
  // so `['face']` becomes an empty list; repeated ones stay.
  return {
    name,
    masked_email,
    masked_phone: textOf(reply.masked_phone) || undefined,
    methods: methods.filter((method) => KNOWN_METHODS.includes(method)),
    support_contact: textOf(reply.support_contact) || undefined,
    allow_create: reply.allow_create === true,
    create_blocked: textOf(reply.create_blocked),
  };
}

/** A reason that this client does not know blocks nothing here; the service has the last word. */
export function deriveCreateState({ allow_create, create_blocked }: BindInfo): CreateOffer {
  // Comes before the reasons, so without `allow_create` even `consumed` hides the offer and shows
  // no text.
  if (!allow_create || create_blocked === 'disabled') return { kind: 'hidden' };
  const reason = BLOCKED_REASONS.get(create_blocked);
  return reason ? { kind: 'blocked', reason } : { kind: 'available' };
}

/** Why the user can neither prove an account nor create one; nothing while there is a way. */
export function deadEndOf(info: BindInfo): string | undefined {
  const offer = deriveCreateState(info);
  // One method or an available offer is enough to go on. With no methods, a creation blocked as
  // `consumed` gives that reason, while a hidden offer points to the contact or the administrator.
  if (info.methods.length > 0 || offer.kind === 'available') return undefined;
  if (offer.kind === 'blocked') return loginT(offer.reason);
  const contact = info.support_contact;
  return contact ? loginT('bind.noMethodContact', { values: { contact } }) : loginT('bind.noMethodContactAdmin');
}

export function secondaryHintFor(methods: BindMethod[]): string {
  // Filtering the known list instead of the argument fixes the order and removes repeats:
  // `['sms_otp', 'password', 'password']` gives the password's name, then the one for SMS.
  const names = KNOWN_METHODS.filter((method) => methods.includes(method)).map((method) =>
    loginT(method === 'password' ? 'bind.method.password' : 'bind.method.sms'),
  );
  if (names.length === 0) return loginT('bind.noMethod');
  return loginT('bind.secondaryHint', { values: { methods: names.join(loginT('bind.or')) } });
}
