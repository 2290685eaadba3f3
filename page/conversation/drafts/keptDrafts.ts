// Drafts that haven't reached the service, kept over a reload and an expired session. They are this window's alone.
import { readStoredJson, safeSessionStorage as storage } from '@/framework/session/safeStorage';

const PREFIX = 'zuno.draft:';

export interface KeptDraft {
  draft: string;
  /** What the service had at the time. Once it has something else, that is the newer one. */
  replaces: string;
}

let isSigningOut = false;

export function keepDraft(key: string, kept: KeptDraft): void {
  if (!isSigningOut) storage.setItem(PREFIX + key, JSON.stringify(kept));
}

export function keptDraft(key: string): KeptDraft | undefined {
  return readStoredJson(storage, PREFIX + key) as KeptDraft | undefined;
}

export function forgetDraft(key: string): void {
  storage.removeItem(PREFIX + key);
}

/** For the rest of the page's life, since the open chat stores its draft once more as it closes. */
export function eraseKeptDrafts(): void {
  isSigningOut = true;
  for (const key of storage.keys()) if (key.startsWith(PREFIX)) storage.removeItem(key);
}
