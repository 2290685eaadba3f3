import type { PlatformWindow } from '@platform/types';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import type { AuthorizeFlows } from '../oidc/authorizeFlow';
import type { Shell } from '../shell';
import { loadPage } from './loadPage';

/**
 * A provider's page in the middle of a sign-on is reloaded as it is. Everything else ends on the shell page: a window
 * has no address bar, so this is also the way back from a page that it strayed to.
 */
export async function reloadShell(
  { platform, trust, isDevelopment }: Shell,
  flows: AuthorizeFlows,
  window: PlatformWindow,
  ignoreCache: boolean,
): Promise<void> {
  if (isDevelopment || (flows.isArmed(window) && !trust.showsShellPage(window))) {
    window.contents.reload({ ignoreCache });
    return;
  }
  if (ignoreCache) {
    await platform.session.clearCache().catch((error) => console.error('[window] the cache was not cleared:', error));
  }
  loadPage(window, SHELL_DOCUMENT_URL);
}
