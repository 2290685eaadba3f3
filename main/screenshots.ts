/*
 * Runs screen captures for two kinds of caller: a page that asks over its channel, and the
 * system-wide shortcut. Either one notes who is to receive the result and starts the same tool.
 * The tool's events all lead to `end`, which picks the receiver from those notes, clears them and
 * brings that window forward.
 */
import { writeFileSync } from 'node:fs';
import type { PlatformWindow } from '@platform/types';
import { IPC_SCREENSHOTS_OK, IPC_SCREENSHOTS_START } from '@shared/channels';
import { sendToPage } from './pageChannels';
import type { Shell } from './shell';
import { setUpTemporaryFiles } from './temporaryFiles';

/** Returns the action of the system-wide shortcut. */
export function setUpScreenshots(shell: Shell): () => void {
  const { platform, channels, lifecycle } = shell;
  const tool = platform.desktop.createCaptureTool();
  const newPath = setUpTemporaryFiles('screenshot', shell);
  let isMainWindowFocusedWhenStartScreenshot = false;
  let askingWindow: PlatformWindow | undefined;

  /** The temporary directory is shared with other users, and a capture shows whatever was on the screen. */
  function store(png: Uint8Array): string | undefined {
    const filePath = newPath('.png');
    try {
      // `wx` fails if the path exists already, so no other file is written over, and the mode
      // applies from the file's creation on.
      writeFileSync(filePath, png, { mode: 0o600, flag: 'wx' });
      return filePath;
    } catch (error) {
      console.error('screenshots could not be stored:', error);
      return undefined;
    }
  }

  function end(outcome: string, filePath?: string): void {
    console.info(`screenshots ${outcome}`);
    console.info('onScreenShotEnd', isMainWindowFocusedWhenStartScreenshot, askingWindow?.contents.id ?? 0);
    const receiver = isMainWindowFocusedWhenStartScreenshot ? lifecycle.mainWindow : askingWindow;
    isMainWindowFocusedWhenStartScreenshot = false;
    askingWindow = undefined;
    // A shortcut pressed outside the main window ends here: the capture is stored, but no window
    // is told or shown.
    if (!receiver || receiver.isDestroyed()) return;
    // Without a path, after a cancel or a failed write, the window only comes back.
    if (filePath) sendToPage(receiver, IPC_SCREENSHOTS_OK, { filePath });
    receiver.show();
  }

  tool.on('ok', (png) => end('ok', store(png)));
  tool.on('cancel', () => end('cancel'));
  tool.on('save', () => end('save'));

  channels.on(IPC_SCREENSHOTS_START, (window, value) => {
    console.info('main voip-message event', value);
    askingWindow = window;
    tool.start();
  });

  return () => {
    // Read at the press, since the focus may have moved by the time the capture ends.
    isMainWindowFocusedWhenStartScreenshot = lifecycle.mainWindow?.isFocused() ?? false;
    console.info('isMainWindowFocusedWhenStartScreenshot', isMainWindowFocusedWhenStartScreenshot);
    tool.start();
  };
}
