/*
 * Holds the spaces with their members and answers questions about membership. Members are stored
 * inside their space, so finding a user's spaces means searching through the table. The functions
 * named `require` or `get` throw when the answer is no, while those named `find` or `is` report it
 * to the caller.
 */
import type { Service } from '../service';
import { table } from '../store/table';
import { forbidden, notFound } from './Refusal';

/**
 * The numbers are a ranking: role checks compare them with `<` and `>=`, so a new role needs a
 * value that fits its rank.
 */
export const SpaceRole = { member: 0, admin: 1, owner: 2 } as const;

export interface SpaceMember {
  uid: string;
  role: number;
}

export interface Space {
  /** 32 hexadecimal digits, so that it fits into the prefix of a channel id. */
  id: string;
  name: string;
  description: string;
  needsApproval: boolean;
  /** 0: no limit. */
  maxUsers: number;
  members: SpaceMember[];
  /** Those who wait for an administrator's approval. */
  applicants: string[];
}

export const spaces = table<Space>('spaces');

export function getSpace(service: Service, id: string): Space {
  const space = spaces(service).get(id);
  if (!space) throw notFound('space');
  return space;
}

export function findSpaceMember(space: Space, uid: string): SpaceMember | undefined {
  return space.members.find((member) => member.uid === uid);
}

/** The user's membership, which must have at least the given role. */
export function requireSpaceRole(space: Space, uid: string, role: number = SpaceRole.member): SpaceMember {
  const member = findSpaceMember(space, uid);
  // An outsider and a member of too low a rank get the same refusal. With the default role of 0,
  // membership alone is enough.
  if (!member || member.role < role) throw forbidden();
  return member;
}

export function isInSpace(service: Service, spaceId: string, uid: string): boolean {
  const space = spaces(service).get(spaceId);
  return Boolean(space && findSpaceMember(space, uid));
}

export function spacesOf(service: Service, uid: string): Space[] {
  return [...spaces(service).values()].filter((space) => findSpaceMember(space, uid));
}

export function shareASpace(service: Service, a: string, b: string): boolean {
  return spacesOf(service, a).some((space) => findSpaceMember(space, b));
}

/**
 * Made for one member's eyes: `role` is the reader's own, and an outsider's uid makes this throw
 * instead of giving a record. `join_mode` is 1 where approval is needed, otherwise 0.
 */
export function spaceRecord(space: Space, uid: string) {
  return {
    space_id: space.id,
    name: space.name,
    logo: '',
    description: space.description,
    join_mode: Number(space.needsApproval),
    member_count: space.members.length,
    max_users: space.maxUsers,
    role: requireSpaceRole(space, uid).role,
  };
}
