import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../errorMessage';
import { annotateBreadcrumb, bumpBreadcrumb, removeBreadcrumb } from './breadcrumb';
import { copyProfile } from './copyProfile';
import type { MigrationLog } from './migrationLog';
import type { UserDataMigrationPlan } from './planMigration';
import { describeResidue, MIGRATION_MARKER, residualEntries } from './profileEntries';

/**
 * Copies the former profile into a staging directory and publishes it with one rename, so that the new profile is
 * complete or absent wherever the process dies. Only the holder of the single-instance lock may call it. Never throws.
 */
export function executeUserDataMigration(
  plan: UserDataMigrationPlan,
  { log }: { log: MigrationLog },
): 'done' | 'skipped' | 'failed' {
  const { action, oldDir, newDir, stagingDir } = plan;
  if (action !== 'migrate') return action === 'none' ? 'done' : 'skipped';

  // Counted first: the full disk that stops a copy may also stop every write after it.
  bumpBreadcrumb(oldDir);
  try {
    const obstacles = existsSync(newDir) && describeResidue(residualEntries(newDir));
    if (obstacles) {
      log.warn(`[userData] ${newDir} holds unexpected entries (${obstacles}); not migrating (both profiles kept).`);
      return 'skipped';
    }
    removeTree(newDir);
    removeTree(stagingDir);
    mkdirSync(stagingDir, { mode: 0o700 });
    copyProfile(oldDir, stagingDir);
    writeFileSync(join(stagingDir, MIGRATION_MARKER), new Date().toISOString());
    renameSync(stagingDir, newDir);
    removeBreadcrumb(oldDir);
    log.info(`[userData] migrated legacy Pelmark profile to ${newDir}`);
    return 'done';
  } catch (error) {
    try {
      removeTree(stagingDir);
    } catch {
      // The next start tries again.
    }
    annotateBreadcrumb(oldDir, error);
    log.error(
      '[userData] Pelmark -> ZUNO migration failed; keeping the legacy profile for this session (will retry on next launch):',
      error,
    );
    return 'failed';
  }
}

/** An interrupted copy holds login cookies and databases, so it goes at every start, whatever the plan. */
export function cleanupStaleStaging(stagingDir: string, log: MigrationLog = console): void {
  if (!existsSync(stagingDir)) return;
  try {
    removeTree(stagingDir);
    log.warn(`[userData] removed stale staging dir ${stagingDir}`);
  } catch (error) {
    log.warn(`[userData] could not remove stale staging dir ${stagingDir}: ${errorMessage(error)}`);
  }
}

function removeTree(path: string): void {
  rmSync(path, { recursive: true, force: true });
}
