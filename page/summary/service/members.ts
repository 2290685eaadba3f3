// The people of a conversation or a space, as the feature's pickers read them.
import { isBot } from '@/framework/controls/isBot';

/** A member of a conversation, as the messaging port gives it. */
export interface SummaryConversationMember {
  uid: string;
  name: string;
  role?: number;
  isBot: boolean;
  isDeleted: boolean;
  /** 1 is active; absent when that isn't known. */
  status?: number;
  avatar?: string;
}

/** Conversations and spaces name the same things apart, and the readers below take both. */
export interface SummaryMemberRecord extends Partial<SummaryConversationMember> {
  user_id?: string;
  id?: string;
  username?: string;
  robot?: number | boolean;
  is_bot?: number | boolean;
  is_deleted?: number | boolean;
}

const ACTIVE_GROUP_MEMBER = 1;
const DISABLED_SPACE_MEMBER = 2;

const isSet = (flag: unknown) => flag === 1 || flag === true;

export function memberUID({ uid, user_id, id }: SummaryMemberRecord): string {
  return uid || user_id || id || '';
}

export function memberName({ name, username }: SummaryMemberRecord, fallback: string): string {
  return name || username || fallback;
}

export function isHumanMember(member: SummaryMemberRecord, uid: string): boolean {
  return uid !== '' && !member.isBot && !member.is_bot && !isSet(member.robot) && !isBot(uid);
}

export function isActiveGroupMember({ isDeleted, is_deleted, status }: SummaryMemberRecord): boolean {
  return !isDeleted && !isSet(is_deleted) && (status === undefined || status === ACTIVE_GROUP_MEMBER);
}

export function isActiveSpaceMember({ is_deleted, status }: SummaryMemberRecord): boolean {
  return !isSet(is_deleted) && status !== DISABLED_SPACE_MEMBER;
}
