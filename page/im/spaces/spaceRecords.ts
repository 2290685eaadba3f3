/** A space is a workspace; the screens call it an organization. These are the service's records, as it sends them. */
export interface SpaceRecord {
  space_id: string;
  name: string;
  logo?: string;
  description?: string;
  member_count: number;
  /** 0 means no limit. */
  max_users: number;
  /** The signed-in user's role. */
  role: number;
}

export interface SpaceMemberRecord {
  uid: string;
  name: string;
  avatar?: string;
  role: number;
  robot?: number;
  is_deleted?: number;
}

export interface SpaceInvite {
  invite_code: string;
  invite_url: string;
}

export interface SpaceInviteInfo extends Pick<SpaceRecord, 'space_id' | 'member_count' | 'max_users'> {
  space_name: string;
  invite_code: string;
  /** Present when the invitation leads into one group of the space. */
  group_name?: string;
  status?: string;
}

export interface SpaceJoinReply {
  status?: string;
  space_id?: string;
}

export const SpaceJoinMode = { open: 0, needsApproval: 1 } as const;

export function isSpaceFull({ max_users, member_count }: Pick<SpaceRecord, 'member_count' | 'max_users'>): boolean {
  return max_users > 0 && member_count >= max_users;
}

/** What a join came to. "need_space" is a refusal: the invitation is for someone who already belongs to a space. */
export function joinOutcomeOf(reply: SpaceJoinReply | undefined): 'joined' | 'awaitsApproval' | 'needsSpace' {
  if (reply?.status === 'NEED_APPROVAL' || reply?.status === 'PENDING') return 'awaitsApproval';
  return reply?.status === 'need_space' ? 'needsSpace' : 'joined';
}

/** Of a space that the user has only just joined, the window knows no more than the id, and the name is empty. */
export type AnnouncedSpace = Pick<SpaceRecord, 'space_id' | 'name'> & Partial<SpaceRecord>;

declare module '@/framework/app/bus' {
  interface BusEvents {
    'space-changed': AnnouncedSpace | undefined;
  }
}
