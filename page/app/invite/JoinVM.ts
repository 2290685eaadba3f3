import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { forgetAcceptedInvite } from '@/login/pendingInvite';
import { JOIN_FAILED } from '@/spaces/join/readInviteCode';
import type { JoinResult, Membership } from '@/spaces/joinByInvite';
import { RequestVM } from '@/spaces/RequestVM';

/** A screen on the way into a space. */
export class JoinVM extends RequestVM {
  #timer: ReturnType<typeof setTimeout> | undefined;

  override didUnMount(): void {
    super.didUnMount();
    clearTimeout(this.#timer);
  }

  /** Deals with the results that leave the user outside the space, and hands a membership on. */
  protected followJoin(result: JoinResult, code: string, onMember: (membership: Membership) => void): void {
    if (result.outcome !== 'needsSpace') forgetAcceptedInvite(code);
    if (result.outcome === 'awaitsApproval') ZERuv.endpoints.onJoinApproval(result.status, code);
    else if (result.outcome === 'needsSpace') this.onNeedsSpace();
    else if (result.outcome === 'guest') this.onGuest(result.confirmation);
    else onMember(result);
  }

  protected onGuest(confirmation: string): void {
    toast.success(confirmation);
  }

  /** The invitation is for someone who belongs to a space already. */
  protected onNeedsSpace(): void {
    beginDeed(JOIN_FAILED)(t('app.invite.needSpace.title'));
  }

  /** Runs the step later, unless the screen has gone by then. */
  protected after(delayMs: number, step: () => void): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(step, delayMs);
  }
}
