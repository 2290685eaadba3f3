import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Platform } from '@platform/types';
import { IPC_DOWNLOAD_DIRECTORY_CHOOSE, IPC_DOWNLOAD_SETTINGS_GET, IPC_DOWNLOAD_SETTINGS_SET } from '@shared/channels';
import type { DownloadSettings } from '@shared/desktopRecords';
import { readJsonFile, writeJsonFile } from '../jsonFile';
import type { Shell } from '../shell';
import { isFilledText, isRecord } from '../values';

const DOWNLOAD_SETTINGS_VERSION = 1;

function defaultDownloadDirectory({ system, app }: Platform): string {
  return system === 'windows' && existsSync('D:\\') ? 'D:\\穗澜下载' : join(app.directory('downloads'), '穗澜');
}

/** In a file from before version 1 the former default folder was no choice of the user, so it follows the default. */
function normalizeDownloadSettings(stored: Record<string, unknown>, platform: Platform): DownloadSettings {
  const legacyDefault = join(platform.app.directory('downloads'), 'Shared Files');
  const { version, directory, askBeforeSaving } = stored;
  const isChosen = isFilledText(directory) && (version === DOWNLOAD_SETTINGS_VERSION || directory !== legacyDefault);
  return {
    directory: isChosen ? directory : defaultDownloadDirectory(platform),
    askBeforeSaving: askBeforeSaving === true,
  };
}

/** Returns the reader of the current settings. */
export function setUpDownloadSettings(shell: Shell, migrationPending: boolean): () => DownloadSettings {
  const { platform, channels, lifecycle } = shell;
  const file = join(shell.userData, 'download-settings.json');
  const content = readJsonFile(file);
  const stored = isRecord(content) ? content : {};
  let settings = normalizeDownloadSettings(stored, platform);

  function writeDownloadSettings(next: DownloadSettings): DownloadSettings {
    writeJsonFile(file, { version: DOWNLOAD_SETTINGS_VERSION, ...next });
    settings = next;
    return settings;
  }

  // While a migration is pending the file still belongs to the former product.
  if (content !== undefined && stored.version !== DOWNLOAD_SETTINGS_VERSION && !migrationPending) {
    try {
      writeDownloadSettings(settings);
    } catch {
      // The next start reads the old file the same way.
    }
  }

  channels.handle(IPC_DOWNLOAD_SETTINGS_GET, () => settings);
  channels.handle(IPC_DOWNLOAD_SETTINGS_SET, (_window, patch) => {
    if (!isRecord(patch)) throw new Error('invalid download settings');
    // A page that could name the folder could have files written anywhere.
    if ('directory' in patch) throw new Error('download directory must be selected natively');
    const { askBeforeSaving = settings.askBeforeSaving } = patch;
    if (typeof askBeforeSaving !== 'boolean') throw new Error('invalid download setting');
    return writeDownloadSettings({ ...settings, askBeforeSaving });
  });
  channels.handle(IPC_DOWNLOAD_DIRECTORY_CHOOSE, async () => {
    const directory = await platform.dialogs.chooseFolder(lifecycle.mainWindow);
    return directory ? writeDownloadSettings({ ...settings, directory }) : settings;
  });

  return () => settings;
}
