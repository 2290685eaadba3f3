// An invitation that had to wait for a sign-in, or for the user's first space.

import { ZERuv } from '@/framework/app/ZERuv';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { t } from '@/framework/text/i18n';
import type { SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import { SpaceService } from '@/im/spaces/spaceService';
import { clearPendingInviteCode, getPendingInviteCode } from '@/login/pendingInvite';
import { failureMessage, isFullSpace, isWorthRetrying } from '@/spaces/inviteRules';
import { type JoinResult, joinByInvite } from '@/spaces/joinByInvite';
import { forgetKeptInvite, getKeptInvite, keepInvite } from '@/spaces/keptInvite';
import { carryToast } from '../gate/carriedToast';
import { currentOrLastSpaceId, recordMembership } from '../space/currentSpace';

/** Whether the sign-in goes on to its redirect, or another screen has taken over. */
type NextStep = 'proceed' | 'stay';

/** Holds the code that waits for its user's first space. The service says so of a group's invitation only. */
const NEEDS_SPACE_KEY = 'inviteThatNeedsSpace';

const waitingInvite = () => getPendingInviteCode() ?? getKeptInvite();

export function inviteNeedsSpace(): boolean {
  const code = waitingInvite();
  return code !== undefined && code === safeSessionStorage.getItem(NEEDS_SPACE_KEY);
}

export async function joinPendingInvite(): Promise<NextStep> {
  const code = waitingInvite();
  if (!code) return 'proceed';

  const { sessionRevision } = ZERuv.loginInfo;
  const sessionEnded = () => sessionRevision !== ZERuv.loginInfo.sessionRevision;
  const previousSpaceId = currentOrLastSpaceId();
  const invitation = await SpaceService.shared.getInviteInfo(code).catch(() => undefined);
  if (sessionEnded()) return 'stay';

  return joinByInvite(code, invitation).then(
    (result) => (sessionEnded() ? 'stay' : afterJoin(result, code, invitation, previousSpaceId)),
    (failure) => (sessionEnded() ? 'stay' : afterFailure(failure, code)),
  );
}

function afterJoin(
  result: JoinResult,
  code: string,
  invitation: SpaceInviteInfo | undefined,
  previousSpaceId: string,
): NextStep {
  if (result.outcome === 'needsSpace') {
    safeSessionStorage.setItem(NEEDS_SPACE_KEY, code);
    // The join page ends in the on-login listeners, which try the kept code again.
    ZERuv.endpoints.onNeedJoinSpace();
    return 'stay';
  }
  const isKept = getPendingInviteCode() !== code;
  clearPendingInviteCode();
  if (result.outcome === 'awaitsApproval') {
    ZERuv.endpoints.onJoinApproval(result.status, code);
    return 'stay';
  }
  if (result.outcome === 'guest') carryToast('success', result.confirmation);
  // Whoever has become a member since the earlier try stays where they worked last.
  else if (!isKept || result.outcome === 'joined') recordMembership(result, invitation, previousSpaceId);
  return 'proceed';
}

/** The code is kept for the next sign-in whenever a later try may succeed. */
function afterFailure(failure: unknown, code: string): NextStep {
  console.warn('Auto-join space failed:', failureMessage(failure));
  const isFull = isFullSpace(failure);
  // Who was told when it was kept isn't told again at every sign-in.
  const isKept = getPendingInviteCode() !== code;
  if (!isKept) carryToast('error', t(isFull ? 'app.invite.spaceFullCannotJoin' : 'app.invite.joinFailed'));
  clearPendingInviteCode();
  if (isFull || isWorthRetrying(failure)) keepInvite(code);
  else forgetKeptInvite(code);
  return 'proceed';
}
