/*
 * Decides from what is on the disk whether to run on the new profile, stay on the former one or
 * copy it first. Three checks run in turn, on the former profile, the new one and the earlier
 * attempts; the first to return a decision ends the search, and the last one always returns one.
 * The plan also carries the paths for its execution. The disk can change after the planning, so a
 * plan is no promise that the destination is still free.
 */
import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { actualBreadcrumbFile, readBreadcrumb } from './breadcrumb';
import type { MigrationLog } from './migrationLog';
import { describeResidue, hasCopyableData, MIGRATION_MARKER, residualEntries } from './profileEntries';

const LEGACY_USER_DATA_DIR = 'Pelmark';
const MAX_MIGRATION_ATTEMPTS = 3;

export interface UserDataMigrationPlan {
  /** "none": run on the new profile. "legacy": stay on the former one. "migrate": copy it now, then restart. */
  action: 'none' | 'legacy' | 'migrate';
  oldDir: string;
  newDir: string;
  stagingDir: string;
  /** Why "legacy" will last. Without a reason the planning failed this time only. */
  reason?: 'too-many-failures' | 'destination-occupied' | 'destination-unreadable';
}

type Decision = Pick<UserDataMigrationPlan, 'action' | 'reason'>;

/** Decides which profile this session runs on. It only reads and never throws, so it may run before the lock. */
export function planUserDataMigration(
  appData: string,
  appName: string,
  log: MigrationLog = console,
): UserDataMigrationPlan {
  const oldDir = join(appData, LEGACY_USER_DATA_DIR);
  const newDir = join(appData, appName);
  const directories = { oldDir, newDir, stagingDir: `${newDir}.migrating` };
  try {
    // A finished migration is recognised before the failures are counted: with a marker and data
    // in the new profile, a leftover count of 3 changes nothing.
    const decision = judgeSource(oldDir, log) ?? judgeDestination(oldDir, newDir, log) ?? judgeAttempt(oldDir, log);
    return { ...decision, ...directories };
  } catch (error) {
    log.error(
      '[userData] planUserDataMigration failed; using the legacy profile this session (will retry on next launch):',
      error,
    );
    return { action: 'legacy', ...directories };
  }
}

/** During a migration no window can come forward in place of this launch, so the user needs to be told why. */
export function decideLockLostAction(plan: UserDataMigrationPlan): 'dialog-then-quit' | 'quit-now' {
  return plan.action === 'migrate' ? 'dialog-then-quit' : 'quit-now';
}

function judgeSource(oldDir: string, log: MigrationLog): Decision | undefined {
  try {
    return statSync(oldDir).isDirectory() ? undefined : { action: 'none' };
  } catch (error) {
    const code = error instanceof Error && 'code' in error ? error.code : error;
    // Among the errors, only absence means that there is nothing to migrate. Another one, such as
    // ELOOP, may hide a profile with data, so it must not lead to a new, empty one.
    if (code === 'ENOENT') return { action: 'none' };
    log.error(`[userData] cannot inspect ${oldDir} (${code}); using the legacy profile this session.`, error);
    return { action: 'legacy' };
  }
}

function judgeDestination(oldDir: string, newDir: string, log: MigrationLog): Decision | undefined {
  if (!existsSync(newDir)) return undefined;
  const residue = residualEntries(newDir);

  if (existsSync(join(newDir, MIGRATION_MARKER))) {
    if (residue.unreadable) {
      log.warn(
        `[userData] ${newDir} holds a migration marker but cannot be inspected; keeping the legacy profile this session.`,
      );
      return { action: 'legacy', reason: 'destination-unreadable' };
    }
    // The marker itself is not residue. Alone, it is not believed while the former profile still
    // has data; with nothing to copy, repeating would not help.
    if (residue.entries.length > 0 || !hasCopyableData(oldDir)) return { action: 'none' };
    log.warn(`[userData] ${newDir} has a migration marker but no residual data (torn publish?); re-migrating.`);
    return undefined;
  }

  // Caches alone give an empty string and let the copy go on. A file in place of the directory
  // can't be listed, and gives `<unreadable>`.
  const obstacles = describeResidue(residue);
  if (!obstacles) return undefined;
  log.warn(
    `[userData] ${newDir} already holds data without a migration marker (entries: ${obstacles}); ` +
      `keeping both profiles and NOT migrating (legacy data stays in ${oldDir}).`,
  );
  return { action: 'legacy', reason: residue.unreadable ? 'destination-unreadable' : 'destination-occupied' };
}

function judgeAttempt(oldDir: string, log: MigrationLog): Decision {
  const breadcrumb = readBreadcrumb(oldDir);
  if (breadcrumb && breadcrumb.attempts >= MAX_MIGRATION_ATTEMPTS) {
    log.warn(
      `[userData] migration failed ${breadcrumb.attempts} times (last: ${breadcrumb.lastError ?? 'unknown'}); ` +
        `disabling auto-retry. Delete ${actualBreadcrumbFile(oldDir)} to re-enable.`,
    );
    return { action: 'legacy', reason: 'too-many-failures' };
  }
  // The breadcrumb is noise too, so a former profile with just caches and a breadcrumb ends here.
  if (!hasCopyableData(oldDir)) {
    log.warn(`[userData] ${oldDir} holds nothing the migration would copy; skipping (no marker published).`);
    return { action: 'none' };
  }
  return { action: 'migrate' };
}
