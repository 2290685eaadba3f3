import { type JoinApprovalStatus, toJoinApprovalStatus } from '@/framework/registry/endpointCommon';
import { t } from '@/framework/text/i18n';
import { reloadMySpaces } from '@/im/spaces/mySpaces';
import { joinOutcomeOf, type SpaceInviteInfo, type SpaceJoinReply } from '@/im/spaces/spaceRecords';
import { SpaceService } from '@/im/spaces/spaceService';
import { isAlreadyMember, isUnauthorized, namesMember, needsSpaceFirst } from './inviteRules';
import { forgetKeptInvite } from './keptInvite';

/** The user belongs to the space. Its id is empty when neither the reply nor the invitation named it. */
export interface Membership {
  outcome: 'joined' | 'alreadyMember';
  spaceId: string;
}

export type JoinResult =
  | Membership
  /** The invitation led into a group, and the user is still outside that group's space. */
  | { outcome: 'guest'; confirmation: string }
  | { outcome: 'awaitsApproval'; status: JoinApprovalStatus }
  | { outcome: 'needsSpace' };

/**
 * Accepts an invitation, and fails with the service's refusal. Only the user's own list tells whether they are in the
 * space afterwards: "already" is also said of a used-up invitation, and "joined" of a group that takes them as a guest.
 */
export async function joinByInvite(
  code: string,
  invitation: SpaceInviteInfo | undefined,
  send = (inviteCode: string) => SpaceService.shared.joinSpace(inviteCode),
): Promise<JoinResult> {
  const result = await accept(code, invitation, send);
  // A later sign-in would lead back into a space that was left since.
  if (result.outcome !== 'needsSpace') forgetKeptInvite(code);
  return result;
}

async function accept(
  code: string,
  invitation: SpaceInviteInfo | undefined,
  send: (inviteCode: string) => Promise<SpaceJoinReply>,
): Promise<JoinResult> {
  let reply: SpaceJoinReply;
  try {
    reply = await send(code);
  } catch (failure) {
    if (needsSpaceFirst(failure)) return { outcome: 'needsSpace' };
    if (!isAlreadyMember(failure) || isUnauthorized(failure)) throw failure;
    const spaceId = invitation?.space_id;
    if (spaceId && (await isListed(spaceId))) return { outcome: 'alreadyMember', spaceId };
    // A guest has come back by the group's link. No list tells of them, so the refusal has to name a member.
    if (invitation?.group_name && namesMember(failure))
      return { outcome: 'guest', confirmation: guestConfirmation(invitation) };
    throw failure;
  }

  const outcome = joinOutcomeOf(reply);
  if (outcome === 'needsSpace') return { outcome };
  if (outcome === 'awaitsApproval') return { outcome, status: toJoinApprovalStatus(reply.status) };

  const spaceId = reply.space_id || invitation?.space_id || '';
  // Without a list the reply stands, unless the invitation is known to be a group's.
  const isMember = (await isListed(spaceId)) ?? !invitation?.group_name;
  return isMember ? { outcome, spaceId } : { outcome: 'guest', confirmation: guestConfirmation(invitation) };
}

/** Undefined when the list cannot tell. */
async function isListed(spaceId: string): Promise<boolean | undefined> {
  const spaces = await reloadMySpaces().catch(() => undefined);
  if (!spaceId && spaces?.length !== 0) return undefined;
  return spaces?.some((space) => space.space_id === spaceId);
}

function guestConfirmation(invitation: SpaceInviteInfo | undefined): string {
  const name = invitation?.group_name;
  return name ? t('base.joinSuccessToast.groupJoined', { values: { name } }) : t('app.invite.accepted');
}
