import { ZERuv } from '@/framework/app/ZERuv';
import type { OidcProviderInfo } from '@/framework/config/remoteValues';
import { isShellDocument } from '@/framework/desktop/shellDocument';
import { getExpectedImDeviceFlag } from '@/framework/session/deviceFlag';
import { loginT } from '../texts/loginT';
import {
  fetchAuthcode,
  OIDC_AUTH_STATUS,
  OidcPollCancelledError,
  OidcPollNetworkError,
  OidcPollTimeoutError,
  pollAuthStatus,
} from './authStatus';
import { getOidcClient, resolveOidcUrl } from './httpClient';
import {
  clearPendingOidcLogin,
  getPendingOidcLogin,
  isPendingExpired,
  type PendingOidcLogin,
  savePendingOidcLogin,
} from './pendingLogin';
import { getProviderById, providerNameOf, providersArrived } from './providers';
import { beginOidcAuthorize, endOidcAuthorize } from './shellBridge';

const OIDC_LOADING_RESET_MS = 5000;

interface Collaborators {
  loginSuccess(response: unknown, providerId: string): void;
  notify(): void;
}

interface ResumeOutcome {
  /** False when the window was not waiting for a sign-on. */
  handled: boolean;
  success?: boolean;
  /** Ready to show. */
  error?: string;
}

/** A single sign-on spans two pages: one sends the window to the provider, the next collects the session. */
export class OidcLoginFlow {
  oidcLoading = false;

  readonly #with: Collaborators;
  #resuming: { providerId: string; cancel: AbortController } | undefined;
  #loadingTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
  }

  get oidcResuming(): boolean {
    return this.#resuming !== undefined;
  }

  /** Looked up anew each time, because the return begins before the configuration has arrived. */
  get oidcResumingProviderName(): string | undefined {
    return this.#resuming && providerNameOf(this.#resuming.providerId);
  }

  /** Resolves when the window is on its way to the provider. */
  async startOidcLogin(providerId: string): Promise<void> {
    const provider = getProviderById(providerId);
    if (!provider) console.warn('Unknown OIDC provider:', providerId);
    if (!provider || this.oidcLoading) return;

    this.#setLoading(true);
    try {
      const address = await prepareDeparture(provider);
      // The page can survive the navigation: the user may stop it, or come back with the browser's button.
      this.stopLoadingTimer();
      this.#loadingTimer = setTimeout(() => this.#setLoading(false), OIDC_LOADING_RESET_MS);
      location.assign(address);
    } catch (error) {
      await forgetSignOn();
      this.#setLoading(false);
      throw error;
    }
  }

  /** Never fails: what went wrong is in the outcome. */
  async resumeOidcLoginIfPending(search = location.search): Promise<ResumeOutcome> {
    const pending = getPendingOidcLogin();
    if (this.#resuming || !pending) return { handled: false };

    if (parseOidcUrlState(search).error) {
      await forgetSignOn();
      return failure(await refusalText(pending.providerId));
    }
    if (isPendingExpired(pending)) {
      await forgetSignOn();
      return failure(loginT('oidc.timeout'));
    }
    try {
      const { status, result, msg } = await this.#awaitVerdict(pending);
      if (status !== OIDC_AUTH_STATUS.SUCCESS) return failure(msg || (await refusalText(pending.providerId)));
      this.#with.loginSuccess(result, pending.providerId);
      return { handled: true, success: true };
    } catch (error) {
      return failure(pollFailureText(error));
    }
  }

  /** The running return ends as cancelled and cleans up after itself. */
  cancelOidcLogin(): void {
    this.#resuming?.cancel.abort();
  }

  stopLoadingTimer(): void {
    clearTimeout(this.#loadingTimer);
  }

  async #awaitVerdict({ providerId, authcode }: PendingOidcLogin) {
    const cancel = new AbortController();
    this.#resuming = { providerId, cancel };
    this.#with.notify();
    try {
      return await pollAuthStatus(getOidcClient(ZERuv.apiClient.config.apiURL), authcode, cancel.signal);
    } finally {
      await forgetSignOn();
      this.#resuming = undefined;
      this.#with.notify();
    }
  }

  #setLoading(loading: boolean): void {
    this.oidcLoading = loading;
    this.#with.notify();
  }
}

/** Gets a code, notes it for the return and, in the shell, has the window watched. Answers where to go. */
async function prepareDeparture(provider: OidcProviderInfo): Promise<string> {
  const { apiURL } = ZERuv.apiClient.config;
  const authcode = await fetchAuthcode(getOidcClient(apiURL));
  // Without the record the user would sign in at the provider and come back to nothing.
  const noted = savePendingOidcLogin({ providerId: provider.id, authcode, savedAt: Date.now() });
  if (!noted) throw new Error(loginT('oidc.failed'));

  if (!isShellDocument()) return buildAuthorizeURL(provider, authcode, `${location.origin}/login`);
  const address = buildAuthorizeURL(provider, authcode, '/login', apiURL);
  if (!(await beginOidcAuthorize(apiURL, authcode, provider.id, address))) throw new Error(loginT('oidc.failed'));
  return address;
}

function buildAuthorizeURL(provider: OidcProviderInfo, authcode: string, returnTo: string, base?: string): string {
  const flag = String(getExpectedImDeviceFlag(ZERuv.shared.isPC));
  const query = new URLSearchParams({ authcode, return_to: returnTo, flag });
  return `${resolveOidcUrl(provider.authorizePath, base)}?${query}`;
}

function parseOidcUrlState(search: string): { error: boolean } {
  const query = new URLSearchParams(search);
  return { error: query.get('oidc_error') === '1' || query.has('error') };
}

async function forgetSignOn(): Promise<void> {
  clearPendingOidcLogin();
  await endOidcAuthorize();
}

const failure = (error: string): ResumeOutcome => ({ handled: true, success: false, error });

async function refusalText(providerId: string): Promise<string> {
  await providersArrived();
  return loginT('oidc.failedWithProvider', { values: { provider: providerNameOf(providerId) } });
}

function pollFailureText(error: unknown): string {
  if (error instanceof OidcPollTimeoutError) return loginT('oidc.timeout');
  if (error instanceof OidcPollCancelledError) return loginT('oidc.canceled');
  return loginT(error instanceof OidcPollNetworkError ? 'oidc.network' : 'oidc.failed');
}
