import type base from './base/zh-CN';
import type baseSignIn from './base.signIn/zh-CN';
import { I18nService } from './i18nService';
import type { TextPaths } from './textTree';

/**
 * The type of each namespace's zh-CN dictionary. A feature adds its own:
 * `declare module '@/framework/text/i18n' { interface TextNamespaces { login: typeof zhCN } }`.
 */
export interface TextNamespaces {
  base: typeof base & typeof baseSignIn;
}

/** Every full key, such as `'base.common.ok'`. */
export type TextKey = TextPaths<TextNamespaces>;

export const i18n = new I18nService<TextKey>().init({
  resources: {
    'base.signIn': { 'zh-CN': () => import('./base.signIn/zh-CN'), 'en-US': () => import('./base.signIn/en-US') },
  },
});

/** Fetches the large "base" dictionary, which the sign-in page goes without. Rejects when that fails. */
export function loadBaseTexts(): Promise<void> {
  i18n.registerNamespace('base', { 'zh-CN': () => import('./base/zh-CN'), 'en-US': () => import('./base/en-US') });
  return i18n.require();
}

/** The text of a key in the current locale. Views take it from `useI18n`, so that they follow a change of locale. */
export const t = i18n.t;
