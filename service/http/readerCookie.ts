import { getCookie, setCookie } from 'hono/cookie';
import { findLoginById } from '../domain/logins';
import { forbidden } from '../domain/Refusal';
import { isSameSecret, sign } from '../domain/secrets';
import type { Call, OpenCall } from './api';

// A document or a drive file opens in a tab of its own, which sends no token. So the calls that hand out their
// addresses leave a cookie that names the login: it opens nothing but these pages, and ends with the login.

const NAME = 'reader';
const LIFE_SECONDS = 3600;

export function rememberReader({ service, login, http }: Call): void {
  const proof = `${login.id}.${sign(service, NAME, login.id)}`;
  for (const path of ['/d/', '/drive/'])
    setCookie(http, NAME, proof, { path, httpOnly: true, sameSite: 'Lax', maxAge: LIFE_SECONDS });
}

export function readerOf({ service, http }: OpenCall): string {
  const [id = '', signature = ''] = getCookie(http, NAME)?.split('.') ?? [];
  const login = findLoginById(service, id);
  if (!login || !isSameSecret(signature, sign(service, NAME, id))) throw forbidden();
  return login.uid;
}
