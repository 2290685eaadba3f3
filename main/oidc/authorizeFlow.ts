import { LOAD_ABORTED, type Navigation, type PlatformWindow } from '@platform/types';
import { IPC_OIDC_AUTHORIZE_END, IPC_OIDC_AUTHORIZE_START } from '@shared/channels';
import type { OidcFlowStartResult } from '@shared/desktopRecords';
import { parseHttpOrigin, parseHttpUrl } from '../addresses';
import type { Shell } from '../shell';
import { isFilledText } from '../values';
import { loadPage, shellPageUrl } from '../windows/loadPage';
import { classifyOidcNavigation, type OidcExpectedFlow, withTrustedSessionSid } from './navigationRules';

const OIDC_FLOW_TTL_MS = 300_000;
const TTL_WATCHDOG_INTERVAL_MS = 30_000;

export interface AuthorizeFlows {
  isArmed(window: PlatformWindow): boolean;
  /** Brings the window back to the shell page when its sign-on ends, however it ends. */
  registerOidcReturnRedirect(window: PlatformWindow, sid: string): void;
}

/**
 * A single sign-on runs in the shell's own window: the page arms a flow and leaves for the identity provider. From
 * then on its code is gone, and the window has neither an address bar nor a back button.
 */
export function setUpAuthorizeFlows({ channels, config, trust }: Shell): AuthorizeFlows {
  const oidcExpectedFlows = new WeakMap<PlatformWindow, OidcExpectedFlow>();

  function arm(window: PlatformWindow, ...[apiUrl, authcode, providerId, address]: unknown[]): OidcFlowStartResult {
    const origin = config.oidcApiOrigin;
    if (!origin || parseHttpOrigin(apiUrl) !== origin) return { ok: false, code: 'invalid-origin' };
    const authorizeUrl = parseHttpUrl(address);
    if (!isFilledText(authcode) || !isFilledText(providerId) || authorizeUrl?.origin !== origin) {
      return { ok: false, code: 'invalid-flow' };
    }
    const expiresAt = Date.now() + OIDC_FLOW_TTL_MS;
    oidcExpectedFlows.set(window, { origin, authcode, providerId, authorizeUrl: authorizeUrl.href, expiresAt });
    return { ok: true };
  }

  function disarm(window: PlatformWindow): { ok: boolean } {
    oidcExpectedFlows.delete(window);
    return { ok: true };
  }

  function isArmed(window: PlatformWindow): boolean {
    const flow = oidcExpectedFlows.get(window);
    return flow !== undefined && Date.now() < flow.expiresAt;
  }

  function registerOidcReturnRedirect(window: PlatformWindow, sid: string): void {
    const restoreShell = () => loadPage(window, shellPageUrl({ sid }));

    /** After an abandoned sign-on the user may be chatting already, and that page must not reload. */
    function expire(): void {
      disarm(window);
      if (!trust.showsShellPage(window)) restoreShell();
    }

    function watch(navigation: Navigation): void {
      const flow = oidcExpectedFlows.get(window);
      if (!flow || !navigation.isMainFrame || trust.isShellPage(navigation.address)) return;
      const decision = classifyOidcNavigation(navigation.address, flow, Date.now());
      if (decision.kind === 'expired') {
        navigation.cancel();
        expire();
      } else if (decision.kind === 'invalid-callback') {
        navigation.cancel();
        restoreShell();
      } else if (decision.kind === 'callback') {
        navigation.cancel();
        disarm(window);
        loadPage(window, shellPageUrl(withTrustedSessionSid(decision.callback, sid)));
      }
    }

    window.contents.on('willNavigate', watch);
    window.contents.on('willRedirect', watch);
    window.contents.on('loadFailed', ({ code, address, isMainFrame }) => {
      // When the shell page itself fails, loading it again would go round in circles.
      if (!isMainFrame || code === LOAD_ABORTED || trust.isShellPage(address)) return;
      // Also without a sign-on: an error page offers no way back.
      if (isArmed(window) || !trust.showsShellPage(window)) restoreShell();
    });

    const watchdog = setInterval(() => {
      if (oidcExpectedFlows.has(window) && !isArmed(window)) expire();
    }, TTL_WATCHDOG_INTERVAL_MS).unref();
    window.once('closed', () => clearInterval(watchdog));
  }

  channels.handle(IPC_OIDC_AUTHORIZE_START, arm, () => ({ ok: false, code: 'untrusted-sender' }));
  channels.handle(IPC_OIDC_AUTHORIZE_END, disarm, () => ({ ok: false }));

  return { isArmed, registerOidcReturnRedirect };
}
