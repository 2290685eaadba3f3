/*
 * Keeps the desktop settings in memory, in a JSON file and in effect on the system. The file is
 * read leniently, field by field, while a patch from the page is checked strictly and refused as a
 * whole. A change replaces the record, is written and then applied; if either step throws, the
 * previous record is put back in all three places as far as possible.
 */
import { join } from 'node:path';
import { IPC_DESKTOP_SETTINGS_GET, IPC_DESKTOP_SETTINGS_SET } from '@shared/channels';
import { type DesktopSettings, ZOOM_FACTORS, type ZoomFactor } from '@shared/desktopRecords';
import { readJsonFile, writeJsonFile } from '../jsonFile';
import type { Shell } from '../shell';
import { isRecord } from '../values';

export interface CurrentSettings {
  current(): DesktopSettings;
  /** Makes the current record take effect. Extra windows take the zoom at their next load. */
  applyDesktopSettings(): void;
}

const DEFAULTS: DesktopSettings = { zoomFactor: 1, launchAtLogin: true, showOnTray: true, closeBehavior: 'background' };

function isZoomFactor(value: unknown): value is ZoomFactor {
  // Strict comparison: the text '1' is no zoom factor, though the number 1 is.
  return ZOOM_FACTORS.some((factor) => factor === value);
}

/** Only a fresh installation starts at login unasked: a file that is there must say so. */
function readDesktopSettings(file: string): DesktopSettings {
  const stored = readJsonFile(file);
  if (!isRecord(stored)) return DEFAULTS;
  return {
    zoomFactor: isZoomFactor(stored.zoomFactor) ? stored.zoomFactor : 1,
    launchAtLogin: stored.launchAtLogin === true,
    showOnTray: stored.showOnTray !== false,
    closeBehavior: stored.closeBehavior === 'quit' ? 'quit' : 'background',
  };
}

function withPatch(current: DesktopSettings, patch: unknown): DesktopSettings {
  if (!isRecord(patch)) throw new Error('invalid desktop settings');
  // Defaults stand in for absent fields only. A null stays null and fails the checks below, and
  // unknown keys are left behind.
  const {
    zoomFactor = current.zoomFactor,
    launchAtLogin = current.launchAtLogin,
    showOnTray = current.showOnTray,
    closeBehavior = current.closeBehavior,
  } = patch;
  if (!isZoomFactor(zoomFactor)) throw new Error('invalid zoom factor');
  if (typeof launchAtLogin !== 'boolean' || typeof showOnTray !== 'boolean') throw new Error('invalid desktop setting');
  if (closeBehavior !== 'background' && closeBehavior !== 'quit') throw new Error('invalid close behavior');
  return { zoomFactor, launchAtLogin, showOnTray, closeBehavior };
}

export function setUpDesktopSettings(shell: Shell, updateTray: () => void): CurrentSettings {
  const { platform, channels, lifecycle } = shell;
  const file = join(shell.userData, 'desktop-settings.json');
  let settings = readDesktopSettings(file);

  function writeDesktopSettings(): void {
    writeJsonFile(file, settings);
  }

  function applyDesktopSettings(): void {
    // The system is asked first, so that an unchanged setting costs no call that might fail.
    if (platform.system !== 'linux' && platform.app.startsAtLogin() !== settings.launchAtLogin) {
      platform.app.setStartsAtLogin(settings.launchAtLogin);
    }
    // There may be no main window at this moment; the zoom is then skipped.
    lifecycle.mainWindow?.contents.setZoomFactor(settings.zoomFactor);
    updateTray();
  }

  function rollBackTo(previous: DesktopSettings): void {
    settings = previous;
    // Each step has its own `try`: even if the old record can't be written, it is still applied.
    for (const step of [writeDesktopSettings, applyDesktopSettings]) {
      try {
        step();
      } catch {
        // The page hears of the failure that caused the rollback.
      }
    }
  }

  channels.handle(IPC_DESKTOP_SETTINGS_GET, () => settings);
  channels.handle(IPC_DESKTOP_SETTINGS_SET, (_window, patch) => {
    const previous = settings;
    // A bad patch throws before the assignment, so nothing needs rolling back.
    settings = withPatch(previous, patch);
    try {
      writeDesktopSettings();
      applyDesktopSettings();
    } catch (error) {
      rollBackTo(previous);
      throw error;
    }
    return settings;
  });

  // A function rather than the record itself, because each change replaces the object.
  return { current: () => settings, applyDesktopSettings };
}
