import { lstatSync, readdirSync, type Stats } from 'node:fs';
import { join } from 'node:path';
import { MIGRATION_BREADCRUMB } from './breadcrumb';

/** The file in the new profile that marks a finished migration. */
export const MIGRATION_MARKER = '.migrated-from-pelmark';

const DESKTOP_LOCK_FILES = ['singletonlock', 'singletoncookie', 'singletonsocket', 'lockfile'];

const SKIP_DIRS = [
  'cache',
  'code cache',
  'gpucache',
  'dawncache',
  'dawngraphitecache',
  'dawnwebgpucache',
  'shadercache',
  'service worker',
  'blob_storage',
  'crashpad',
];

/** What never migrates, by its lower-case name at the top of a profile. */
const MIGRATION_NOISE = new Set([
  ...DESKTOP_LOCK_FILES,
  ...SKIP_DIRS,
  MIGRATION_BREADCRUMB,
  'dictionaries',
  'network persistent state',
  '.ds_store',
  'thumbs.db',
  'desktop.ini',
  '.localized',
]);

/** In the new profile these may belong to a running instance or its crash reporter, so they count as data there. */
const POSSIBLY_IN_USE = new Set(['singletonlock', 'singletoncookie', 'singletonsocket', 'crashpad']);

/** What may be deleted from an existing new profile to make room for the copy. */
const DESTINATION_CLEANABLE = new Set(
  [...MIGRATION_NOISE, MIGRATION_MARKER].filter((name) => !POSSIBLY_IN_USE.has(name)),
);

export interface Residue {
  unreadable: boolean;
  entries: string[];
}

/** The entries of the new profile that a migration must not delete. */
export function residualEntries(directory: string): Residue {
  try {
    const entries = readdirSync(directory).filter((name) => !DESTINATION_CLEANABLE.has(name.toLowerCase()));
    return { unreadable: false, entries };
  } catch {
    return { unreadable: true, entries: [] };
  }
}

/** The residue in words for the log; empty exactly when the directory may be replaced. */
export function describeResidue({ unreadable, entries }: Residue): string {
  return unreadable ? '<unreadable>' : entries.join(', ');
}

/** A deeper path holds a separator and so matches no name: only top-level entries can be noise. */
export function isCopyableSource(relativePath: string, status: Stats): boolean {
  return !MIGRATION_NOISE.has(relativePath.toLowerCase()) && !status.isFIFO() && !status.isSocket();
}

/** What can't be inspected is taken for data: in doubt, the former profile is worth keeping. */
export function hasCopyableData(directory: string): boolean {
  try {
    return readdirSync(directory)
      .filter((name) => !MIGRATION_NOISE.has(name.toLowerCase()))
      .some((name) => isCopyableSource(name, lstatSync(join(directory, name))));
  } catch {
    return true;
  }
}
