import type { Navigation, PlatformWindow } from '@platform/types';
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
    if (!navigation.isMainFrame || !trust.showsShellPage(window)) refuseEntry(navigation);
  });
}
