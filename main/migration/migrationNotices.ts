import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { readJsonFile } from '../jsonFile';
import { isRecord } from '../values';

const MIGRATION_NOTICES = '.zuno-migration-notices.json';

/** The lasting states that the user is told about once, not at every start. */
export type MigrationNoticeKey = 'retry-exhausted' | 'destination-occupied' | 'destination-unreadable';

export function noticesFile(appData: string): string {
  return join(appData, MIGRATION_NOTICES);
}

export function shouldShowMigrationNotice(appData: string, key: MigrationNoticeKey): boolean {
  return !readShown(appData).includes(key);
}

export function recordMigrationNotice(appData: string, key: MigrationNoticeKey): void {
  const shown = [...new Set([...readShown(appData), key])];
  try {
    writeFileSync(noticesFile(appData), JSON.stringify({ shown }));
  } catch {
    // The notice is then shown once more.
  }
}

function readShown(appData: string): unknown[] {
  const stored = readJsonFile(noticesFile(appData));
  return isRecord(stored) && Array.isArray(stored.shown) ? stored.shown : [];
}
