/*
 * Creates groups and changes their settings. Both paths check rights first, then alter the stored
 * group, and only then post notices and send commands, so a refused call changes nothing. Creation
 * has to check the invited itself, because `enrol` checks no rights.
 */
import type { Service } from '../service';
import { command, roomCommand } from './commands';
import { checkInvitable, enrol } from './groupMembership';
import { type Group, GroupRole, groups, readersOf, requireRole } from './groups';
import { type NoticeKind, postNotice } from './notices';
import { invalid } from './Refusal';
import { groupRoom } from './rooms';
import { randomId } from './secrets';
import { getSpace, requireSpaceRole } from './spaces';
import { nameOf } from './users';

const NAMES_IN_A_DEFAULT_NAME = 3;

type NewGroup = Pick<Group, 'spaceId' | 'name' | 'avatarText' | 'avatarColor'> & { members: string[] };

export function createGroup(service: Service, owner: string, { members, ...fields }: NewGroup): Group {
  // The owner must not be among the invited: `enrol` replaces an existing entry, so a second pass
  // would turn the owner into a plain member.
  const invited = [...new Set(members)].filter((uid) => uid !== owner);
  if (invited.length === 0) throw invalid('members');
  if (fields.spaceId) requireSpaceRole(getSpace(service, fields.spaceId), owner);
  checkInvitable(service, fields.spaceId, owner, invited);

  const firstNames = [owner, ...invited].slice(0, NAMES_IN_A_DEFAULT_NAME).map((uid) => nameOf(service, uid));
  const name = fields.name || firstNames.join(', ');
  const group: Group = { ...fields, no: randomId(), name, isNamed: Boolean(fields.name), notice: '', members: [] };
  groups(service).set(group.no, group);
  enrol(service, group, owner, GroupRole.owner);
  // `enrol` returns the very object it put into `group.members`, so setting `invitedBy` here
  // reaches the group.
  for (const uid of invited) enrol(service, group, uid).invitedBy = owner;
  postNotice(service, group, 'invited', owner, invited);
  return group;
}

export type GroupChange = Partial<Omit<Group, 'no' | 'spaceId' | 'members'>>;

const DRAWN_IN_AVATAR = ['name', 'avatarText', 'avatarColor', 'avatarKey'];

/** Managers change a group; only its owner ends it or drops its picture. A field given as undefined is cleared. */
export function changeGroup(service: Service, group: Group, actor: string, change: GroupChange): void {
  // `in` tells a cleared field from one not mentioned: `{ avatarKey: undefined }` needs the owner,
  // `{ name: 'x' }` only a manager.
  const dropsPicture = 'avatarKey' in change && !change.avatarKey;
  requireRole(group, actor, change.disbanded || dropsPicture ? 'owner' : 'manager');
  // Must come before the assignment, because it compares the new values with the old ones.
  const notices = noticesFor(group, change);
  Object.assign(group, change);

  for (const kind of notices) postNotice(service, group, kind, actor);
  roomCommand(service, groupRoom(group), 'channelUpdate');
  if (DRAWN_IN_AVATAR.some((field) => field in change)) {
    command(service, readersOf(group), 'groupAvatarUpdate', { group_no: group.no });
  }
}

function noticesFor(group: Group, { name, notice, allMuted, disbanded }: GroupChange): NoticeKind[] {
  const kinds: NoticeKind[] = [];
  if (name !== undefined && name !== group.name) kinds.push('renamed');
  if (notice !== undefined && notice !== group.notice) kinds.push('announced');
  // A flag that was never set counts as not muted, so `false` on such a group gives no notice.
  if (allMuted !== undefined && allMuted !== Boolean(group.allMuted)) kinds.push(allMuted ? 'mutedAll' : 'unmutedAll');
  if (disbanded) kinds.push('disbanded');
  return kinds;
}
