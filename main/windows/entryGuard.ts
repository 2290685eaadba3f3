import type { Navigation, PlatformWindow } from '@platform/types';
import { PREVIEW_FRAME_PATH } from '@shared/previewFrame';
import { SHELL_ORIGIN } from '@shared/shellDocument';
import { parseHttpOrigin } from '../addresses';
import type { TrustedShell } from '../trustedShell';
import { loadPage, shellPageUrl } from './loadPage';

/**
 * Only the shell and its own page decide with which query that page loads. To the web view its address is one like any
 * other, so a foreign page, a frame or a redirect could otherwise hand it a session id, an invitation or a forged
 * callback.
 */
export function attachEntryGuard(window: PlatformWindow, trust: TrustedShell, sid: string): void {
  const restoreShell = () => loadPage(window, shellPageUrl({ sid }));

  function refuseEntry(navigation: Navigation): void {
    if (parseHttpOrigin(navigation.address) !== SHELL_ORIGIN) return;
    navigation.cancel();
    if (navigation.isMainFrame && !trust.showsShellPage(window)) restoreShell();
  }

  window.contents.on('willRedirect', refuseEntry);
  window.contents.on('willNavigate', (navigation) => {
    // The one document that the page puts into a frame. It has no origin there, and takes no query.
    if (!navigation.isMainFrame && navigation.address === SHELL_ORIGIN + PREVIEW_FRAME_PATH) return;
    if (!navigation.isMainFrame || !trust.showsShellPage(window)) refuseEntry(navigation);
  });
}
