/*
 * Opens a pane of the system's own settings for the page and answers whether that worked; an
 * unknown pane, a system without an address, a failed opening and an untrusted sender all give
 * false.
 */
import type { SystemName } from '@platform/types';
import { IPC_OPEN_SYSTEM_SETTINGS } from '@shared/channels';
import type { SystemSettingsPane } from '@shared/desktopRecords';
import type { Shell } from '../shell';

const PANE_ADDRESSES: Record<SystemSettingsPane, Partial<Record<SystemName, string>>> = {
  microphone: {
    macos: 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone',
    windows: 'ms-settings:privacy-microphone',
  },
  notifications: {
    macos: 'x-apple.systempreferences:com.apple.preference.notifications',
    windows: 'ms-settings:notifications',
  },
};

export function setUpSystemSettings({ platform, channels }: Shell): void {
  channels.handle(
    IPC_OPEN_SYSTEM_SETTINGS,
    async (_window, pane) => {
      // Comparing with the two names keeps inherited keys such as `constructor` away from the
      // table, since `pane` may be any value.
      const address = (pane === 'microphone' || pane === 'notifications') && PANE_ADDRESSES[pane][platform.system];
      if (!address) return false;
      try {
        await platform.desktop.openAddress(address);
        return true;
      } catch {
        return false;
      }
    },
    () => false,
  );
}
