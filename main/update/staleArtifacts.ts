import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage } from '../errorMessage';
import { buildLinuxAppImageInstallPlan } from './linuxInstaller';
import { getMacAppBundlePath } from './macInstaller';
import { discard, installPlanFor, remove, UNFINISHED_DOWNLOAD_SUFFIX } from './updateFiles';
import type { UpdaterHost, UpdaterLog } from './updaterHost';

const STALE_AFTER_MS = 24 * 60 * 60 * 1000;

/** ".deb" and ".rpm" packages are missing on purpose: the user may want to install them by hand. */
const DISPOSABLE_NAME = /^install-|\.(download|processes|zip|dmg|exe|appimage)$/;

/** What was last written before these times may go. */
interface AgeLimits {
  stale: number;
  /** A half file from before this process is never resumed, so it needn't fill the disk for a day. */
  abandoned: number;
}

/** Removes what earlier updates left behind. Never rejects. */
export async function removeStaleArtifacts(host: UpdaterHost): Promise<void> {
  const stale = Date.now() - STALE_AFTER_MS;
  const limits = { stale, abandoned: Math.max(stale, performance.timeOrigin) };
  // A part rejects when there is no update folder yet, or the program doesn't run from a bundle or an AppImage.
  await Promise.allSettled([
    cleanupStaleUpdateArtifacts(host, limits),
    host.system === 'macos' && reconcileStaleMacInstallArtifacts(host, limits),
    host.system === 'linux' && reconcileStaleLinuxAppImageArtifacts(host, limits),
  ]);
}

async function cleanupStaleUpdateArtifacts({ updateFolder }: UpdaterHost, limits: AgeLimits): Promise<void> {
  const names = (await readdir(updateFolder)).filter((name) => DISPOSABLE_NAME.test(name.toLowerCase()));
  await Promise.all(
    names.map(async (name) => {
      const path = join(updateFolder, name);
      const limit = name.endsWith(UNFINISHED_DOWNLOAD_SUFFIX) ? limits.abandoned : limits.stale;
      if (await isOlder(path, 'mtimeMs', limit)) await discard(path);
    }),
  );
}

async function reconcileStaleMacInstallArtifacts({ execPath, log }: UpdaterHost, limits: AgeLimits): Promise<void> {
  const { targetPath, stagingPath, backupPath } = installPlanFor(getMacAppBundlePath(execPath));
  // Moving a bundle keeps its modification time; only the status change says when it became the backup.
  if ((await exists(targetPath)) && (await isOlder(backupPath, 'ctimeMs', limits.stale))) {
    await removeOrWarn(backupPath, 'macOS backup app bundle', log);
  }
  if (await isOlder(stagingPath, 'mtimeMs', limits.stale)) {
    await removeOrWarn(stagingPath, 'macOS staged app bundle', log);
  }
}

async function reconcileStaleLinuxAppImageArtifacts({ env, log }: UpdaterHost, limits: AgeLimits): Promise<void> {
  const { targetPath, stagingPath, backupPath } = buildLinuxAppImageInstallPlan(env.APPIMAGE ?? '');
  if (await exists(targetPath)) await removeOrWarn(backupPath, 'Linux AppImage backup', log);
  if (await isOlder(stagingPath, 'mtimeMs', limits.abandoned)) {
    await removeOrWarn(stagingPath, 'Linux AppImage staging file', log);
  }
}

async function removeOrWarn(path: string, what: string, log: UpdaterLog): Promise<void> {
  await remove(path).catch((error) => log.warn(`[updater] failed to cleanup stale ${what}: ${errorMessage(error)}`));
}

function exists(path: string): Promise<boolean> {
  return stat(path).then(Boolean, () => false);
}

function isOlder(path: string, time: 'mtimeMs' | 'ctimeMs', limit: number): Promise<boolean> {
  return stat(path).then(
    (status) => status[time] < limit,
    () => false,
  );
}
