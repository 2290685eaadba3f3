/*
 * Brings web addresses from the pages to the system's browser. A requested window and an issue
 * link first consult the trusted hosts and, failing those, the confirm dialog; a link that the
 * user asked to open skips both. The two asking routes share one set of hosts, so trust given on
 * one counts at once on the other.
 */
import type { PlatformWindow } from '@platform/types';
import {
  IPC_ASK_TRUST_CONVOY_HOST,
  IPC_OPEN_EXTERNAL_URL,
  IPC_TRUSTED_DOMAIN_REMOVE,
  IPC_TRUSTED_DOMAINS_GET,
} from '@shared/channels';
import { parseConvoyIssuePath } from '@shared/convoyIssuePath';
import type { OpenExternalResult, TrustHostDecision } from '@shared/desktopRecords';
import { parseHttpUrl, safeFailureText, safeUrlLabel } from '../addresses';
import type { Shell } from '../shell';
import { isFilledText } from '../values';
import { createConfirmDialog } from './confirmDialog';
import { TrustedHosts } from './trustedHosts';

export interface ExternalLinks {
  /** Sends the new windows that the window's pages ask for to the system's browser. */
  attachExternalLinkRouter(window: PlatformWindow): void;
  /** Sends one address that way. Never rejects. */
  routeLink(window: PlatformWindow, address: string): Promise<void>;
}

/** Only web addresses may reach the operating system: any other scheme can start a program. */
function admit(address: string): URL | undefined {
  const url = parseHttpUrl(address);
  if (!url) console.warn(`[external-link] denied non-http(s) URL (${safeUrlLabel(address)})`);
  return url;
}

/**
 * The error's text may repeat the address, so both go through the helpers that shorten them for
 * the log.
 */
function logFailure(what: string, url: URL, error: unknown): void {
  console.warn(`[external-link] ${what} failed (${safeUrlLabel(url.href)}):`, safeFailureText(error, url.href));
}

export function setUpExternalLinks({ platform, channels, config, previewHosts, userData }: Shell): ExternalLinks {
  // An API origin that does not parse yields undefined here, which TrustedHosts drops.
  const hosts = new TrustedHosts(userData, [parseHttpUrl(config.oidcApiOrigin)?.host, ...previewHosts]);
  const confirmOpenExternalInBrowser = createConfirmDialog(platform, hosts);

  async function openUrlExternally(url: URL): Promise<boolean> {
    try {
      await platform.desktop.openAddress(url.href);
      return true;
    } catch (error) {
      logFailure('openExternal', url, error);
      return false;
    }
  }

  async function routeLink(window: PlatformWindow, address: string): Promise<void> {
    const url = admit(address);
    if (!url) return;
    try {
      // The host includes any port other than the scheme's default, so trust in "a.example" does
      // not cover "a.example:8443".
      if (hosts.isTrustedOrigin(url.host) || (await confirmOpenExternalInBrowser(window, url)))
        await openUrlExternally(url);
    } catch (error) {
      // Only the question can end up here, since openUrlExternally catches its own failures.
      // Nothing opens then.
      logFailure('confirm dialog', url, error);
    }
  }

  async function decideIssueLink(window: PlatformWindow, address: unknown): Promise<TrustHostDecision> {
    const url = parseHttpUrl(address);
    if (!url || !parseConvoyIssuePath(url.pathname)) return { mode: 'cancel' };
    if (hosts.isTrustedOrigin(url.host)) return { mode: 'preview' };
    if (!(await confirmOpenExternalInBrowser(window, url))) return { mode: 'cancel' };
    // Not awaited, so the page has its answer without waiting for the system. "open" thus means
    // that the user agreed, not that a browser started. No rejection can escape, because failures
    // become false.
    void openUrlExternally(url);
    return { mode: 'open' };
  }

  /** For links that the user asked to open, so there is no question. */
  async function openOnRequest(_window: PlatformWindow, address: unknown): Promise<OpenExternalResult> {
    if (!isFilledText(address)) return { ok: false, reason: 'invalid-url' };
    const url = admit(address);
    return url ? { ok: await openUrlExternally(url) } : { ok: false, reason: 'non-http-url' };
  }

  channels.handle(IPC_ASK_TRUST_CONVOY_HOST, decideIssueLink, () => ({ mode: 'cancel' }));
  channels.handle(IPC_OPEN_EXTERNAL_URL, openOnRequest, () => ({ ok: false, reason: 'untrusted-sender' }));
  channels.handle(IPC_TRUSTED_DOMAINS_GET, () => hosts.list());
  channels.handle(IPC_TRUSTED_DOMAIN_REMOVE, (_window, host) => {
    // Text that is no host throws here and the page gets no list; a built-in host passes without
    // effect.
    hosts.removeConvoyTrustedHost(host);
    return hosts.list();
  });

  return {
    routeLink,
    attachExternalLinkRouter(window) {
      window.contents.on('windowRequested', (address) => routeLink(window, address));
    },
  };
}
