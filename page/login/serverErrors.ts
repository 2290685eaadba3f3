import { ApiFailure, extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { loginT } from './texts/loginT';

/** The service refuses in Chinese, whatever the user's language. These sentences are recognised, not shown. */
const serverErrorMessages = [
  ['accountDisabled', '账号已被禁用'],
  ['emailRegistered', '该邮箱已注册'],
  ['sendTooOften', '发送过于频繁'],
  ['usernameExists', '该用户名已存在'],
  ['usernameOrPassword', '用户名或密码错误'],
  ['verificationCodeExpired', '验证码已过期'],
  ['verificationCodeWrong', '验证码错误'],
] as const;

const MAX_SHOWN_LENGTH = 50;
const LOOKS_TECHNICAL = /[<>{}]|Error:|at /;

function serverErrorKeyFromMessage(message: string) {
  return serverErrorMessages.find(([, text]) => text === message)?.[0];
}

/** A message of the service as the user may see it: translated when known, hidden when it looks like a stack trace. */
export function sanitizeErrorMessage(message: unknown): string {
  if (typeof message !== 'string' || !message) return loginT('validation.genericError');
  const key = serverErrorKeyFromMessage(message);
  if (key) return loginT(`serverErrorDisplays.${key}`);
  if (message.length <= MAX_SHOWN_LENGTH && !LOOKS_TECHNICAL.test(message)) return message;
  console.warn('Suppressed raw server error:', message);
  return loginT('validation.genericError');
}

/** Before sign-in a 401 is a refusal, so the service's own words count, not the client's "session expired". */
export function failureText(failure: unknown): string {
  const said = failure instanceof ApiFailure && failure.backendMessage;
  return said ? sanitizeErrorMessage(said) : extractErrorMsg(failure) || loginT('validation.genericError');
}
