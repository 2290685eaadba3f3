export const LOCALES = ['zh-CN', 'en-US'] as const;
export type Locale = (typeof LOCALES)[number];

/** Also the locale whose text stands in where another locale has none. */
export const DEFAULT_LOCALE: Locale = 'zh-CN';

/** The supported locale for any spelling of a Chinese or English language tag (`zh_Hant_HK`, `en-GB`). */
export function normalizeLocale(value: string | null | undefined): Locale | undefined {
  const language = value?.toLowerCase().split(/[-_]/)[0];
  if (language === 'zh') return 'zh-CN';
  if (language === 'en') return 'en-US';
  return undefined;
}
