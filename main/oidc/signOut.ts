import { type Contents, LOAD_ABORTED, type Navigation, type PlatformWindow } from '@platform/types';
import { IPC_OIDC_OPEN_EXTERNAL } from '@shared/channels';
import { isSameDocument } from '@shared/shellDocument';
import { parseUrl } from '../addresses';
import type { Shell } from '../shell';
import {
  END_SESSION_REFUSALS,
  type EndSessionRefusal,
  extractEndSessionRedirect,
  validateOpenExternalUrl,
} from './endSessionRules';

const SIGN_OUT_TIMEOUT_MS = 15_000;

function logRefusal(value: unknown, reason: EndSessionRefusal): void {
  const url = parseUrl(value);
  const fields = [
    `reason=${reason}`,
    `hint=${END_SESSION_REFUSALS[reason]}`,
    `origin=${url?.origin ?? '(unparseable)'}`,
    `pathname=${url?.pathname ?? '(unparseable)'}`,
    `type=${typeof value}`,
  ];
  console.warn(`[oidc] IPC_OIDC_OPEN_EXTERNAL rejected. Falling back to local logout. ${fields.join('; ')}`);
}

function logBlockedNavigation(url: URL | undefined): void {
  console.warn(
    url
      ? '[oidc] logout window blocked top-level navigation to untrusted origin. Add it to the trusted sign-out ' +
          `origins if it is a legitimate hop or the post-sign-out target. origin=${url.origin}`
      : '[oidc] logout window blocked unparseable top-level navigation',
  );
}

/** Loads the address and reports every outcome that it sees; the first one counts. */
function followSignOut(
  contents: Contents,
  endSessionUrl: string,
  trustedOrigins: ReadonlySet<string>,
  settle: (signedOut: boolean) => void,
): void {
  const postSignOutUrl = extractEndSessionRedirect(endSessionUrl);
  let hasCommitted = false;

  function guard(navigation: Navigation): void {
    const url = parseUrl(navigation.address);
    if (!navigation.isMainFrame || (url && trustedOrigins.has(url.origin))) return;
    navigation.cancel();
    logBlockedNavigation(url);
    settle(false);
  }

  contents.on('willNavigate', guard);
  contents.on('willRedirect', guard);
  // Waiting for the post-sign-out address gives the provider's own pages time to run.
  contents.on('navigated', ({ address, isMainFrame, status }) => {
    // A document without a status came from no server: it is the web view's own error page.
    if (!isMainFrame || status === 0) return;
    hasCommitted = true;
    if (!postSignOutUrl) settle(status < 400);
    else if (isSameDocument(address, postSignOutUrl)) settle(true);
  });
  contents.on('loadFailed', ({ code, isMainFrame }) => {
    if (isMainFrame && code !== LOAD_ABORTED) settle(false);
  });
  // A provider's page that moves on before it has finished loading ends this load, but not the sign-out.
  contents.load(endSessionUrl).catch(() => {
    if (!hasCommitted) settle(false);
  });
}

/** Signs the user out at the identity provider, in a hidden window that carries the provider's cookies. */
export function setUpSignOut({ platform, channels, config }: Shell): void {
  const trustedOrigins = config.oidcEndSessionOrigins;

  async function signOut(endSessionUrl: string): Promise<boolean> {
    let window: PlatformWindow | undefined;
    let timer: NodeJS.Timeout | undefined;
    try {
      return await new Promise<boolean>((settle) => {
        timer = setTimeout(settle, SIGN_OUT_TIMEOUT_MS, false);
        window = platform.windows.create({ width: 1, height: 1, offscreen: true });
        followSignOut(window.contents, endSessionUrl, trustedOrigins, settle);
      });
    } catch (error) {
      console.warn('[oidc] logout window could not be prepared:', error);
      return false;
    } finally {
      clearTimeout(timer);
      if (!window?.isDestroyed()) window?.destroy();
    }
  }

  channels.handle(
    IPC_OIDC_OPEN_EXTERNAL,
    async (_window, address) => {
      const checked = validateOpenExternalUrl(address, trustedOrigins);
      if (!checked.ok) logRefusal(address, checked.reason);
      return { ok: checked.ok && (await signOut(checked.value)) };
    },
    () => ({ ok: false }),
  );
}
