import { readStoredJson, safeLocalStorage } from '@/framework/session/safeStorage';

/** A list that all windows share. Anything unreadable counts as empty. */
export function readStoredList(key: string): unknown[] {
  const list = readStoredJson(safeLocalStorage, key);
  return Array.isArray(list) ? list : [];
}

export function writeStoredList(key: string, list: readonly unknown[]): void {
  safeLocalStorage.setItem(key, JSON.stringify(list));
}
