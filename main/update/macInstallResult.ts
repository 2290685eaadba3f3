import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { UpdateErrorEvent } from '@shared/desktopRecords';

/** What the install script, which runs after the application has quit, leaves for the next start. */
export function macInstallFiles(updateFolder: string): { resultFile: string; logFile: string } {
  return {
    resultFile: join(updateFolder, 'last-macos-update-result.txt'),
    logFile: join(updateFolder, 'last-macos-update.log'),
  };
}

/** The failure of the script's last run, if it failed. Never rejects. */
export async function readMacInstallError(updateFolder: string): Promise<UpdateErrorEvent | undefined> {
  const { resultFile, logFile } = macInstallFiles(updateFolder);
  const exitCode = (await readFile(resultFile, 'utf8').catch(() => '')).trim();
  if (!exitCode) return undefined;
  // The page takes the code and the path back out of this sentence.
  return {
    message: `macOS update installer failed with code ${exitCode}. See ${logFile}`,
    code: 'macos-install-failed',
  };
}
