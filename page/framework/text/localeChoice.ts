import { safeLocalStorage } from '../session/safeStorage';
import { DEFAULT_LOCALE, type Locale, normalizeLocale } from './locale';

const STORAGE_KEY = 'zuno:locale';
const COOKIE_NAME = 'i18n_lang';
const COOKIE_MAX_AGE_SECONDS = 3600 * 24 * 365;

/** The user's locale: what the address asks for, else the remembered choice, else the browser's language. */
export function detectLocale(): Locale {
  for (const source of [fromAddress, fromCookie, fromStorage, fromBrowser]) {
    try {
      const locale = source();
      if (locale) return locale;
    } catch {
      // A source that is missing or blocked has no say.
    }
  }
  return DEFAULT_LOCALE;
}

/** Keeps the choice for the next start; the cookie also tells the pages that the service draws itself. */
export function rememberLocale(locale: Locale): void {
  if (typeof window === 'undefined') return;
  safeLocalStorage.setItem(STORAGE_KEY, locale);
  try {
    // biome-ignore lint/suspicious/noDocumentCookie: the Cookie Store API is asynchronous and needs a secure context.
    document.cookie = `${COOKIE_NAME}=${encodeURIComponent(locale)}; Path=/; Max-Age=${COOKIE_MAX_AGE_SECONDS}; SameSite=Lax`;
  } catch {
    // With cookies blocked, local storage alone remembers.
  }
}

export function applyLocaleToDocument(locale: Locale): void {
  if (typeof document === 'undefined') return;
  document.documentElement.lang = locale;
  document.documentElement.dir = 'ltr';
}

function fromAddress(): Locale | undefined {
  const query = new URLSearchParams(window.location.search);
  return normalizeLocale(query.get('lang')) ?? normalizeLocale(query.get('locale'));
}

function fromCookie(): Locale | undefined {
  const prefix = `${COOKIE_NAME}=`;
  const cookies = document.cookie.split(';').map((cookie) => cookie.trim());
  const value = cookies.find((cookie) => cookie.startsWith(prefix))?.slice(prefix.length) ?? '';
  try {
    return normalizeLocale(decodeURIComponent(value));
  } catch {
    return normalizeLocale(value);
  }
}

function fromStorage(): Locale | undefined {
  return normalizeLocale(safeLocalStorage.getItem(STORAGE_KEY));
}

function fromBrowser(): Locale | undefined {
  const language = navigator.languages?.find(Boolean) ?? navigator.language;
  if (!language) return undefined;
  return language.toLowerCase().startsWith('zh') ? 'zh-CN' : 'en-US';
}
