import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { isDialogOpen } from '@/framework/controls/dialogStack';
import { toast } from '@/framework/controls/toast';
import { replaceWithShellDocument } from '@/framework/desktop/shellDocument';
import { loadUntilDone } from '@/framework/im/loadUntilDone';
import { t } from '@/framework/text/i18n';
import { forgetMySpaces, loadMySpaces } from '@/im/spaces/mySpaces';
import { failureMessage, isFullSpace, isWorthRetrying } from '@/spaces/inviteRules';
import { JOIN_FAILED, takeInviteCode } from '@/spaces/join/readInviteCode';
import { type JoinResult, joinByInvite } from '@/spaces/joinByInvite';
import { setCurrentSpace } from '../space/currentSpace';
import { resolveInitialSpaceForUser } from '../space/spacePersistence';
import { JoinVM } from './JoinVM';

const RELOAD_AFTER_MS = 300;

/** Enters one of the user's spaces; without any, lets them join one. */
export class SpaceGateVM extends JoinVM {
  face: 'loading' | 'choice' | 'inviteCode' = 'loading';
  inviteCode = '';

  #entered = false;
  #isMounted = false;
  #stopListening: (() => void) | undefined;

  /** A user whose list fails sees the card too, and must not stay there once the service is back. */
  override didMount(): void {
    this.#isMounted = true;
    const check = async () => {
      if (!(await this.checkSpaces(hasNoDialog)) && this.#isMounted) throw new Error('The spaces are unknown');
    };
    void loadUntilDone('space gate', check, () => this.#isMounted);
    // An administrator may let the user into a space while the card is open.
    this.#stopListening = subscribeBus('vz:app-foreground', () => {
      if (this.busy) return;
      forgetMySpaces();
      void this.checkSpaces(hasNoDialog);
    });
  }

  override didUnMount(): void {
    super.didUnMount();
    this.#isMounted = false;
    this.#stopListening?.();
  }

  show(face: 'choice' | 'inviteCode'): void {
    this.face = face;
    this.notifyListener();
  }

  setInviteCode(text: string): void {
    this.inviteCode = text;
    this.notifyListener();
  }

  /** Enters the space that the user has by now, if any. Answers whether that could be told. */
  async checkSpaces(mayEnter = () => true): Promise<boolean> {
    const showCard = () => {
      if (this.face === 'loading') this.face = 'choice';
    };
    let isKnown = false;
    await this.settle(
      loadMySpaces(),
      (spaces) => {
        isKnown = true;
        const space = resolveInitialSpaceForUser(spaces, ZERuv.loginInfo.uid, ZERuv.shared.currentSpaceId);
        if (space && mayEnter()) this.#enterSpace(space.space_id);
        else showCard();
      },
      showCard,
    );
    return isKnown;
  }

  async joinSpace(): Promise<void> {
    const complain = beginDeed(JOIN_FAILED);
    const code = takeInviteCode(this.inviteCode, complain);
    if (!code) return;
    await this.submit(
      () => joinByInvite(code, undefined),
      (result) => this.#afterJoin(result, code),
      (failure) => complain(joinFailureText(failure)),
    );
  }

  #afterJoin(result: JoinResult, code: string): void {
    this.followJoin(result, code, () => {
      toast.success(t('app.spaceGate.joinedSpace'));
      void this.checkSpaces();
    });
  }

  #enterSpace(spaceId: string): void {
    if (this.#entered) return;
    this.#entered = true;
    setCurrentSpace(spaceId);
    ZERuv.shared.spaceChecked = true;
    // Should the card outlast the root gate's next render, a new page finds the space in the storage.
    if (this.face !== 'loading') this.after(RELOAD_AFTER_MS, replaceWithShellDocument);
    ZERuv.shared.notifyListener();
  }
}

/** One may show the only invite link to a space that the user has just created. */
const hasNoDialog = () => !isDialogOpen();

function joinFailureText(failure: unknown): string {
  if (isWorthRetrying(failure)) return failureMessage(failure);
  return t(isFullSpace(failure) ? 'app.invite.spaceFullCannotJoin' : 'app.joinSpace.inviteInvalidOrExpired');
}
