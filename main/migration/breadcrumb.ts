import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { errorMessage } from '../errorMessage';
import { readJsonFile } from '../jsonFile';
import { isRecord } from '../values';
import { noticesFile } from './migrationNotices';

export const MIGRATION_BREADCRUMB = '.migration-failed.json';

/** Counts the attempts begun, so that a migration that can't succeed stops delaying every start. */
export interface Breadcrumb {
  attempts: number;
  lastError?: string;
  lastAttemptAt?: string;
}

/** The larger count wins: an older primary file may still be readable when it is no longer writable. */
export function readBreadcrumb(oldDir: string): Breadcrumb | undefined {
  const [primary, fallback] = breadcrumbFiles(oldDir).map(readBreadcrumbFile);
  if (primary && fallback) return fallback.attempts > primary.attempts ? fallback : primary;
  return primary ?? fallback;
}

/** The file that the user deletes to allow new attempts. */
export function actualBreadcrumbFile(oldDir: string): string {
  const files = breadcrumbFiles(oldDir);
  return files.find((file) => existsSync(file)) ?? files[0];
}

export function bumpBreadcrumb(oldDir: string): void {
  const previous = readBreadcrumb(oldDir);
  writeBreadcrumb(oldDir, { attempts: (previous?.attempts ?? 0) + 1, lastError: previous?.lastError });
}

export function annotateBreadcrumb(oldDir: string, error: unknown): void {
  const current = readBreadcrumb(oldDir);
  if (current) writeBreadcrumb(oldDir, { ...current, lastError: errorMessage(error) });
}

/** The notices go too: after a successful migration none of them can be due again. */
export function removeBreadcrumb(oldDir: string): void {
  for (const file of [...breadcrumbFiles(oldDir), noticesFile(dirname(oldDir))]) {
    try {
      rmSync(file, { force: true });
    } catch {
      // Harmless: once the new profile is there, nothing reads these files.
    }
  }
}

function breadcrumbFiles(oldDir: string): [primary: string, fallback: string] {
  return [join(oldDir, MIGRATION_BREADCRUMB), join(dirname(oldDir), MIGRATION_BREADCRUMB)];
}

function readBreadcrumbFile(file: string): Breadcrumb | undefined {
  const stored = readJsonFile(file);
  return isRecord(stored) && typeof stored.attempts === 'number' ? { ...stored, attempts: stored.attempts } : undefined;
}

function writeBreadcrumb(oldDir: string, { attempts, lastError, ...others }: Breadcrumb): void {
  const text = JSON.stringify({ attempts, lastError, ...others, lastAttemptAt: new Date().toISOString() });
  for (const file of breadcrumbFiles(oldDir)) {
    try {
      writeFileSync(file, text);
      return;
    } catch {
      // Try the next place. With none left the attempt stays uncounted and the next start tries again.
    }
  }
}
