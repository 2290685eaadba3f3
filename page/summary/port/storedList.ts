import { safeLocalStorage } from '@/framework/session/safeStorage';

/** A list that all windows share. Anything unreadable counts as empty. */
export function readStoredList(key: string): unknown[] {
  try {
    const list: unknown = JSON.parse(safeLocalStorage.getItem(key) ?? '[]');
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

export function writeStoredList(key: string, list: readonly unknown[]): void {
  safeLocalStorage.setItem(key, JSON.stringify(list));
}
