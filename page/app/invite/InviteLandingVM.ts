/*
 * Loads the invitation behind a link and carries the visitor on from it: into the space, to the
 * sign-in page or to joining a first space. `face` holds what the page shows, and `#load` settles
 * it, again after an outage. `join` acts only on a loaded invitation and passes the result to
 * `followJoin` of the base class, which calls back into the overrides here. The code is saved as
 * pending before a detour to sign-in or a first space.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { whenBack } from '@/framework/im/whenBack';
import { loadPage } from '@/framework/navigation/loadPage';
import { ApiFetchError, apiFetchJson } from '@/framework/rest/apiFetch';
import { apiPath, isPathSegment } from '@/framework/rest/apiPath';
import { isSessionFailure } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { joinOutcomeOf, type SpaceInviteInfo, type SpaceJoinReply } from '@/im/spaces/spaceRecords';
import { callListeners } from '@/login/enterClient';
import { savePendingInviteCode } from '@/login/pendingInvite';
import { failureMessage, isFullSpace, isUnauthorized, isWorthRetrying, needsSpaceFirst } from '@/spaces/inviteRules';
import { JOIN_FAILED } from '@/spaces/join/readInviteCode';
import { type JoinResult, joinByInvite } from '@/spaces/joinByInvite';
import { carryToast } from '../gate/carriedToast';
import { buildPostLoginRedirectUrl, enterApplication } from '../gate/postLoginRedirect';
import { ensureSession } from '../gate/standaloneSession';
import { currentOrLastSpaceId, recordMembership } from '../space/currentSpace';
import { JoinVM } from './JoinVM';

/**
 * Leaves time to read the warning before the next page load takes it away.
 */
const WARNING_READING_MS = 600;

type Face =
  | { name: 'loading' }
  | { name: 'needSpace' }
  | { name: 'error'; text: string }
  | { name: 'invite'; info: SpaceInviteInfo };

/** The page behind an invite link. Its requests are plain ones: a refused token must not log out and lose the link. */
export class InviteLandingVM extends JoinVM {
  face: Face = { name: 'loading' };

  readonly #code: string;
  #stopWaiting: (() => void) | undefined;

  constructor(inviteCode: string) {
    super();
    this.#code = inviteCode;
  }

  override didMount(): void {
    this.#load();
  }

  /**
   * The base class cancels a planned trip to the sign-in page; the wait for the service has to be
   * ended here, or it could start a load for a page that is gone.
   */
  override didUnMount(): void {
    super.didUnMount();
    this.#stopWaiting?.();
  }

  /** A visitor who is signed out has no connection that would tell when the service is back. */
  #load(tries = 0): void {
    void this.settle(
      fetchInvite(this.#code),
      (info) => {
        if (!info) this.face = { name: 'error', text: t('app.invite.invalidCode') };
        else if (info.status === 'need_space') this.onNeedsSpace();
        else this.face = { name: 'invite', info };
      },
      (failure) => {
        // The same condition can arrive as a refusal or as the status of a good reply. Both end in
        // the same face.
        if (needsSpaceFirst(failure)) return this.onNeedsSpace();
        const refusal = refusalText(failure);
        this.face = { name: 'error', text: refusal ?? t('app.invite.networkError') };
        // Only a failure without a verdict is waited out. `tries` is 0 for the first wait, 1 for
        // the next and so on, and `whenBack` is given that count.
        if (refusal === undefined) this.#stopWaiting = whenBack(() => this.#load(tries + 1), tries);
      },
    );
  }

