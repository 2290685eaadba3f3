import { dirname } from 'node:path';
import type { Platform } from '@platform/types';
import { cleanupStaleStaging, executeUserDataMigration } from './migration/executeMigration';
import {
  type MigrationNoticeKey,
  recordMigrationNotice,
  shouldShowMigrationNotice,
} from './migration/migrationNotices';
import type { UserDataMigrationPlan } from './migration/planMigration';
import { type MigrationDialogKind, migrationDialogCopy } from './migrationDialogs';

interface MigrationDialog {
  kind: MigrationDialogKind;
  /** For a lasting state, which the user hears about once. */
  noticeKey?: MigrationNoticeKey;
}

const LASTING_STATES = {
  'too-many-failures': { kind: 'retry-exhausted', noticeKey: 'retry-exhausted' },
  'destination-occupied': { kind: 'occupied', noticeKey: 'destination-occupied' },
  'destination-unreadable': { kind: 'destination-unreadable', noticeKey: 'destination-unreadable' },
} satisfies Record<string, MigrationDialog>;

/**
 * For the holder of the lock, before any window uses either profile. After a migration the process must restart;
 * otherwise it goes on, perhaps with something to tell the user.
 */
export function runStartupMigration(plan: UserDataMigrationPlan): { migrated?: true; dialog?: MigrationDialog } {
  cleanupStaleStaging(plan.stagingDir, console);
  if (plan.action === 'none') return {};

  if (plan.action === 'legacy') {
    if (!plan.reason) return { dialog: { kind: 'plan-failed' } };
    const dialog = LASTING_STATES[plan.reason];
    return shouldShowMigrationNotice(dirname(plan.oldDir), dialog.noticeKey) ? { dialog } : {};
  }

  try {
    const result = executeUserDataMigration(plan, { log: console });
    return result === 'done' ? { migrated: true } : { dialog: { kind: result } };
  } catch (error) {
    console.error('[userData] unexpected migration error; continuing on the legacy profile:', error);
    return {};
  }
}

/** The notice is recorded only once the box is dismissed, so one that nobody saw comes again. */
export async function showMigrationDialog(
  { app, dialogs }: Platform,
  plan: UserDataMigrationPlan,
  { kind, noticeKey }: MigrationDialog,
): Promise<void> {
  // A quit takes the box off the screen too, but nobody has dismissed it then.
  let isQuitting = false;
  const stopWatching = app.once('beforeQuit', () => {
    isQuitting = true;
  });
  try {
    await dialogs.showError(...migrationDialogCopy(kind, app.locale(), plan));
    if (noticeKey && !isQuitting) recordMigrationNotice(dirname(plan.oldDir), noticeKey);
  } catch (error) {
    console.error(`[userData] could not show the "${kind}" dialog:`, error);
  } finally {
    stopWatching();
  }
}
