export const GroupRole = { normal: 0, owner: 1, manager: 2 } as const;

export function isGroupManagerOrOwner(role: number | undefined): boolean {
  return role === GroupRole.owner || role === GroupRole.manager;
}

/** `status` of a group member. */
export const SubscriberStatus = { unknown: 0, normal: 1, blacklist: 2 } as const;

/** `follow` in a person's `orgData`. */
export const UserRelation = { stranger: 0, friend: 1, blacklist: 2 } as const;

export const SPACE_ROLE_MEMBER = 0;
export const SPACE_ROLE_ADMIN = 1;
/** The role of whoever created the space. */
export const SPACE_ROLE_OWNER = 2;

export function isSpaceAdminOrOwner(role: number | undefined): boolean {
  return role === SPACE_ROLE_ADMIN || isSpaceOwner(role);
}

export function isSpaceOwner(role: number | undefined): boolean {
  return role === SPACE_ROLE_OWNER;
}

/** Their conversations are listed in every space. */
export const SYSTEM_BOTS: ReadonlySet<string> = new Set(['botfather']);
