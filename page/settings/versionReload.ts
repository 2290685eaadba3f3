import { replaceWithShellDocument } from '@/framework/desktop/shellDocument';
import { safeSessionStorage } from '@/framework/session/safeStorage';

const RELOAD_COUNT_KEY = 'vz_version_reload_count';
const MAX_RELOADS = 3;

/**
 * Reloads the page and answers true, three times in a window's session at most: a cache that keeps serving the old
 * page must not start an endless round. For the same reason nothing reloads that cannot be counted.
 */
export function reloadForNewVersion(): boolean {
  const reloads = Number(safeSessionStorage.getItem(RELOAD_COUNT_KEY)) || 0;
  if (reloads >= MAX_RELOADS || !safeSessionStorage.setItem(RELOAD_COUNT_KEY, String(reloads + 1))) return false;
  replaceWithShellDocument();
  return true;
}
