import type { PlatformWindow } from '@platform/types';
import { SHELL_ORIGIN } from '@shared/shellDocument';
import { parseHttpOrigin } from '../addresses';
import type { ExternalLinks } from '../links/externalLinks';
import type { AuthorizeFlows } from '../oidc/authorizeFlow';
import type { TrustedShell } from '../trustedShell';

/**
 * The window has no address bar, so a foreign site in the page's place could pass for it. The page leaves only for a
 * sign-on; any other address goes the way of a link. Attach it before the sign-on's own watch, which ends the flow.
 */
export function attachExitGuard(
  window: PlatformWindow,
  { trust, flows, links }: { trust: TrustedShell; flows: AuthorizeFlows; links: ExternalLinks },
): void {
  window.contents.on('willNavigate', ({ address, isMainFrame, cancel }) => {
    const leaves = isMainFrame && trust.showsShellPage(window) && parseHttpOrigin(address) !== SHELL_ORIGIN;
    if (!leaves || flows.isArmed(window)) return;
    cancel();
    void links.routeLink(window, address);
  });
}
