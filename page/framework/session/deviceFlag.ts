// A token is issued for one kind of device. A desktop client that holds another kind's must sign in again, once.
import { DeviceFlag } from '@/imClient/frames';
import { safeLocalStorage } from './safeStorage';

export const IM_DEVICE_FLAG_WEB = DeviceFlag.browser;
export const IM_DEVICE_FLAG_PC = DeviceFlag.desktop;

const markerKey = (sid: string) => `zuno.device-flag-migration.v1:${sid}`;

export function getExpectedImDeviceFlag(isPC: boolean): typeof IM_DEVICE_FLAG_WEB | typeof IM_DEVICE_FLAG_PC {
  return isPC ? IM_DEVICE_FLAG_PC : IM_DEVICE_FLAG_WEB;
}

export function hasImDeviceFlagMismatch(loggedIn: boolean, stored: number | undefined, expected: number): boolean {
  return loggedIn && stored !== expected;
}

/** The marker outlives a reload, so that an interrupted re-login is recognised. */
export function markDeviceFlagMigration(sid: string): void {
  if (sid) safeLocalStorage.setItem(markerKey(sid), '1');
}

export function hasDeviceFlagMigration(sid: string): boolean {
  return sid !== '' && safeLocalStorage.getItem(markerKey(sid)) === '1';
}

export function clearDeviceFlagMigration(sid: string): void {
  if (sid) safeLocalStorage.removeItem(markerKey(sid));
}
