import { access, constants, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

export const UNFINISHED_DOWNLOAD_SUFFIX = '.download';

/** The installed program (an AppImage or a macOS bundle) and the two names that an update uses beside it. */
export interface InstallPlan {
  targetPath: string;
  stagingPath: string;
  backupPath: string;
}

export function installPlanFor(targetPath: string): InstallPlan {
  return { targetPath, stagingPath: `${targetPath}.update-in-progress`, backupPath: `${targetPath}.previous-update` };
}

export function isReplaceable(path: string): Promise<boolean> {
  return access(dirname(path), constants.W_OK).then(
    () => true,
    () => false,
  );
}

export function remove(path: string): Promise<void> {
  return rm(path, { recursive: true, force: true });
}

/** Removes a leftover where a failure to do so changes nothing; the housekeeping of a later start tries again. */
export function discard(path: string): Promise<void> {
  return remove(path).catch(() => {});
}
