// The shell's own settings. Each answers with the whole record as it then holds.
import {
  IPC_DESKTOP_SETTINGS_GET,
  IPC_DESKTOP_SETTINGS_SET,
  IPC_DOWNLOAD_DIRECTORY_CHOOSE,
  IPC_DOWNLOAD_SETTINGS_GET,
  IPC_DOWNLOAD_SETTINGS_SET,
  IPC_KEEP_AWAKE_GET,
  IPC_KEEP_AWAKE_SET,
  IPC_TRUSTED_DOMAIN_REMOVE,
  IPC_TRUSTED_DOMAINS_GET,
} from '@shared/channels';
import type { DesktopIpcBridge, DesktopSettings, SystemSettingsPane } from '@shared/desktopRecords';
import { toast } from '@/framework/controls/toast';
import { openDesktopSystemSettings } from '@/framework/desktop/desktopBridge';
import { type SettingsKey, settingsT } from '../settingsTexts';

export const desktopSettingsAdapter = {
  get: (ipc: DesktopIpcBridge) => ipc.invoke(IPC_DESKTOP_SETTINGS_GET),
  set: (ipc: DesktopIpcBridge, patch: Partial<DesktopSettings>) => ipc.invoke(IPC_DESKTOP_SETTINGS_SET, patch),
};

export const keepAwakeAdapter = {
  get: async (ipc: DesktopIpcBridge) => (await ipc.invoke(IPC_KEEP_AWAKE_GET)) === true,
  set: async (ipc: DesktopIpcBridge, enabled: boolean) => (await ipc.invoke(IPC_KEEP_AWAKE_SET, enabled)) === true,
};

/** The page never names a directory: only the shell's own picker changes it. */
export const downloadSettingsAdapter = {
  get: (ipc: DesktopIpcBridge) => ipc.invoke(IPC_DOWNLOAD_SETTINGS_GET),
  set: (ipc: DesktopIpcBridge, askBeforeSaving: boolean) => ipc.invoke(IPC_DOWNLOAD_SETTINGS_SET, { askBeforeSaving }),
  chooseDirectory: (ipc: DesktopIpcBridge) => ipc.invoke(IPC_DOWNLOAD_DIRECTORY_CHOOSE),
};

const asList = (reply: string[]) => (Array.isArray(reply) ? reply : []);

export const trustedDomainsAdapter = {
  get: (ipc: DesktopIpcBridge) => ipc.invoke(IPC_TRUSTED_DOMAINS_GET).then(asList),
  remove: (ipc: DesktopIpcBridge, host: string) => ipc.invoke(IPC_TRUSTED_DOMAIN_REMOVE, host).then(asList),
};

/** Where no shell can open them, the user is told the way. */
export async function openSystemSettings(pane: SystemSettingsPane, guide: SettingsKey): Promise<void> {
  if (!(await openDesktopSystemSettings(pane).catch(() => false))) toast.info(settingsT(guide));
}
