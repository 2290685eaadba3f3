import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { isDialogOpen } from '@/framework/controls/dialogStack';
import { reachPage } from '@/framework/desktop/shellDocument';
import type { JoinApprovalStatus } from '@/framework/registry/endpointCommon';
import { SESSION_ENDED_KEY } from '@/framework/session/ownership';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { loadMySpaces, reloadMySpaces } from '@/im/spaces/mySpaces';
import { BIND_PATH } from '@/login/bind/bindEntry';
import { callListeners } from '@/login/enterClient';
import { ASK_TO_NOTIFY_KEY } from '@/login/loginResponse';
import { isMailAuthorizePath, MAIL_AUTHORIZATION_RESOLVED_EVENT } from '@/mail/authorize/authorizeLink';
import { joinPendingInvite } from '../invite/joinPendingInvite';
import { chooseSpaceForNextPage } from '../space/currentSpace';
import { chooseScreen, isLoginPath, leaveLoginPath, type Screen, thisVisit, type Visit } from './chooseScreen';
import { enterApplication, redirectAfterLogin } from './postLoginRedirect';
import { clearStandaloneReturn, persistStandaloneReturn } from './standaloneReturn';
import { adoptRenewedLogin } from './standaloneSession';

/** The root gate: which one screen the window shows, and where a sign-in or a join leads. */
export class GateVM extends ProviderListener {
  /** The approval is told over the main window, which keeps what was begun there, such as a mail. */
  coversMainWindow = false;

  readonly #visit: Visit;
  #showJoinSpace = false;
  #joinApproval: JoinApprovalStatus | undefined;
  /**
   * Stays whatever the session does. A sign-in page has work left once the session exists, and nothing may flash up
   * between that work and the page load that ends it.
   */
  #held: Screen | undefined;
  #spaceChecked = false;
  #nextLook: ReturnType<typeof setTimeout> | undefined;
  #removals: (() => void)[] = [];

  constructor(visit: Visit = thisVisit()) {
    super();
    this.#visit = visit;
  }

