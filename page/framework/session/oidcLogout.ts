// The logout of a user who signed in through an identity provider, whose session there must end as well.
import { IPC_OIDC_HTTP_REQUEST, IPC_OIDC_OPEN_EXTERNAL } from '@shared/channels';
import type { DesktopIpcBridge, OidcHttpProxyRequest, ZunoDesktopBridge } from '@shared/desktopRecords';
import { OIDC_END_SESSION_PATH_SUFFIXES, OIDC_END_SESSION_QUERY_ALLOWLIST } from '@shared/endSession';
import { isJsonObject } from '@/imClient/frames';
import { apiPath } from '../rest/apiPath';
import { fetchWithinOrigin } from '../rest/fetchWithinOrigin';
import type { Fetch } from '../rest/http';

/**
 * Bounds the request and the reading of its body together, because the timer is cleared after
 * both.
 */
const LOGOUT_TIMEOUT_MS = 10_000;

/** The bridge's sign-on group, or its messaging group in a shell that has only that. */
type DesktopOidc = Partial<
  Pick<ZunoDesktopBridge['oidc'], 'httpRequest' | 'openExternal'> & Pick<DesktopIpcBridge, 'invoke'>
>;

/**
 * Every effect on the login, the shell and the window comes in through these callbacks, so the
 * order of the steps is decided in one place. `fallbackLogout` can also be called after
 * `clearLocalLoginState` has run, so it must cope with a login that is already cleared.
 */
export interface OidcLogout {
  loginProvider: string | undefined;
  token: string | undefined;
  apiURL: string;
  desktop: DesktopOidc | undefined;
  environment: 'desktop-shell' | 'web';
  clearLocalLoginState(): Promise<void>;
  clearDesktopAuthSession(): Promise<void>;
  reloadShell(): void;
  navigateExternal(url: string): void;
  fallbackLogout(): Promise<void>;
}

/**
 * Tells how far the logout got. With `desktop-local` the address was good but the shell did not
 * confirm opening it, so the fallback ran.
 */
type OidcLogoutOutcome =
  | { kind: 'not-oidc' | 'no-end-session' }
  | { kind: 'desktop-local' | 'desktop-idp' | 'web-redirect'; url: string }
  | { kind: 'logout-error'; error: unknown };

function isOidcLoginProvider(provider: string | undefined): provider is string {
  return Boolean(provider) && provider !== 'local';
}

/** Never fails: whatever goes wrong, the user ends up logged out here. */
export async function performOidcUserInitiatedLogout(logout: OidcLogout): Promise<OidcLogoutOutcome> {
  const { loginProvider, token, desktop } = logout;
  // The outcome is handed back after the local logout has finished, so the caller can act on it at
  // once.
  const fallBack = async (outcome: OidcLogoutOutcome) => {
    await logout.fallbackLogout();
    return outcome;
  };
  if (!isOidcLoginProvider(loginProvider) || !token) return fallBack({ kind: 'not-oidc' });

  const inShell = logout.environment === 'desktop-shell';
  try {
    // Without a proxy this stays undefined, and the default sender of `requestOidcLogout` takes
    // over.
    const proxy = inShell ? createOidcLogoutFetcher(logout.apiURL, desktop) : undefined;
    // The address is fetched and checked before anything is cleared. Up to here a failure leaves
    // the whole login for the fallback to end.
    const url = safeEndSessionUrl((await requestOidcLogout(loginProvider, token, proxy)).end_session_url);
    if (!url) return await fallBack({ kind: 'no-end-session' });

    // Awaited before the window leaves, since a navigation may cut short whatever is still running
    // on this page.
    await logout.clearLocalLoginState();
    if (!inShell) {
      logout.navigateExternal(url);
      return { kind: 'web-redirect', url };
    }

    // `invoke` is tried when `openExternal` is absent, not when it reports failure. With neither,
    // `opened` is undefined and counts as not opened.
    const opened = await (desktop?.openExternal?.(url) ?? desktop?.invoke?.(IPC_OIDC_OPEN_EXTERNAL, url));
    if (opened?.ok !== true) return await fallBack({ kind: 'desktop-local', url });
    await logout.clearDesktopAuthSession();
    logout.reloadShell();
    return { kind: 'desktop-idp', url };
  } catch (error) {
    console.warn('OIDC logout failed, falling back to local logout', error);
    return fallBack({ kind: 'logout-error', error });
  }
}

