/*
 * Leads the user from a typed code through a preview of the space to membership, and reports the
 * end to the host. `verify` extracts the code, looks it up and stores the invitation, which `join`
 * then uses. Both go through the inherited `submit`, so they share one busy flag and cannot
 * overlap. Ending the flow abandons whatever is under way, so a late answer cannot bring the
 * dialog back to an earlier state.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { joinOutcomeOf, type SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import { SpaceService } from '@/im/spaces/spaceService';
import { destinationOf, failureMessage, isFullSpace, isWorthRetrying, needsSpaceFirst } from '../inviteRules';
import { type JoinResult, joinByInvite } from '../joinByInvite';
import { RequestVM } from '../RequestVM';
import { JOIN_FAILED, takeInviteCode } from './readInviteCode';

/**
 * When both are called, `onSuccess` comes first. A guest's join or one that awaits approval yields
 * no space id here and calls `onClose` alone.
 */
export interface JoinDialogHost {
  /** Gets the id of the joined space. Switching to it is the host's job. */
  onSuccess?: (spaceId: string) => void;
  /** The flow has ended, in whichever way. */
  onClose?: () => void;
}

/** The two steps of the join dialog: enter a code or link, confirm the space. */
export class JoinDialogVM extends RequestVM {
  step: 'input' | 'confirm' = 'input';
  code = '';
  /**
   * Set together with the step 'confirm'. `back` keeps it; a later look-up replaces it and the end
   * of the flow clears it.
   */
  inviteInfo: SpaceInviteInfo | undefined;

  readonly #host: () => JoinDialogHost;

  constructor(host: () => JoinDialogHost) {
    super();
    this.#host = host;
  }

  /**
   * One busy flag serves both steps. The step does not change while a request holds that flag, so
   * it tells which request is running.
   */
  get verifyLoading(): boolean {
    return this.busy && this.step === 'input';
  }

  /** A join cannot be called back, so the dialog stays as it is until it knows the outcome. */
  get joinLoading(): boolean {
    return this.busy && this.step === 'confirm';
  }

  setCode(text: string): void {
    this.code = text;
    this.notifyListener();
  }

  async verify(): Promise<void> {
    const complain = beginDeed(JOIN_FAILED);
    const code = takeInviteCode(this.code, complain);
    if (!code) return;
    // The code that was looked up overrides the one in the reply, so `join` sends exactly what was
    // checked, even if the text was edited meanwhile.
    await this.submit(
      () => SpaceService.shared.getInviteInfo(code),
      (info) => this.#afterVerify({ ...info, invite_code: code }),
      (failure) => complain(verifyFailureText(failure)),
    );
  }

  async join(): Promise<void> {
    const info = this.inviteInfo;
    if (!info) return;
    const complain = beginDeed(JOIN_FAILED);
    await this.submit(
      () => joinByInvite(info.invite_code, info),
      (result) => this.#afterJoin(result, info),
      (failure) => complain(joinFailureText(failure)),
    );
  }

  /**
   * Keeps the code, so the user can correct it instead of typing it again.
   */
  back(): void {
    if (this.joinLoading) return;
    // The user starts over.
    beginDeed(JOIN_FAILED);
    this.step = 'input';
    this.notifyListener();
  }

  cancel(): void {
    // A running look-up may be cancelled, as it changes nothing; its answer is then dropped.
    if (!this.joinLoading) this.#end();
  }

  /**
   * Needs no notification of its own: `settle` notifies after the callback returns.
   */
  #afterVerify(info: SpaceInviteInfo): void {
    if (joinOutcomeOf(info) === 'needsSpace') {
      this.#tellNeedOfSpace();
      return;
    }
    this.inviteInfo = info;
    this.step = 'confirm';
  }

  /**
   * Outcomes with a membership or a pending one end the flow. 'needsSpace' leaves the preview open
   * with a complaint, although the request itself was fulfilled.
   */
  #afterJoin(result: JoinResult, info: SpaceInviteInfo): void {
    switch (result.outcome) {
      case 'joined':
        toast.success(t('base.joinSpace.joined', { values: { name: destinationOf(info) } }));
        this.#end(result.spaceId);
        break;
      case 'alreadyMember':
        this.#end(result.spaceId);
        break;
      case 'guest':
        toast.success(result.confirmation);
        this.#end();
        break;
      case 'awaitsApproval':
        this.#end();
        ZERuv.endpoints.onJoinApproval(result.status, info.invite_code);
        break;
      case 'needsSpace':
        this.#tellNeedOfSpace();
    }
  }

  #tellNeedOfSpace(): void {
    beginDeed(JOIN_FAILED)(t('app.invite.needSpace.title'));
  }

  /**
   * State is reset before the host is called, so a dialog that is shown again starts with an empty
   * code. Abandoning comes first, to invalidate a look-up still under way.
   */
  #end(joinedSpaceId?: string): void {
    this.abandon();
    this.step = 'input';
    this.inviteInfo = undefined;
    this.setCode('');
    if (joinedSpaceId) this.#host().onSuccess?.(joinedSpaceId);
    this.#host().onClose?.();
  }
}

/**
 * The order matters: a 403 whose body says need_space must not end up as an invalid code. A 503
 * gives no verdict on the code, so it keeps its own message, while a 404 is worded as invalid or
 * expired.
 */
function verifyFailureText(failure: unknown): string {
  if (needsSpaceFirst(failure)) return t('app.invite.needSpace.title');
  if (isWorthRetrying(failure)) return failureMessage(failure);
  return t(isFullSpace(failure) ? 'base.joinSpace.error.spaceFull' : 'base.joinSpace.error.invalidOrExpired');
}

/**
 * A full space is recognised first, so "already SPACE_FULL" gets the wording for a full space.
 * Other refusals keep the service's words, with a general text when there are none.
 */
function joinFailureText(failure: unknown): string {
  if (isFullSpace(failure)) return t('base.joinSpace.error.fullCannotJoin');
  return failureMessage(failure) || t('base.joinSpace.error.joinFailedRetry');
}
