/*
 * Registers the system-wide capture shortcut, adds one for the developer tools of all windows in
 * development runs, and releases them before the program quits.
 */
import type { Shell } from './shell';

export function setUpShortcuts({ platform, isDevelopment }: Shell, startScreenshot: () => void): void {
  const { app, desktop, windows } = platform;
  desktop.registerShortcut('CommandOrControl+shift+a', startScreenshot);
  if (isDevelopment) {
    desktop.registerShortcut('ctrl+shift+i', () => {
      for (const window of windows.all()) window.contents.openDeveloperTools();
    });
  }
  app.on('beforeQuit', () => desktop.releaseShortcuts());
}
