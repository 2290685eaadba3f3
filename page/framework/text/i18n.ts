import type base from './base/zh-CN';
import type baseSignIn from './base.signIn/zh-CN';
import { I18nService, type NamespaceTexts } from './i18nService';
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

/** The texts that the sign-in page goes without, until they are wanted. */
let lateTexts: Map<string, NamespaceTexts> | undefined = new Map();

/** For a feature that shows nothing before the main window: its texts come together with the "base" dictionary. */
export function registerLateTexts(namespace: string, texts: NamespaceTexts): void {
  if (lateTexts) lateTexts.set(namespace, texts);
  else i18n.registerNamespace(namespace, texts);
}

/** Fetches the large "base" dictionary and all late texts. Rejects when one of them fails. */
export function loadBaseTexts(): Promise<void> {
  for (const [namespace, texts] of lateTexts ?? []) i18n.registerNamespace(namespace, texts);
  lateTexts = undefined;
  i18n.registerNamespace('base', { 'zh-CN': () => import('./base/zh-CN'), 'en-US': () => import('./base/en-US') });
  return i18n.require();
}

/** The text of a key in the current locale. Views take it from `useI18n`, so that they follow a change of locale. */
export const t = i18n.t;
