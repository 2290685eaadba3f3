/*
 * Ties the "app" texts to the Chinese file's type and loads each language on demand.
 */
import type zhCN from './zh-CN';

declare module '@/framework/text/i18n' {
  interface TextNamespaces {
    app: typeof zhCN;
  }
}

/** The "app" namespace, for `i18n.registerNamespace`. */
export const appTexts = { 'zh-CN': () => import('./zh-CN'), 'en-US': () => import('./en-US') };
