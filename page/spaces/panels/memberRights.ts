import { isSpaceOwner, SPACE_ROLE_ADMIN, SPACE_ROLE_MEMBER } from '@/im/model/roles';
import type { SpaceMemberRecord } from '@/im/spaces/spaceRecords';

type Person = Pick<SpaceMemberRecord, 'uid' | 'role'>;

/** Owners remove administrators and members, administrators only members, and nobody themselves. */
export function canRemoveMember(user: Person, member: Person): boolean {
  if (!user.uid || member.uid === user.uid) return false;
  if (isSpaceOwner(user.role)) return member.role === SPACE_ROLE_MEMBER || member.role === SPACE_ROLE_ADMIN;
  return user.role === SPACE_ROLE_ADMIN && member.role === SPACE_ROLE_MEMBER;
}

export function canManageRoles(user: Person): boolean {
  return isSpaceOwner(user.role);
}
