/*
 * Changes who belongs to a space and with which role, working directly on the stored space object.
 * Leaving, removal and disbanding check the actor's role first and then share `dismiss`, which
 * takes the user out of the groups they were in through this space, drops the membership and
 * signals their direct chats. Admission does the reverse: it adds the membership, clears the
 * application and ends guest status in the space's groups.
 */
import type { Service } from '../service';
import { isSwitchedOn } from './appConfig';
import { roomCommand } from './commands';
import { changeMembers, leaveGroup } from './groupMembership';
import { findMember, groups, homeOfGroup } from './groups';
import { forbidden, invalid, notFound, Refusal } from './Refusal';
import { roomsOf } from './rooms';
import { randomId } from './secrets';
import { findSpaceMember, requireSpaceRole, type Space, type SpaceMember, SpaceRole, spaces } from './spaces';

export function createSpace(
  service: Service,
  owner: string,
  fields: Pick<Space, 'name' | 'description' | 'needsApproval'>,
): Space {
  if (isSwitchedOn(service, 'disable_user_create_space')) throw forbidden();
  const members = [{ uid: owner, role: SpaceRole.owner }];
  const space: Space = { ...fields, id: randomId(), maxUsers: 0, members, applicants: [] };
  spaces(service).set(space.id, space);
  return space;
}

/** Whoever has a chat with them writes to a colleague from now on, or to an outsider. */
function tellPeers(service: Service, uid: string): void {
  for (const room of roomsOf(service, uid)) if (room.kind === 'direct') roomCommand(service, room, 'channelUpdate');
}

/** Who was a guest in groups of the space is one no longer. */
export function admitToSpace(service: Service, space: Space, uid: string): void {
  // The push is unconditional, so the caller must have settled that the user may join and is not a
  // member yet.
  space.members.push({ uid, role: SpaceRole.member });
  space.applicants = space.applicants.filter((applicant) => applicant !== uid);
  for (const group of groups(service).values()) {
    // Groups of other spaces are passed over: joining this space changes nothing about how the
    // user belongs there.
    const guest = group.spaceId === space.id ? findMember(group, uid) : undefined;
    if (guest) changeMembers(service, group, [guest], { sourceSpaceId: undefined });
  }
  tellPeers(service, uid);
}

function getSpaceMember(space: Space, uid: string): SpaceMember {
  const member = findSpaceMember(space, uid);
  if (!member) throw notFound('member');
  return member;
}

/** Only the owner hands out roles. Making another the owner turns the present one into an administrator. */
export function changeSpaceRole(space: Space, actor: string, uid: string, role: number): void {
  const owner = requireSpaceRole(space, actor, SpaceRole.owner);
  const member = getSpaceMember(space, uid);
  if (!Object.values<number>(SpaceRole).includes(role)) throw invalid('role');
  // Owners cannot change their own role, not even to the one they have. The role moves only by
  // naming a successor, so the space is never left without an owner.
  if (member === owner) throw forbidden();
  member.role = role;
  // The promotion above and this demotion belong together; without it the space would have two
  // owners.
  if (role === SpaceRole.owner) owner.role = SpaceRole.admin;
}

export function removeSpaceMembers(service: Service, space: Space, actor: string, uids: string[]): void {
  const { role } = requireSpaceRole(space, actor, SpaceRole.admin);
  // The whole list is checked before anyone is dismissed, so one unknown or too highly placed uid
  // stops the removal with nothing changed. An admin (1) can remove members (0) but neither admins
  // nor themselves, since 1 >= 1; the owner (2) can remove admins.
  if (uids.some((uid) => getSpaceMember(space, uid).role >= role)) throw forbidden();
  for (const uid of uids) dismiss(service, space, uid);
}

export function leaveSpace(service: Service, space: Space, uid: string): void {
  if (requireSpaceRole(space, uid).role === SpaceRole.owner) {
    throw new Refusal(
      400,
      'err.server.space.owner_cannot_leave',
      '创建者不能退出组织，请先转让或解散',
      'The creator cannot leave. Hand the organization over or disband it.',
    );
  }
  dismiss(service, space, uid);
}

export function disbandSpace(service: Service, space: Space, actor: string): void {
  requireSpaceRole(space, actor, SpaceRole.owner);
  for (const group of groups(service).values()) {
    if (group.spaceId === space.id) group.disbanded = true;
  }
  // `dismiss` assigns a new array to `space.members`, while this loop goes on over the old one.
  // Removing entries in place there would make the loop skip people.
  for (const { uid } of space.members) dismiss(service, space, uid);
  spaces(service).delete(space.id);
}

/** With the space go the groups that the user was in through it. */
function dismiss(service: Service, space: Space, uid: string): void {
  for (const group of groups(service).values()) {
    // A member whose home in this group is another space stays in it.
    if (findMember(group, uid) && homeOfGroup(group, uid) === space.id) leaveGroup(service, group, uid);
  }
  space.members = space.members.filter((member) => member.uid !== uid);
  tellPeers(service, uid);
}
