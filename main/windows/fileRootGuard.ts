import type { PlatformWindow } from '@platform/types';
import { isSameDocument, SHELL_DOCUMENT_URL, SHELL_ORIGIN } from '@shared/shellDocument';
import { loadPage } from './loadPage';

/** A navigation to "/" means the page, but would land on an address that the shell doesn't trust. */
export function attachFileRootGuard(window: PlatformWindow): void {
  window.contents.on('willNavigate', (navigation) => {
    if (!navigation.isMainFrame || !isSameDocument(navigation.address, `${SHELL_ORIGIN}/`)) return;
    navigation.cancel();
    // Without a query, so that the page keeps the session id it stored.
    loadPage(window, SHELL_DOCUMENT_URL, '[file-root-guard] loadFile failed:');
  });
}
