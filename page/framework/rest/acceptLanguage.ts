/*
 * Puts Chinese first for exactly `zh-CN`, English for any other locale.
 */
import { i18n } from '../text/i18n';

export function buildAcceptLanguage(locale: string = i18n.getLocale()): string {
  return locale === 'zh-CN' ? 'zh-CN,zh;q=0.9,en-US;q=0.8,en;q=0.7' : 'en-US,en;q=0.9,zh-CN;q=0.8,zh;q=0.7';
}
