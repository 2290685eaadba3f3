// Drafts that the service doesn't have, kept over a reload, an expired session and a program that was killed. They are
// this window's alone, unless the caller names the storage that all windows share.
import { ZERuv } from '../../app/ZERuv';
import { durableLocalStorage, durableSessionStorage } from '../../durable/durableStorage';
import { readStoredJson, type SafeStorage } from '../../session/safeStorage';

const PREFIX = 'zuno.draft:';

/** Begins the kind of an input that is only chosen. It comes back like a text, but nobody is asked about it. */
export const CHOICE = 'choice:';

export interface KeptDraft {
  draft: string;
  /** What the service had at the time. Once it has something else, that is the newer one. */
  replaces: string;
}

/** The application as it was when its user signed out. */
let signedOut: typeof ZERuv.shared | undefined;

/** Forms that keep what is in them while they are open. They answer for it, and nobody else may take it. */
const openForms = new Set<string>();

export function holdDraft(key: string): () => void {
  openForms.add(key);
  return () => openForms.delete(key);
}

export function keepDraft(key: string, kept: object, storage = durableSessionStorage): void {
  if (ZERuv.shared !== signedOut) storage.setItem(PREFIX + key, JSON.stringify(kept));
}

export function keptDraft<Kept = KeptDraft>(key: string, storage = durableSessionStorage): Kept | undefined {
  return readStoredJson(storage, PREFIX + key) as Kept | undefined;
}

/** What another window has just kept or forgotten there. */
export function keptElsewhere<Kept>(key: string, { key: changed, newValue, oldValue }: StorageEvent): Kept | undefined {
  const value = newValue ?? oldValue;
  return changed === PREFIX + key && value ? JSON.parse(value) : undefined;
}

export function forgetDraft(key: string, storage = durableSessionStorage): void {
  if (storage.getItem(PREFIX + key) !== null) storage.removeItem(PREFIX + key);
}

/** In the window's storage, or in the one that all windows share, whichever chat or form they belong to. */
export function keptDraftKeys(uid: string, storage = durableSessionStorage): string[] {
  return draftKeys(uid, storage).filter((key) => !openForms.has(key));
}

function draftKeys(uid: string, storage: SafeStorage): string[] {
  return storage.keys().flatMap((key) => (isDraftOf(uid)(key) ? key.slice(PREFIX.length) : []));
}

/** For the rest of the page's life, since the open chat stores its draft once more as it closes. */
export function eraseKeptDrafts(uid: string): Promise<void> {
  signedOut = ZERuv.shared;
  for (const storage of [durableSessionStorage, durableLocalStorage]) {
    for (const key of draftKeys(uid, storage)) forgetDraft(key, storage);
  }
  return durableSessionStorage.eraseCopies(isDraftOf(uid));
}

/** Others may use this computer, or have used this window. A key begins with its user, or has them between colons. */
const isDraftOf = (uid: string) => (key: string) =>
  key.startsWith(PREFIX) && (key.startsWith(`${PREFIX}${uid}/`) || key.includes(`:${uid}:`));