  screen(): Screen {
    // A sign-in that began on this page would be cut off by the load that ends the logout.
    if (ZERuv.shared.isLoggingOut && !ZERuv.shared.isLogined()) return { kind: 'leaving' };
    if (this.#joinApproval) return { kind: 'approval', status: this.#joinApproval };
    if (this.#showJoinSpace) return { kind: 'joinSpace' };
    const screen = this.#held ?? chooseScreen(this.#visit);
    if (screen.kind === 'signIn') this.#held = screen;
    return screen;
  }

  override didMount(): void {
    const { endpoints } = ZERuv;
    window.addEventListener(MAIL_AUTHORIZATION_RESOLVED_EVENT, clearStandaloneReturn);
    this.#removals = [
      () => window.removeEventListener(MAIL_AUTHORIZATION_RESOLVED_EVENT, clearStandaloneReturn),
      endpoints.addOnNeedJoinSpace(() => {
        this.#showJoinSpace = true;
        leaveLoginPath();
        this.notifyListener();
      }),
      endpoints.addOnJoinApproval((status) => {
        this.coversMainWindow = this.screen().kind === 'main';
        this.#joinApproval = status;
        leaveLoginPath();
        this.notifyListener();
      }),
      endpoints.addOnLogin(() => void this.#onLogin()),
      subscribeBus('vz:app-foreground', () => {
        void this.#leaveJoinPageOnceAdmitted();
        void this.#leaveLoginOnceRenewed();
      }),
      subscribeBus('vz:auth-state-changed', this.#awaitNextPage),
    ];

    // The authorisation page may find its session expired at any time, so its way back is always kept.
    if (isMailAuthorizePath(this.#visit.address.pathname)) persistStandaloneReturn();
    // The landing holds a code already. Who has no space must not be asked to type one.
    else if (ZERuv.shared.isLogined() && this.screen().kind !== 'inviteLanding') void this.#checkSpaceOnColdStart();
    void this.#leaveLoginOnceRenewed();
    this.#askToNotify();
  }

  override didUnMount(): void {
    for (const remove of this.#removals.splice(0)) remove();
    clearTimeout(this.#nextLook);
  }

  /** What follows a sign-in comes now: the join page that had interrupted it has done its work, or another tab has. */
  readonly finishSignIn = (): void => {
    this.#showJoinSpace = false;
    this.#held = { kind: 'leaving' };
    if (!callListeners('callOnLogin')) this.#held = undefined;
    this.notifyListener();
  };

  readonly dismissApproval = (): void => {
    const { coversMainWindow } = this;
    this.#joinApproval = undefined;
    this.#held = undefined;
    this.coversMainWindow = false;
    if (this.#showJoinSpace) {
      this.finishSignIn();
      return;
    }
    // Under these addresses the gate would show the login form or the same invitation again.
    const { pathname, searchParams } = this.#visit.address;
    if (!coversMainWindow && (isLoginPath(pathname) || searchParams.has('invite'))) {
      this.#held = { kind: 'leaving' };
      enterApplication();
    }
    this.notifyListener();
  };

  /** When none follows a logout, this one begins anew, without the screens of the user who has gone. */
  readonly #awaitNextPage = (): void => {
    clearTimeout(this.#nextLook);
    if (ZERuv.shared.isLogined() || !ZERuv.shared.isLoggingOut) return;
    const look = () => {
      if (ZERuv.shared.isLoggingOut) this.#nextLook = setTimeout(look, 1000);
      else this.#startOver();
    };
    look();
  };

  #startOver(): void {
    this.#showJoinSpace = false;
    this.#joinApproval = undefined;
    this.#held = undefined;
    this.coversMainWindow = false;
    this.notifyListener();
  }

  /** While the page loads and nobody writes yet, since the browser's prompt takes the keys. Nothing waits for it. */
  #askToNotify(): void {
    if (safeSessionStorage.getItem(ASK_TO_NOTIFY_KEY) === null) return;
    safeSessionStorage.removeItem(ASK_TO_NOTIFY_KEY);
    void globalThis.Notification?.requestPermission().catch(() => {});
  }

  async #onLogin(): Promise<void> {
    if ((await joinPendingInvite()) === 'stay') return;
    chooseSpaceForNextPage();
    redirectAfterLogin(this.#visit.handlers);
  }

  /**
   * An administrator may let the user into a space while the join page is open. A dialog stays, since it may show the
   * only invite link to a space that the user has just created.
   */
  async #leaveJoinPageOnceAdmitted(): Promise<void> {
    const isOpen = () => this.#showJoinSpace && !this.#joinApproval && ZERuv.shared.isLogined() && !isDialogOpen();
    if (!isOpen()) return;
    const spaces = await reloadMySpaces().catch(() => []);
    if (spaces.length > 0 && isOpen()) this.finishSignIn();
  }

  /** Whoever signs in again in one tab finds the others signed in, too. Where they have signed out, they stay so. */
  async #leaveLoginOnceRenewed(): Promise<void> {
    if (safeSessionStorage.getItem(SESSION_ENDED_KEY) === null) return;
    const screen = this.screen();
    if (screen.kind !== 'signIn' || screen.route === BIND_PATH) return;
    const canLeave = await reachPage().then(
      () => true,
      () => false,
    );
    if (canLeave && adoptRenewedLogin()) this.finishSignIn();
  }

  async #checkSpaceOnColdStart(): Promise<void> {
    if (this.#spaceChecked) return;
    this.#spaceChecked = true;
    const { sessionRevision } = ZERuv.loginInfo;
    try {
      const spaces = await loadMySpaces();
      if (spaces.length === 0 && sessionRevision === ZERuv.loginInfo.sessionRevision) ZERuv.endpoints.onNeedJoinSpace();
    } catch (error) {
      console.warn('T5 space/my check failed, skipping:', error);
    }
  }
}