/** The window is sent to this address, so only what looks like a provider's end-session page passes. */
export function safeEndSessionUrl(address: unknown): string | undefined {
  // Without a base, a relative address such as `/logout` parses to null and fails the scheme check
  // below.
  const url = typeof address === 'string' ? URL.parse(address) : null;
  if (url?.protocol !== 'https:' || url.username || url.password || url.hash) return undefined;
  // Just the last segment counts, in lower case and without one closing slash: `/oauth2/Logout/`
  // gives `logout`, but `/logout/end` gives `end`.
  const lastSegment = url.pathname.replace(/\/$/, '').toLowerCase().split('/').at(-1) ?? '';
  // Unlike the path, keys are compared with their case. An address without a query passes.
  const hasKnownKeys = [...url.searchParams.keys()].every((key) => OIDC_END_SESSION_QUERY_ALLOWLIST.includes(key));
  return OIDC_END_SESSION_PATH_SUFFIXES.includes(lastSegment) && hasKnownKeys ? url.href : undefined;
}

function buildOidcLogoutPath(providerId: string): string {
  return apiPath`/v1/auth/oidc/${providerId}/logout`;
}

async function requestOidcLogout(providerId: string, token: string, send: Fetch = fetchWithinOrigin) {
  const deadline = new AbortController();
  const timer = setTimeout(() => deadline.abort(new Error('OIDC logout failed: timeout')), LOGOUT_TIMEOUT_MS);
  try {
    const response = await send(buildOidcLogoutPath(providerId), {
      method: 'POST',
      credentials: 'same-origin',
      headers: { Accept: 'application/json', token },
      signal: deadline.signal,
    });
    // A refusal ends as `logout-error`, while a successful reply without a usable address ends as
    // `no-end-session`.
    if (!response.ok) throw new Error(`OIDC logout failed: HTTP ${response.status}`);
    const reply = parseJson(await response.text());
    return isJsonObject(reply) ? reply : {};
  } finally {
    clearTimeout(timer);
  }
}

/** The packaged page has no service on its own origin, so the shell sends the request, under its own time-out. */
function createOidcLogoutFetcher(apiURL: string, desktop: DesktopOidc | undefined): Fetch | undefined {
  const { httpRequest, invoke } = desktop ?? {};
  const proxy = httpRequest ?? (invoke && ((request: OidcHttpProxyRequest) => invoke(IPC_OIDC_HTTP_REQUEST, request)));
  // An `apiURL` that is no full web address, such as `/api/v1/`, can't serve as a base for the
  // shell's request.
  if (!proxy || !/^https?:\/\//i.test(apiURL)) return undefined;

  return async (path, init) => {
    const reply: unknown = await proxy({
      url: new URL(path, apiURL.endsWith('/') ? apiURL : `${apiURL}/`).href,
      method: init.method === 'GET' ? 'GET' : 'POST',
      body: typeof init.body === 'string' ? parseJson(init.body) : undefined,
      headers: Object.fromEntries(new Headers(init.headers)),
    });
    // A reply without the marker is taken as the body itself, with status 200.
    if (!isJsonObject(reply) || reply.__zunoOidcHttpResponse !== true) return Response.json(reply ?? {});
    const status = typeof reply.status === 'number' ? reply.status : 200;
    // `Response` throws when a 204 is given a body, even an empty object.
    return status === 204 ? new Response(null, { status }) : Response.json(reply.body ?? {}, { status });
  };
}

/**
 * Gives back text that isn't JSON unchanged, so an empty or plain reply doesn't throw here.
 */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