  async join(): Promise<void> {
    const { face } = this;
    if (face.name !== 'invite') return;
    ensureSession({ persist: false });
    // Read once, so the request carries the very token that was checked, even if the login changes
    // meanwhile.
    const { token } = ZERuv.loginInfo;
    const complain = beginDeed(JOIN_FAILED);
    if (!token) return this.#warnAndGoToSignIn(t('app.invite.needLoginBeforeJoin'), complain);
    await this.submit(
      () => joinByInvite(this.#code, face.info, (code) => postJoin(code, token)),
      (result) => this.#afterJoin(result, face.info),
      (failure) => this.#afterRefusal(failure, complain),
    );
  }

  goToSignIn(): void {
    savePendingInviteCode(this.#code);
    // Encoding keeps the code a single parameter: `a&b` gives `?invite=a%26b&action=login`.
    loadPage(buildPostLoginRedirectUrl(`?invite=${encodeURIComponent(this.#code)}&action=login`));
  }

  joinSpaceFirst(): void {
    savePendingInviteCode(this.#code);
    callListeners('onNeedJoinSpace');
  }

  /**
   * Drops only the invitation from the address: `/?invite=abc&x=1` becomes `/?x=1`.
   */
  leave(): void {
    const address = new URL(location.href);
    address.searchParams.delete('invite');
    loadPage(address.href);
  }

  #afterJoin(result: JoinResult, info: SpaceInviteInfo): void {
    this.followJoin(result, this.#code, (membership) => {
      recordMembership(membership, info, currentOrLastSpaceId());
      this.#enter();
    });
  }

  /**
   * A refused login leads to the sign-in page, whether or not the stored login is cleared. The
   * other cases leave the invitation in place, so the visitor can try again.
   */
  #afterRefusal(failure: unknown, complain: Complain): void {
    if (isUnauthorized(failure)) {
      // With the old login, the next page would be the main window.
      if (failure instanceof ApiFetchError && isSessionFailure(failure)) void ZERuv.shared.clearLocalLoginState();
      this.#warnAndGoToSignIn(t('app.invite.sessionExpiredJoin'), complain);
    } else if (isFullSpace(failure)) complain(t('app.invite.spaceFullCannotJoin'));
    else if (failure instanceof ApiFetchError) complain(failureMessage(failure));
    // Without a reply there are only the browser's own words, which are not meant for users.
    else complain(t('app.invite.joinFailed'));
  }

  /**
   * Replaces the mere complaint of the base class with a card that offers a way on. Both `#load`
   * and `followJoin` end up here.
   */
  protected override onNeedsSpace(): void {
    savePendingInviteCode(this.#code);
    this.face = { name: 'needSpace' };
  }

  /**
   * The base class would show the toast on this page, which is about to be left, so the next page
   * gets it instead.
   */
  protected override onGuest(confirmation: string): void {
    carryToast('success', confirmation);
    this.#enter();
  }

  #enter(): void {
    this.busy = true;
    enterApplication();
  }

  #warnAndGoToSignIn(warning: string, complain: Complain): void {
    // `goToSignIn` saves the code too, but only after the delay; a visitor who leaves sooner would
    // lose it.
    savePendingInviteCode(this.#code);
    complain(warning, { tone: 'warning' });
    this.busy = true;
    this.after(WARNING_READING_MS, () => this.goToSignIn());
    // `join` can get here without any `submit`, so the change of `busy` has to be announced here.
    this.notifyListener();
  }
}

async function fetchInvite(code: string): Promise<SpaceInviteInfo | undefined> {
  // A code that is no single path segment could ask for another address. It counts as invalid
  // without a request.
  if (!isPathSegment(code)) return undefined;
  return apiFetchJson(ZERuv.apiClient.config.apiURL + apiPath`space/invite/${code}`);
}

async function postJoin(code: string, token: string): Promise<SpaceJoinReply> {
  const reply = await apiFetchJson<SpaceJoinReply | undefined>(`${ZERuv.apiClient.config.apiURL}space/join`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', token },
    body: JSON.stringify({ invite_code: code }),
  });
  // Only the outcome `joined` is tracked. An empty reply becomes `{}`, so the caller still gets an
  // object.
  if (joinOutcomeOf(reply) === 'joined') Zoz.shared.track('space_join_new');
  return reply ?? {};
}

/** What the service has against the invitation; nothing when it gave no verdict. */
function refusalText(failure: unknown): string | undefined {
  if (!(failure instanceof ApiFetchError) || isWorthRetrying(failure)) return undefined;
  // The failure's message is shown only if the service sent a text of its own; otherwise the code
  // is called invalid.
  return (failure.backendMessage && failure.message) || t('app.invite.invalidCode');
}
