/*
 * Hands out short codes that lead into a space or a group, and turns a code back into a preview or
 * a join. Previewing and accepting both go through findInvite, so the same test decides whether a
 * code is open. Accepting takes the group path or the space path and reports the outcome as a
 * status string, while refusals are thrown.
 */
import { randomInt } from 'node:crypto';
import type { Service } from '../service';
import { table } from '../store/table';
import { joinByLink } from './groupMembership';
import { findMember, type Group, getGroup } from './groups';
import { forbidden, Refusal } from './Refusal';
import { admitToSpace } from './spaceChanges';
import { findSpaceMember, type Space, spaces, spacesOf } from './spaces';
import { nowInSeconds } from './time';

/** Leads into a space or, with `groupNo`, into one group as a guest. */
export interface Invite {
  spaceId: string;
  groupNo?: string;
  /** Seconds. */
  expiresAt?: number;
}

export const invites = table<Invite>('invites');

/** Without the letters and digits that people mistake for each other. */
const CODE_CHARACTERS = 'abcdefghjkmnpqrstuvwxyz23456789';
const CODE_LENGTH = 8;

export function createInvite(service: Service, origin: string, invite: Invite) {
  // 31 characters in 8 places give about 850 billion codes, and randomInt draws them from the
  // cryptographic generator, so earlier codes don't help to predict the next.
  const code = Array.from({ length: CODE_LENGTH }, () => CODE_CHARACTERS[randomInt(CODE_CHARACTERS.length)]).join('');
  invites(service).set(code, invite);
  return { invite_code: code, invite_url: `${origin}/join/${code}` };
}

export function findInvite(service: Service, code: string): { space: Space; group?: Group } | undefined {
  const invite = invites(service).get(code);
  const space = invite && spaces(service).get(invite.spaceId);
  const group = invite?.groupNo ? getGroup(service, invite.groupNo) : undefined;
  // A group code also needs its space to exist. Without expiresAt a code stays open for good; with
  // 1000 it is open in second 1000 and closed in 1001.
  const isOpen = space && !group?.disbanded && (invite.expiresAt ?? Number.POSITIVE_INFINITY) >= nowInSeconds();
  return isOpen ? { space, group } : undefined;
}

function openInvite(service: Service, code: string) {
  const invite = findInvite(service, code);
  if (!invite) {
    throw new Refusal(
      404,
      'err.server.space.invite_invalid',
      '邀请码无效或已过期',
      'This invite code is invalid or has expired.',
    );
  }
  return invite;
}

export function previewInvite(service: Service, code: string) {
  const { space, group } = openInvite(service, code);
  return {
    invite_code: code,
    space_id: space.id,
    space_name: space.name,
    member_count: space.members.length,
    max_users: group ? 0 : space.maxUsers,
    ...(group && { group_no: group.no, group_name: group.name }),
  };
}

export function acceptInvite(service: Service, uid: string, code: string): { status: string; space_id: string } {
  const { space, group } = openInvite(service, code);
  return { status: group ? joinGroup(service, group, uid) : joinSpace(service, space, uid), space_id: space.id };
}

// Clients tell these two refusals from others by "already" or "已是成员", and by "SPACE_FULL" or "已满".
const alreadyMember = () =>
  new Refusal(400, 'err.server.space.already_member', '你已是成员', 'You are already a member.');
const spaceFull = () =>
  new Refusal(400, 'err.server.space.full', '组织成员已满', 'This organization is full (SPACE_FULL).');

function joinSpace(service: Service, space: Space, uid: string): string {
  if (findSpaceMember(space, uid)) throw alreadyMember();
  // A limit of 0 means none; with 50, the fiftieth person gets in and the next is refused. This
  // comes before the approval branch, so a full space takes no new applications either.
  if (space.maxUsers > 0 && space.members.length >= space.maxUsers) throw spaceFull();
  if (!space.needsApproval) {
    admitToSpace(service, space, uid);
    return 'JOINED';
  }
  // Asking again keeps the applicant listed once: NEED_APPROVAL the first time, PENDING after
  // that.
  if (space.applicants.includes(uid)) return 'PENDING';
  space.applicants.push(uid);
  return 'NEED_APPROVAL';
}

function joinGroup(service: Service, group: Group, uid: string): string {
  if (findMember(group, uid)) throw alreadyMember();
  if (group.onlyManagersInvite) throw forbidden();
  // Returned, not thrown: the caller gets this status and the group stays unchanged.
  if (spacesOf(service, uid).length === 0) return 'need_space';
  joinByLink(service, group, uid);
  return 'JOINED';
}
