/*
 * The Chinese texts give the namespace its type; each language loads only on demand.
 */
import type zhCN from './zh-CN';

declare module '@/framework/text/i18n' {
  interface TextNamespaces {
    summary: typeof zhCN;
  }
}

/** The "summary" namespace, for `i18n.registerNamespace`. */
export const summaryTexts = { 'zh-CN': () => import('./zh-CN'), 'en-US': () => import('./en-US') };
