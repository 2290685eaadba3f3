import { safeLocalStorage, safeSessionStorage } from './safeStorage';

/** Keys that begin with one of these are mirrored to local storage, so that a new window finds the login. */
export const CROSS_TAB_KEYS = [
  'token',
  'uid',
  'short_no',
  'app_id',
  'name',
  'role',
  'is_work',
  'sex',
  'login_provider',
  'device_flag',
] as const;

const isCrossTab = (key: string) => CROSS_TAB_KEYS.some((prefix) => key.startsWith(prefix));

/** What a window remembers. No operation throws: blocked storage reads as empty and takes nothing. */
export class StorageService {
  static readonly shared = new StorageService();

  setItem(key: string, value: string): void {
    safeSessionStorage.setItem(key, value);
    if (isCrossTab(key)) safeLocalStorage.setItem(key, value);
  }

  /** The window's own value wins, even an empty one. */
  getItem(key: string): string | null {
    return safeSessionStorage.getItem(key) ?? (isCrossTab(key) ? safeLocalStorage.getItem(key) : null);
  }

  removeItem(key: string): void {
    safeSessionStorage.removeItem(key);
    if (isCrossTab(key)) safeLocalStorage.removeItem(key);
  }

  setPersistentItem(key: string, value: string): void {
    safeLocalStorage.setItem(key, value);
  }

  getPersistentItem(key: string): string | null {
    return safeLocalStorage.getItem(key);
  }

  removePersistentItem(key: string): void {
    safeLocalStorage.removeItem(key);
  }
}
