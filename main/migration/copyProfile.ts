import {
  chmodSync,
  copyFileSync,
  lstatSync,
  lutimesSync,
  mkdirSync,
  readdirSync,
  readlinkSync,
  symlinkSync,
} from 'node:fs';
import { join } from 'node:path';
import { isCopyableSource } from './profileEntries';

/**
 * Copies a profile's data into an existing directory, with permissions and times, and links with their own text.
 * Node's `cpSync` won't do: it gives directories and links new times.
 */
export function copyProfile(sourceRoot: string, targetRoot: string, directory = ''): void {
  for (const name of readdirSync(join(sourceRoot, directory))) {
    const entry = join(directory, name);
    const source = join(sourceRoot, entry);
    const target = join(targetRoot, entry);
    const status = lstatSync(source);
    if (!isCopyableSource(entry, status)) continue;

    if (status.isSymbolicLink()) {
      symlinkSync(readlinkSync(source), target);
    } else if (status.isDirectory()) {
      mkdirSync(target);
      copyProfile(sourceRoot, targetRoot, entry);
      chmodSync(target, status.mode);
    } else {
      copyFileSync(source, target);
    }
    // Last, because filling a directory changes its times.
    lutimesSync(target, status.atimeMs / 1000, status.mtimeMs / 1000);
  }
}
