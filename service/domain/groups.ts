import type { Service } from '../service';
import { table } from '../store/table';
import type { Note } from './notes';
import { forbidden, notFound, Refusal } from './Refusal';

export const GroupRole = { member: 0, owner: 1, manager: 2 } as const;

export interface GroupMember {
  uid: string;
  role: number;
  remark: string;
  version: number;
  joinedAt?: string;
  invitedBy?: string;
  /** Former members stay in the list, so that a sync can report that they are gone. */
  removed?: boolean;
  blocked?: boolean;
  muted?: boolean;
  botAdmin?: boolean;
  /** For a guest from another space: the space in which they see this group. */
  sourceSpaceId?: string;
}

export interface Group {
  no: string;
  /** Empty for a group among friends, outside all spaces. */
  spaceId: string;
  name: string;
  /** False while the name is only the list of the first members. */
  isNamed: boolean;
  notice: string;
  members: GroupMember[];
  disbanded?: boolean;
  allMuted?: boolean;
  onlyManagersInvite?: boolean;
  forbidsAddingFriends?: boolean;
  botsNeedMention?: boolean;
  avatarText?: string;
  avatarColor?: number;
  avatarKey?: string;
  note?: Note;
}

export const groups = table<Group>('groups');

export function getGroup(service: Service, no: string): Group {
  const group = groups(service).get(no);
  if (!group) throw notFound('group');
  return group;
}

export function presentMembers(group: Group): GroupMember[] {
  return group.members.filter((member) => !member.removed);
}

/** Those who may read the group and receive its messages. */
export function readersOf(group: Group): string[] {
  return group.members.filter((member) => !member.removed && !member.blocked).map((member) => member.uid);
}

export function findMember(group: Group, uid: string): GroupMember | undefined {
  return group.members.find((member) => member.uid === uid && !member.removed);
}

export function getMember(group: Group, uid: string): GroupMember {
  const member = findMember(group, uid);
  if (!member) throw notFound('member');
  return member;
}

/** The numbers of the roles say nothing of their order. */
export function rankOf(member: GroupMember | undefined): number {
  if (member?.role === GroupRole.owner) return 2;
  return member?.role === GroupRole.manager ? 1 : 0;
}

export function canManage(group: Group, uid: string): boolean {
  return rankOf(findMember(group, uid)) > 0;
}

export function requireReader(group: Group, uid: string): GroupMember {
  const member = findMember(group, uid);
  if (!member || member.blocked) throw forbidden();
  return member;
}

/** For every change: the group must still be alive, and the user must have at least that role in it. */
export function requireRole(group: Group, uid: string, role: keyof typeof GroupRole): GroupMember {
  const member = requireReader(group, uid);
  if (group.disbanded) throw new Refusal(400, 'err.server.group.disbanded', '群聊已解散', 'This group was disbanded.');
  if (rankOf(member) < rankOf({ ...member, role: GroupRole[role] })) throw forbidden();
  return member;
}

/** The space in whose lists the group stands for this user. */
export function homeOfGroup(group: Group, uid: string): string {
  return findMember(group, uid)?.sourceSpaceId ?? group.spaceId;
}

export function groupsOf(service: Service, uid: string): Group[] {
  return [...groups(service).values()].filter((group) => readersOf(group).includes(uid));
}
