/*
 * Restores, shows and focuses a window; does nothing without one.
 */
import type { PlatformWindow } from '@platform/types';

export function bringToFront(window: PlatformWindow | undefined): void {
  if (window?.isMinimized()) window.restore();
  window?.show();
  window?.focus();
}
