// The scope is this device's own choice, kept for each user apart.
import { safeLocalStorage } from '@/framework/session/safeStorage';
import type { QuickMuteScope } from './quickMuteState';

const SCOPE_KEY = 'zuno.quickMute.scope';
const SCOPE_VERSION = '2';

export const scopeStorageKey = (uid: string) => (uid ? `${SCOPE_KEY}.${encodeURIComponent(uid)}` : SCOPE_KEY);
const versionKey = (uid: string) => `${SCOPE_KEY}.version.${encodeURIComponent(uid) || 'default'}`;

/** A scope that an older version has stored is discarded once. */
export function getStoredScope(uid: string): QuickMuteScope {
  if (safeLocalStorage.getItem(versionKey(uid)) !== SCOPE_VERSION) storeScope('sound-and-popup', uid);
  return safeLocalStorage.getItem(scopeStorageKey(uid)) === 'sound' ? 'sound' : 'sound-and-popup';
}

export function storeScope(scope: QuickMuteScope, uid: string): void {
  safeLocalStorage.setItem(scopeStorageKey(uid), scope);
  safeLocalStorage.setItem(versionKey(uid), SCOPE_VERSION);
}
