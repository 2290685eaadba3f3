// Drafts that haven't reached the service, kept over a reload and an expired session. They are this window's alone,
// unless the caller names the storage that all windows share, which also outlives the program.
import { readStoredJson, safeLocalStorage, safeSessionStorage } from '@/framework/session/safeStorage';

const PREFIX = 'zuno.draft:';

export interface KeptDraft {
  draft: string;
  /** What the service had at the time. Once it has something else, that is the newer one. */
  replaces: string;
}

let isSigningOut = false;

export function keepDraft(key: string, kept: KeptDraft, storage = safeSessionStorage): void {
  if (!isSigningOut) storage.setItem(PREFIX + key, JSON.stringify(kept));
}

export function keptDraft(key: string, storage = safeSessionStorage): KeptDraft | undefined {
  return readStoredJson(storage, PREFIX + key) as KeptDraft | undefined;
}

export function forgetDraft(key: string, storage = safeSessionStorage): void {
  storage.removeItem(PREFIX + key);
}

/** For the rest of the page's life, since the open chat stores its draft once more as it closes. */
export function eraseKeptDrafts(uid: string): void {
  isSigningOut = true;
  for (const key of safeSessionStorage.keys()) if (key.startsWith(PREFIX)) safeSessionStorage.removeItem(key);
  // Others may use this computer too.
  for (const key of safeLocalStorage.keys()) if (key.startsWith(`${PREFIX}${uid}/`)) safeLocalStorage.removeItem(key);
}
