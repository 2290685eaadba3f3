import { startLogin } from '../domain/logins';
import { checkPassword, findUserByEmail, type User, users } from '../domain/users';
import type { Api, OpenCall } from '../http/api';
import { deviceFlagIn, deviceIn } from '../http/requestParts';

export function signInRoutes(api: Api): void {
  api.open.post('user/login', (call) => signIn(call, users(call.service).get(call.body.text('username').trim())));
  api.open.post('user/emaillogin', (call) => signIn(call, findUserByEmail(call.service, call.body.text('email'))));
}

async function signIn({ service, body }: OpenCall, account: User | undefined) {
  const user = await checkPassword(account, body.optionalText('password') ?? '');
  return startLogin(service, user, deviceFlagIn(body), deviceIn(body));
}
