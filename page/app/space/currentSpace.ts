import { ZERuv } from '@/framework/app/ZERuv';
import { peekMySpaces } from '@/im/spaces/mySpaces';
import type { SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import { destinationOf } from '@/spaces/inviteRules';
import type { Membership } from '@/spaces/joinByInvite';
import { computeAndSaveJoinSuccess } from './joinSuccessNotice';
import { persistActiveSpace, readLastSpaceId, resolveInitialSpaceForUser } from './spacePersistence';

export function setCurrentSpace(spaceId: string): void {
  if (!spaceId) return;
  ZERuv.shared.currentSpaceId = spaceId;
  persistActiveSpace(ZERuv.loginInfo.uid, spaceId);
}

/** The space that the user is in, or would be in after the next page load; empty when there is none. */
export function currentOrLastSpaceId(): string {
  return ZERuv.shared.currentSpaceId || readLastSpaceId(ZERuv.loginInfo.uid) || '';
}

/** Gives a window without a space the user's last one. Answers whether it did. */
export function adoptLastSpace(): boolean {
  if (ZERuv.shared.currentSpaceId) return false;
  ZERuv.shared.currentSpaceId = currentOrLastSpaceId();
  return ZERuv.shared.currentSpaceId !== '';
}

/** Prepares the next page for a join. Who is new to the space but works in another stays, and is offered the switch. */
export function recordMembership(
  { outcome, spaceId }: Membership,
  invitation: SpaceInviteInfo | undefined,
  previousSpaceId: string,
): void {
  const joined = { spaceId, spaceName: invitation?.space_name, entityName: invitation && destinationOf(invitation) };
  const stays = outcome === 'joined' && computeAndSaveJoinSuccess(joined, previousSpaceId).crossSpace;
  if (!stays) persistActiveSpace(ZERuv.loginInfo.uid, spaceId);
}

/** A sign-in that has seen the user's spaces chooses among them, so that the next page can skip the space gate. */
export function chooseSpaceForNextPage(): void {
  if (ZERuv.shared.currentSpaceId) return;
  const { uid } = ZERuv.loginInfo;
  const space = resolveInitialSpaceForUser(peekMySpaces() ?? [], uid, '');
  if (space) persistActiveSpace(uid, space.space_id);
}
