import type { Service } from '../service';
import { nextNumber } from '../store/table';
import { command, roomCommand } from './commands';
import { deleteConversation } from './conversations';
import {
  canManage,
  findMember,
  type Group,
  type GroupMember,
  GroupRole,
  getMember,
  presentMembers,
  rankOf,
  requireRole,
} from './groups';
import { postNotice } from './notices';
import { forbidden, Refusal } from './Refusal';
import { leaveUnread } from './reading';
import { relationTo } from './relations';
import { groupRoom, threadRoom } from './rooms';
import { isInSpace, spacesOf } from './spaces';
import { threadsOf } from './threads';
import { isoTime } from './time';
import { getUser } from './users';

type MemberChange = Partial<Omit<GroupMember, 'uid' | 'version'>>;

/** Changes members and tells the group, those who were just removed included. Checks no rights. */
export function changeMembers(service: Service, group: Group, members: GroupMember[], change: MemberChange): void {
  const audience = presentMembers(group).map((member) => member.uid);
  for (const member of members) Object.assign(member, change, { version: nextNumber(service, 'groupMember') });
  command(service, audience, 'memberUpdate', { group_no: group.no });
}

/** The members that a manager wants to act on: each must be of a lower rank. */
export function subordinates(group: Group, actor: string, uids: string[]): GroupMember[] {
  const rank = rankOf(requireRole(group, actor, 'manager'));
  const members = [...new Set(uids)].map((uid) => getMember(group, uid));
  if (members.some((member) => rankOf(member) >= rank)) throw forbidden();
  return members;
}

/** Who comes from outside the group's space sees the group in a space of their own. Checks no rights. */
export function enrol(service: Service, group: Group, uid: string, role: number = GroupRole.member): GroupMember {
  const isGuest = group.spaceId !== '' && !isInSpace(service, group.spaceId, uid);
  const member: GroupMember = {
    uid,
    role,
    remark: '',
    joinedAt: isoTime(),
    version: nextNumber(service, 'groupMember'),
    sourceSpaceId: isGuest ? spacesOf(service, uid)[0]?.id : undefined,
  };
  // Leaving and coming back lifts neither a block nor a mute.
  const former = group.members.find((other) => other.uid === uid);
  Object.assign(member, { blocked: former?.blocked, muted: former?.muted });
  group.members = [...group.members.filter((other) => other !== former), member];

  const threadRooms = threadsOf(service, group.no).map((thread) => threadRoom(service, thread));
  for (const room of [groupRoom(group), ...threadRooms]) leaveUnread(service, room, uid, 0);
  return member;
}

/** One can bring in the people of the group's space, and one's friends. */
export function checkInvitable(service: Service, spaceId: string, actor: string, uids: string[]): void {
  for (const uid of uids) {
    getUser(service, uid);
    if (!isInSpace(service, spaceId, uid) && !relationTo(service, uid, actor).friend) throw forbidden();
  }
}

export function addMembers(service: Service, group: Group, actor: string, uids: string[]): void {
  requireRole(group, actor, group.onlyManagersInvite ? 'manager' : 'member');
  const newcomers = [...new Set(uids)].filter((uid) => !findMember(group, uid));
  checkInvitable(service, group.spaceId, actor, newcomers);
  if (newcomers.length === 0) return;
  changeMembers(
    service,
    group,
    newcomers.map((uid) => enrol(service, group, uid)),
    { invitedBy: actor },
  );
  postNotice(service, group, 'invited', actor, newcomers);
}

export function joinByLink(service: Service, group: Group, uid: string): void {
  changeMembers(service, group, [enrol(service, group, uid)], {});
  postNotice(service, group, 'joined', uid);
}

/** All that a plain member may remove: their own bots, as long as those have no rank. */
function ownBots(service: Service, group: Group, actor: string, uids: string[]): GroupMember[] {
  requireRole(group, actor, 'member');
  const members = [...new Set(uids)].map((uid) => getMember(group, uid));
  if (members.some((member) => rankOf(member) > 0 || getUser(service, member.uid).creatorUid !== actor))
    throw forbidden();
  return members;
}

export function removeMembers(service: Service, group: Group, actor: string, uids: string[]): void {
  const members = canManage(group, actor) ? subordinates(group, actor, uids) : ownBots(service, group, actor, uids);
  if (members.length === 0) return;
  // First the notice, so that it still reaches those whom it is about.
  postNotice(
    service,
    group,
    'removed',
    actor,
    members.map((member) => member.uid),
  );
  changeMembers(service, group, members, { removed: true });
}

/** Nobody is told. A leaving owner is followed by the highest-ranking person who has been there longest. */
export function leaveGroup(service: Service, group: Group, uid: string): void {
  // Somebody who was removed still has the conversation to be rid of.
  const wasRemoved = !findMember(group, uid) && group.members.some((member) => member.uid === uid);
  const member = wasRemoved ? undefined : getMember(group, uid);
  if (member) changeMembers(service, group, [member], { removed: true });
  for (const thread of threadsOf(service, group.no)) deleteConversation(service, threadRoom(service, thread), uid);
  deleteConversation(service, groupRoom(group), uid);
  if (member?.role !== GroupRole.owner || group.disbanded) return;

  const candidates = presentMembers(group).filter((other) => canOwn(service, other));
  const [heir] = candidates.sort((a, b) => rankOf(b) - rankOf(a));
  if (heir) crown(service, group, uid, heir);
  else group.disbanded = true;
}

export function transferOwnership(service: Service, group: Group, actor: string, uid: string): void {
  const owner = requireRole(group, actor, 'owner');
  const heir = getMember(group, uid);
  if (heir === owner || !canOwn(service, heir)) {
    throw new Refusal(400, 'err.server.group.bad_owner', '不能转让给该成员', 'This member cannot take over the group.');
  }
  changeMembers(service, group, [owner], { role: GroupRole.member });
  crown(service, group, actor, heir);
}

function canOwn(service: Service, member: GroupMember): boolean {
  return !member.blocked && !getUser(service, member.uid).robot;
}

function crown(service: Service, group: Group, actor: string, heir: GroupMember): void {
  changeMembers(service, group, [heir], { role: GroupRole.owner, muted: false });
  postNotice(service, group, 'newOwner', actor, [heir.uid]);
  roomCommand(service, groupRoom(group), 'channelUpdate');
}
