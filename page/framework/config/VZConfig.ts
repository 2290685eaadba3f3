/*
 * Holds the client's settings and switches the theme. Assigning themeMode updates the field, then
 * the page body and session storage, and calls the constructor's callback last, so the callback
 * already sees the new mode everywhere. A new instance is light; a stored mode counts only once it
 * is assigned.
 */
import { safeSessionStorage } from '../session/safeStorage';

export const ThemeMode = { light: 0, dark: 1 } as const;
export type ThemeMode = (typeof ThemeMode)[keyof typeof ThemeMode];

const THEME_KEY = 'theme-mode';

export function storedThemeMode(): ThemeMode {
  const stored = safeSessionStorage.getItem(THEME_KEY);
  // The setter stores dark as '1'. Anything unknown or missing reads as light.
  return stored === '1' || stored === 'dark' ? ThemeMode.dark : ThemeMode.light;
}

/** The client's own settings. */
export class VZConfig {
  appName = 'Pelmark';
  appVersion = '0.0.0';
  locale = 'zh-CN';
  themeColor = '#1C1C23';
  pageSizeOfMessage = 30;

  #themeMode: ThemeMode = ThemeMode.light;
  readonly #onThemeChange: () => void;

  constructor(onThemeChange: () => void) {
    this.#onThemeChange = onThemeChange;
  }

  get themeMode(): ThemeMode {
    return this.#themeMode;
  }

  /** Restyles the page at once; the choice lasts as long as the window. */
  set themeMode(mode: ThemeMode) {
    this.#themeMode = mode;
    // Without a document only the styling is skipped.
    const body = globalThis.document?.body;
    if (mode === ThemeMode.dark) body?.setAttribute('theme-mode', 'dark');
    else body?.removeAttribute('theme-mode');
    body?.setAttribute('data-theme', mode === ThemeMode.dark ? 'dark' : 'light');
    safeSessionStorage.setItem(THEME_KEY, String(mode));
    this.#onThemeChange();
  }
}
