// Every way in ends here: the service's login response becomes the window's session.
import { ZERuv } from '@/framework/app/ZERuv';
import { getExpectedImDeviceFlag } from '@/framework/session/deviceFlag';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { renewSessionSid } from '@/framework/session/sessionScope';
import { i18n } from '@/framework/text/i18n';
import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';

/** In session storage. The page load that ends each sign-in would close the browser's prompt, so the next page asks. */
export const ASK_TO_NOTIFY_KEY = 'zuno:ask-to-notify';

type LoginResponse = Record<string, unknown> & { uid: string; token: string };

export function isLoginResponse(reply: unknown): reply is LoginResponse {
  return isJsonObject(reply) && textOf(reply.uid) !== '' && textOf(reply.token) !== '';
}

/** `provider` is "local" or an identity provider's id. A response without user or token throws and writes nothing. */
export function applyLoginResp(response: unknown, provider: string): void {
  if (!isLoginResponse(response)) throw new Error('Invalid login response: missing required fields (uid, token)');

  const session = ZERuv.loginInfo;
  session.logout();
  // The program's windows keep the id that the shell gives them.
  if (!ZERuv.shared.isPC) renewSessionSid();
  session.appID = textOf(response.app_id);
  session.uid = response.uid;
  session.token = response.token;
  session.shortNo = textOf(response.short_no);
  session.name = textOf(response.name);
  session.sex = typeof response.sex === 'number' ? response.sex : 0;
  session.loginProvider = provider;
  session.deviceFlag = getExpectedImDeviceFlag(ZERuv.shared.isPC);
  session.realnameVerified = verificationOf(response.realname_verified);
  session.realName = textOf(response.real_name) || undefined;
  session.realnameVerifiedAt = timeOf(response.realname_verified_at);

  applyBackendLanguagePreference(response.language);
  session.saveSignIn();
  safeSessionStorage.setItem(ASK_TO_NOTIFY_KEY, '1');
}

export function parseLoginResp(text: string): Record<string, unknown> {
  let parsed: unknown;
  try {
    parsed = JSON.parse(text);
  } catch (error) {
    throw new Error(`Invalid login_resp: not JSON (${error instanceof Error ? error.message : error})`);
  }
  if (!isJsonObject(parsed)) throw new Error('Invalid login_resp: not an object');
  return parsed;
}

/** The text service ignores a language that the client does not speak. */
function applyBackendLanguagePreference(language: unknown): void {
  i18n.setLocale(textOf(language));
}

function verificationOf(value: unknown): boolean | undefined {
  if (value === true || value === 1 || value === '1' || value === 'true') return true;
  if (value === false || value === 0 || value === '0' || value === 'false') return false;
  return undefined;
}

function timeOf(value: unknown): number | undefined {
  const time = typeof value === 'number' ? value : Number(textOf(value));
  return Number.isFinite(time) && time > 0 ? time : undefined;
}
