import type { PlatformWindow } from '@platform/types';
import type { Shell } from '../shell';

/** Closing the main window hides it where `staysInBackground` says so, and otherwise ends the program. */
export function attachCloseBehavior(
  { lifecycle }: Shell,
  window: PlatformWindow,
  staysInBackground: () => boolean,
): void {
  function hide(): void {
    if (!window.isFullScreen()) {
      window.hide();
      return;
    }
    // Hidden in full screen, the window would leave an empty black screen behind.
    window.once('leftFullScreen', () => window.hide());
    window.setFullScreen(false);
  }

  window.on('closeRequested', (request) => {
    if (lifecycle.forceQuit) return;
    if (staysInBackground()) {
      request.cancel();
      hide();
    } else {
      window.once('closed', lifecycle.askAndQuit);
    }
  });
}
