/*
 * Keeps the computer awake on request and remembers the choice across starts. The held `release`
 * function is the whole state: the page's question is answered by whether it is there. At setup
 * the stored preference is applied, with the older settings file as the second source.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Unsubscribe } from '@platform/types';
import { IPC_KEEP_AWAKE_GET, IPC_KEEP_AWAKE_SET } from '@shared/channels';
import { readJsonFile, writeJsonFile } from '../jsonFile';
import type { Shell } from '../shell';
import { isRecord } from '../values';

/** The first file that has an answer decides. One that is there but can't be read may hold a "no". */
function readKeepAwakePreference(files: string[]): boolean {
  for (const file of files) {
    try {
      const stored: unknown = JSON.parse(readFileSync(file, 'utf8'));
      if (isRecord(stored) && typeof stored.keepAwake === 'boolean') return stored.keepAwake;
    } catch (error) {
      const isMissing = isRecord(error) && error.code === 'ENOENT';
      // A missing file or broken JSON passes the question on to the next file; another failure,
      // such as a denied read, means false.
      if (!isMissing && !(error instanceof SyntaxError)) return false;
    }
  }
  return false;
}

function writeKeepAwakePreference(file: string, keepAwake: boolean): void {
  // Other keys in the file survive the write.
  const stored = readJsonFile(file);
  writeJsonFile(file, { ...(isRecord(stored) ? stored : {}), keepAwake });
}

export function setUpKeepAwake({ platform, channels, userData }: Shell): void {
  const file = join(userData, 'keep-awake.json');
  const legacyFile = join(userData, 'settings.json');
  let release: Unsubscribe | undefined;

  function applyKeepAwake(enabled: boolean): void {
    if (enabled) {
      // Enabling twice must not take a second blocker, whose predecessor could then never be
      // released.
      release ??= platform.desktop.keepAwake();
    } else {
      release?.();
      release = undefined;
    }
  }

  channels.handle(IPC_KEEP_AWAKE_GET, () => release !== undefined);
  channels.handle(IPC_KEEP_AWAKE_SET, (_window, enabled) => {
    if (typeof enabled !== 'boolean') throw new Error('keep-awake value must be boolean');
    // Written first: if that throws, the blocker stays as it was.
    writeKeepAwakePreference(file, enabled);
    applyKeepAwake(enabled);
    return enabled;
  });
  applyKeepAwake(readKeepAwakePreference([file, legacyFile]));
}
