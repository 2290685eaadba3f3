import { type SafeStorage, safeLocalStorage, safeSessionStorage } from '@/framework/session/safeStorage';

/** The active space, shared by all users of the storage. */
export const CURRENT_SPACE_STORAGE_KEY = 'currentSpaceId';
const LAST_SPACE_STORAGE_PREFIX = 'zuno:last-space:';
const LEGACY_SPACE_MIGRATION_KEY = 'zuno:last-space-legacy-migration:v1';

type Uid = string | null | undefined;

function lastSpaceKey(uid: Uid): string | undefined {
  const id = uid?.trim();
  return id ? LAST_SPACE_STORAGE_PREFIX + encodeURIComponent(id) : undefined;
}

/**
 * The space that the user worked in last, in this window before any other. Older clients kept only the shared key: the
 * first user who asks inherits it, and the marker keeps it from everybody after them.
 */
export function readLastSpaceId(uid: Uid, storage: SafeStorage = safeLocalStorage): string | null {
  const key = lastSpaceKey(uid);
  if (!key) return null;

  const own = safeSessionStorage.getItem(key) ?? storage.getItem(key);
  const alreadyMigrated = storage.getItem(LEGACY_SPACE_MIGRATION_KEY) !== null;
  const migratesNow = !alreadyMigrated && storage.setItem(LEGACY_SPACE_MIGRATION_KEY, '1');
  if (own) return own;

  const inherited = migratesNow && storage.getItem(CURRENT_SPACE_STORAGE_KEY);
  if (!inherited) return null;
  storage.setItem(key, inherited);
  return inherited;
}

/** Records the space as the active one and as the user's last. */
export function persistActiveSpace(uid: Uid, spaceId: string, storage: SafeStorage = safeLocalStorage): void {
  if (!spaceId) return;
  storage.setItem(CURRENT_SPACE_STORAGE_KEY, spaceId);
  const key = lastSpaceKey(uid);
  if (!key) return;
  storage.setItem(key, spaceId);
  safeSessionStorage.setItem(key, spaceId);
}

export function clearLastSpaceId(uid: Uid, storage: SafeStorage = safeLocalStorage): void {
  const key = lastSpaceKey(uid);
  if (!key) return;
  storage.removeItem(key);
  safeSessionStorage.removeItem(key);
}

/** The space of the first candidate that is in the list, else the list's first. */
function resolveInitialSpace<Space extends { space_id: string }>(
  spaces: readonly Space[],
  ...candidateIds: (string | null | undefined)[]
): Space | undefined {
  const candidates = candidateIds.filter(Boolean).map((id) => spaces.find((space) => space.space_id === id));
  return candidates.find(Boolean) ?? spaces[0];
}

export function resolveInitialSpaceForUser<Space extends { space_id: string }>(
  spaces: readonly Space[],
  uid: Uid,
  currentId: string,
  storage: SafeStorage = safeLocalStorage,
): Space | undefined {
  return resolveInitialSpace(spaces, currentId, readLastSpaceId(uid, storage));
}

/** The administration is another application on the web host. */
export function buildSpaceAdminUrl(spaceId?: string): string {
  return spaceId ? `/admin/space?spaceId=${encodeURIComponent(spaceId)}` : '/admin/space';
}
