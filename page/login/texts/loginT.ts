import { i18n, t } from '@/framework/text/i18n';
import type { TextValues } from '@/framework/text/textTree';
import type zhCN from './zh-CN';

export type LoginTextKey = keyof typeof zhCN;

export function ensureLoginI18n(): void {
  i18n.registerNamespace('login', { 'zh-CN': () => import('./zh-CN'), 'en-US': () => import('./en-US') });
}

/** A text of the "login" namespace. The keys of the group "login" are full keys already. */
export function loginT(key: LoginTextKey, options?: { values: TextValues }): string {
  return t(key.startsWith('login.') ? key : `login.${key}`, { ...options, defaultValue: key });
}
