/*
 * Creates accounts by email or user name and resets forgotten passwords, without a login. The ways
 * by email take two calls: the first sends a code for one purpose, the second must bring it back
 * for the same purpose and address. Both registrations end in a login, so the new user is signed
 * in at once, whereas a reset ends the logins that the user has.
 */
import { endLogins, startLogin } from '../domain/logins';
import { sendCode, spendCode } from '../domain/oneTimeCodes';
import { invalid, notFound } from '../domain/Refusal';
import { hashPassword, randomId } from '../domain/secrets';
import { createUser, findUserByEmail, requireFreeEmail } from '../domain/users';
import type { Api } from '../http/api';
import type { Fields } from '../http/Fields';
import { deviceFlagIn, deviceIn } from '../http/requestParts';

const CodeType = { register: 0, reset: 2 };
const MIN_PASSWORD_LENGTH = 6;
const MAX_NAME_LENGTH = 100;

/** New accounts and new passwords. */
export function registrationRoutes(api: Api): void {
  api.open.post('user/email/sendcode', ({ service, body }) => {
    const email = emailIn(body);
    const type = body.count('code_type', CodeType.register);
    // A missing type counts as a registration. That needs an address without an account, a reset
    // one with an account.
    if (type === CodeType.register) {
      requireFreeEmail(service, email);
      sendCode(service, email, 'register');
    } else if (type !== CodeType.reset) {
      throw invalid('code_type');
    } else if (findUserByEmail(service, email)) {
      // For an address without an account no code is sent, and the answer is the same as if one
      // had been.
      sendCode(service, email, 'reset');
    }
  });

  api.open.post('user/emailregister', async ({ service, body }) => {
    const [flag, device] = [deviceFlagIn(body), deviceIn(body)];
    // Reading the profile can refuse the name or password. It comes before the code is spent, so a
    // password that is too short does not use the code up.
    const account = { uid: randomId(), email: emailIn(body), ...(await profileIn(body)) };
    spendCode(service, account.email, 'register', body.text('code'));
    return startLogin(service, createUser(service, account), flag, device);
  });

  api.open.post('user/usernameregister', async ({ service, body }) => {
    const [flag, device] = [deviceFlagIn(body), deviceIn(body)];
    // Here the chosen user name itself becomes the uid, while accounts by email get a random one.
    const account = { uid: body.text('username'), ...(await profileIn(body)) };
    return startLogin(service, createUser(service, account), flag, device);
  });

  api.open.post('user/email/forgetpwd', async ({ service, body }) => {
    const email = emailIn(body);
    // Hashing is the only wait and is done first. From spending the code to storing the hash
    // nothing else can run in between.
    const passwordHash = await hashPassword(newPasswordIn(body, 'new_password'));
    spendCode(service, email, 'reset', body.text('code'));
    const user = findUserByEmail(service, email);
    if (!user) throw notFound('user');
    user.passwordHash = passwordHash;
    // Whoever knew the old password is signed out.
    endLogins(service, (login) => login.uid === user.uid);
  });
}

function emailIn(body: Fields): string {
  const email = body.text('email', 254);
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) throw invalid('email');
  return email;
}

function newPasswordIn(body: Fields, field: string): string {
  // A missing password is treated as one that is too short, so both are refused under the name of
  // the field.
  const password = body.optionalText(field) ?? '';
  if (password.length < MIN_PASSWORD_LENGTH) throw invalid(field);
  return password;
}

async function profileIn(body: Fields) {
  const name = body.text('name', MAX_NAME_LENGTH).trim();
  return { name, passwordHash: await hashPassword(newPasswordIn(body, 'password')) };
}
