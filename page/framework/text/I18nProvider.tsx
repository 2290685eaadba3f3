import { createContext, type ReactNode, use, useMemo, useSyncExternalStore } from 'react';
import { i18n, type TextKey } from './i18n';
import type { Locale } from './locale';
import { createLocaleFormatter, type LocaleFormatter } from './localeFormatter';
import type { TextValues } from './textTree';

interface I18nContextValue {
  format: LocaleFormatter;
  locale: Locale;
  setLocale: typeof i18n.setLocale;
  t: typeof i18n.t;
}

const I18nContext = createContext<I18nContextValue | undefined>(undefined);

/** One subscription for all the views below it. */
export function I18nProvider({ children }: { children?: ReactNode }) {
  return <I18nContext value={useServiceValue(i18n.subscribe)}>{children}</I18nContext>;
}

/** Texts and formats for a view, which renders again when the locale changes, with or without a provider above it. */
export function useI18n(): I18nContextValue {
  const provided = use(I18nContext);
  const own = useServiceValue(provided ? neverChanges : i18n.subscribe);
  return provided ?? own;
}

export function I18nText({ k, values }: { k: TextKey; values?: TextValues }) {
  return useI18n().t(k, { values });
}

function useServiceValue(subscribe: typeof i18n.subscribe): I18nContextValue {
  const locale = useSyncExternalStore(subscribe, i18n.getLocale, i18n.getLocale);
  return useMemo(
    () => ({ format: createLocaleFormatter(locale), locale, setLocale: i18n.setLocale, t: i18n.t }),
    [locale],
  );
}

function neverChanges() {
  return () => {};
}
