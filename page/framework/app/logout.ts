import {
  clearDesktopAuthSession,
  getDesktopIpcBridge,
  getZunoDesktopBridge,
  isDesktopPowered,
  isDesktopShellBridgeAvailable,
} from '../desktop/desktopBridge';
import { replaceWithShellDocument, runLogoutCleanup } from '../desktop/shellDocument';
import { loadPage } from '../navigation/loadPage';
import type { APIClient } from '../rest/apiClient';
import { noticeTyping } from '../session/interruptedTyping';
import type { LoginInfo } from '../session/loginInfo';
import { performOidcUserInitiatedLogout } from '../session/oidcLogout';
import { erasePrivateValues, eraseSessionValues } from '../session/ownership';
import { forgetStoredSessions } from '../session/sessionScope';
import type { Bus } from './bus';

interface Collaborators {
  loginInfo: LoginInfo;
  apiClient: APIClient;
  bus: Bus;
  isPC(): boolean;
  wayBack(): string | undefined;
  /** Drops what the application holds for the user: space, channel maps, contacts. */
  forgetUser(): void;
}

/** The page doesn't wait for a disk that has stopped answering. */
const LISTENERS_DONE_WITHIN_MS = 10_000;

/** The user may have stopped the next page, and wants to go on here then. */
const NEXT_PAGE_WITHIN_MS = 10_000;

/** The three ways out of a session. */
export class Logout {
  readonly #with: Collaborators;
  #leavingUntil = 0;

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
  }

  get isLeaving(): boolean {
    return performance.now() < this.#leavingUntil;
  }

  /** The page stays. All is done before this returns, because the start-up goes on without waiting. */
  async local(): Promise<void> {
    const { loginInfo, bus, forgetUser } = this.#with;
    loginInfo.logout();
    eraseSessionValues();
    forgetUser();
    bus.emit('vz:auth-state-changed');
  }

  /** Ends the session and leaves the page. Many requests can fail together; only the first call counts. */
  async full(): Promise<void> {
    if (this.isLeaving) return;
    this.#leavingUntil = Number.POSITIVE_INFINITY;
    const tellNextPage = noticeTyping();
    const listeners = this.#tellListeners('vz:session-ended');
    await this.#clearAndLeave(this.#with.wayBack(), listeners.then(tellNextPage));
    this.#leavingUntil = performance.now() + NEXT_PAGE_WITHIN_MS;
  }

  /**
   * Also ends the session at the identity provider. Meanwhile `full` does nothing: the service kicks the connection
   * of the token that it revokes, and that must not cut off the way to the provider.
   */
  async userInitiated(): Promise<void> {
    if (this.isLeaving) return;
    this.#leavingUntil = Number.POSITIVE_INFINITY;
    const { loginInfo, apiClient, isPC } = this.#with;
    const { uid, token } = loginInfo;
    // At once, since the program may be quit while the rest waits for the service. A new tab would take over any login of
    // this user. The program's windows find only their own.
    forgetStoredSessions((session) => (isPC() ? session.token === token : session.uid === uid));
    await this.#tellListeners('vz:signing-out');
    erasePrivateValues(uid);
    await performOidcUserInitiatedLogout({
      loginProvider: loginInfo.loginProvider,
      token: loginInfo.token,
      apiURL: apiClient.config.apiURL,
      desktop: getZunoDesktopBridge()?.oidc ?? getDesktopIpcBridge(),
      environment: isDesktopShellBridgeAvailable() ? 'desktop-shell' : 'web',
      clearLocalLoginState: () => this.local(),
      clearDesktopAuthSession: () => this.clearDesktopAuthSession(),
      reloadShell: replaceWithShellDocument,
      navigateExternal: (url) => location.assign(url),
      fallbackLogout: () => this.#clearAndLeave(),
    });
    this.#leavingUntil = performance.now() + NEXT_PAGE_WITHIN_MS;
  }

  async clearDesktopAuthSession(): Promise<void> {
    if (!isDesktopPowered()) return;
    try {
      const reply = await clearDesktopAuthSession();
      if (reply && (reply.ok !== true || reply.partial)) {
        console.warn('[auth] desktop auth-session cleanup was incomplete', reply);
      }
    } catch {
      // The bridge refuses a document that it does not trust. The logout goes on.
    }
  }

  /** Settles when they have stored, or erased, what would be cut off with the page. */
  async #tellListeners(event: 'vz:signing-out' | 'vz:session-ended'): Promise<void> {
    const deeds: Promise<unknown>[] = [];
    this.#with.bus.emit(event, deeds);
    const timeout = new Promise((resolve) => setTimeout(resolve, LISTENERS_DONE_WITHIN_MS));
    await Promise.race([Promise.allSettled(deeds), timeout]);
  }

  async #clearAndLeave(wayBack = '/login', listeners?: Promise<void>): Promise<void> {
    try {
      await runLogoutCleanup(
        () => this.local(),
        () => this.clearDesktopAuthSession(),
      );
    } catch (error) {
      // There is no second call, so a failing listener must not keep the user on the page.
      console.error('[auth] logout cleanup failed', error);
    }
    await listeners;
    if (isDesktopShellBridgeAvailable()) replaceWithShellDocument();
    else if (globalThis.location) loadPage(wayBack, 'replace');
  }
}
