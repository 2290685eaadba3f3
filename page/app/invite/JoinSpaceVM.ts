/*
 * Takes a user without a space from a typed code to membership. `step` says which card is shown,
 * and only a successful `verify` leads to `join-confirm`, the one step from which `confirm` acts.
 * Both requests run through `submit`, and the result of a join goes on to `followJoin`, which
 * hands back a membership or calls one of the hooks.
 */
import { beginDeed } from '@/framework/controls/deed';
import { t } from '@/framework/text/i18n';
import type { SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import { SpaceService } from '@/im/spaces/spaceService';
import { destinationOf, failureMessage, isFullSpace, isWorthRetrying, needsSpaceFirst } from '@/spaces/inviteRules';
import { JOIN_FAILED, takeInviteCode } from '@/spaces/join/readInviteCode';
import { type JoinResult, joinByInvite } from '@/spaces/joinByInvite';
import { carryToast } from '../gate/carriedToast';
import { setCurrentSpace } from '../space/currentSpace';
import { JoinVM } from './JoinVM';

/**
 * Code and info stem from the same check, so `confirm` joins what the user was shown, whatever the
 * field holds by then.
 */
interface Confirmation {
  name: 'join-confirm';
  /** The code that was verified. */
  code: string;
  info: SpaceInviteInfo;
}

/** The page of a user without a space: type a code, see where it leads, join. */
export class JoinSpaceVM extends JoinVM {
  step: { name: 'home' } | { name: 'join' } | Confirmation = { name: 'home' };
  inviteCode = '';

  readonly #onSuccess: () => void;

  constructor(onSuccess: () => void) {
    super();
    this.#onSuccess = onSuccess;
  }

  showHome(): void {
    this.step = { name: 'home' };
    // This also tells the listener, so the new step needs no call of its own.
    this.setInviteCode('');
  }

  /**
   * Leaves the typed code alone, unlike `showHome`, so that it can be corrected.
   */
  showCodeInput(): void {
    this.step = { name: 'join' };
    this.notifyListener();
  }

  setInviteCode(text: string): void {
    this.inviteCode = text;
    this.notifyListener();
  }

  async verify(): Promise<void> {
    const complain = beginDeed(JOIN_FAILED);
    const code = takeInviteCode(this.inviteCode, complain);
    // `takeInviteCode` was given `complain` for text it cannot use; without a code, no request is
    // made.
    if (!code) return;
    await this.submit(
      () => SpaceService.shared.getInviteInfo(code),
      (info) => this.#afterVerify(code, info),
      (failure) => complain(verifyFailureText(failure)),
    );
  }

  async confirm(): Promise<void> {
    const { step } = this;
    if (step.name !== 'join-confirm') return;
    const complain = beginDeed(JOIN_FAILED);
    await this.submit(
      () => joinByInvite(step.code, step.info),
      (result) => this.#afterJoin(result, step),
      (failure) => complain(joinFailureText(failure)),
    );
  }

  enter(spaceId: string): void {
    // Comes first, so that whatever `onSuccess` starts finds the space already chosen.
    setCurrentSpace(spaceId);
    this.#onSuccess();
  }

  #afterVerify(code: string, info: SpaceInviteInfo): void {
    // The user went back while the service was asked.
    if (this.step.name !== 'join') return;
    // Here this only complains: the step stays `join` and the field keeps its code.
    if (info.status === 'need_space') this.onNeedsSpace();
    else this.step = { name: 'join-confirm', code, info };
  }

  #afterJoin(result: JoinResult, { code, info }: Confirmation): void {
    // The redirect after `onSuccess` would wipe an approval result. The root gate goes on once that is dismissed.
    this.followJoin(result, code, ({ outcome, spaceId }) => {
      const values = { spaceName: destinationOf(info) };
      // Carried along because `enter` leaves this screen. A membership with another outcome is
      // entered without a message.
      if (outcome === 'joined') carryToast('success', t('app.joinSpace.joinedSpace', { values }));
      this.enter(spaceId);
    });
  }

  /** A guest of a group still needs a space of their own. */
  protected override onGuest(confirmation: string): void {
    // The screen stays, so the base class can show its toast right here; going home then clears
    // the used code.
    super.onGuest(confirmation);
    this.showHome();
  }
}

function joinFailureText(failure: unknown): string {
  if (isFullSpace(failure)) return t('app.invite.spaceFullCannotJoin');
  // An empty message falls through to the general text, so the complaint has words.
  return failureMessage(failure) || t('app.joinSpace.joinFailedRetry');
}

function verifyFailureText(failure: unknown): string {
  if (needsSpaceFirst(failure)) return t('app.invite.needSpace.title');
  // A failure that may pass says nothing about the code, so its own message is shown. What remains
  // is put down to a full space or a bad code.
  if (isWorthRetrying(failure)) return failureMessage(failure);
  return t(isFullSpace(failure) ? 'app.joinSpace.spaceFullCannotJoin' : 'app.joinSpace.inviteInvalidOrExpired');
}
