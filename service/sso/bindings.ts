/*
 * Ties an identity from the sign-on provider to an account. startBinding gives out a token, and
 * getBinding turns it back into the pending row that the other functions take. From there one way
 * leads through a password or a phone code to confirmBinding, the other straight to
 * createBoundAccount. Both end in link, which uses up the binding and logs the user in. Proofs and
 * tries are kept on the row itself, so they last as long as it does.
 */
import { startLogin } from '../domain/logins';
import { sendCode, spendCode } from '../domain/oneTimeCodes';
import { Refusal } from '../domain/Refusal';
import { matchesPassword, randomId, sha256 } from '../domain/secrets';
import { createUser, findUserByEmail, getUser, type User, users } from '../domain/users';
import type { Service } from '../service';
import { expiringTable } from '../store/expiringTable';
import { type Identity, identityLinks, PHONE_OWNER, uidOf } from './provider';

/** An identity on its way to an account. */
interface Binding {
  /**
   * The hash of the token. The token itself isn't stored.
   */
  id: string;
  identity: Identity;
  deviceFlag: number;
  passwordTries: number;
  /**
   * Set once a proof has succeeded. It names the account to link, and a second proof is then
   * refused.
   */
  provenUid?: string;
}

const MAX_PASSWORD_TRIES = 5;

/**
 * A binding lasts ten minutes.
 */
const bindings = expiringTable<Binding>('bindings', 10 * 60_000);

/** The client chooses its own words by the status. */
const refusal = (status: number, reason: string) => new Refusal(status, `err.server.bind.${reason}`, reason);

/** Answers the bind token. */
export function startBinding(service: Service, identity: Identity, deviceFlag: number): string {
  const token = randomId();
  const id = sha256(token);
  bindings.add(service, id, { id, identity, deviceFlag, passwordTries: 0 });
  return token;
}

export function getBinding(service: Service, token: string): Binding {
  const binding = bindings.rows(service).get(sha256(token));
  if (!binding) throw refusal(400, 'token_invalid');
  // A row can outlast its time, so the age is checked here as well. That lets the client tell an
  // expired token, 410, from an unknown one, 400.
  if (binding.expiresAt <= Date.now()) throw refusal(410, 'token_expired');
  return binding;
}

export function bindingInfo(service: Service, { identity }: Binding) {
  return {
    name: identity.name,
    masked_email: identity.email.replace(/(?<=.)[^@]*/, '***'),
    masked_phone: identity.phone && `****${identity.phone.slice(-4)}`,
    methods: identity.phone ? ['password', 'sms_otp'] : ['password'],
    support_contact: 'it@acme.test',
    allow_create: true,
    create_blocked: findUserByEmail(service, identity.email) ? 'manual_conflict' : '',
  };
}

export async function provePassword(service: Service, binding: Binding, account: string, password: string) {
  if (binding.provenUid) throw refusal(409, 'already_verified');
  // Counts before the password is compared, so tries that run at the same time count too. Five are
  // let through; the sixth gets 429 even with the right password.
  if (++binding.passwordTries > MAX_PASSWORD_TRIES) throw refusal(429, 'too_many_tries');
  // The account may be a uid or an email address, and a uid wins.
  const user = users(service).get(account.trim()) ?? findUserByEmail(service, account);
  // The comparison runs even when no user was found, and an unknown account gets the same answer
  // as a wrong password.
  if (!(await matchesPassword(password, user?.passwordHash)) || !user) throw refusal(401, 'bad_credentials');
  binding.provenUid = user.uid;
}

export function sendPhoneCode(service: Service, { identity }: Binding): void {
  if (!identity.phone) throw refusal(401, 'no_phone');
  sendCode(service, identity.phone, 'bind');
}

export function provePhoneCode(service: Service, binding: Binding, code: string): void {
  if (binding.provenUid) throw refusal(409, 'already_verified');
  // Uses the same number and purpose as sendPhoneCode. The next line relies on this call to throw
  // when the code is wrong.
  spendCode(service, binding.identity.phone, 'bind', code, 401);
  binding.provenUid = PHONE_OWNER;
}

export function confirmBinding(service: Service, binding: Binding) {
  if (!binding.provenUid) throw refusal(401, 'not_verified');
  // The identity may have been linked through another binding since this one began.
  if (uidOf(service, binding.identity)) throw refusal(409, 'already_bound');
  return link(service, binding, getUser(service, binding.provenUid));
}

export function createBoundAccount(service: Service, binding: Binding) {
  const { name, email } = binding.identity;
  // Checked again at this point, since an account with the address may have appeared after
  // bindingInfo answered.
  if (uidOf(service, binding.identity) || findUserByEmail(service, email)) throw refusal(409, 'conflict');
  return link(service, binding, createUser(service, { uid: randomId(), name, email }));
}

function link(service: Service, binding: Binding, user: User) {
  // The row goes first, so the token can't be used for a second link.
  bindings.rows(service).delete(binding.id);
  identityLinks(service).set(binding.identity.subject, user.uid);
  return { status: 'ok', uid: user.uid, login_resp: JSON.stringify(startLogin(service, user, binding.deviceFlag)) };
}
