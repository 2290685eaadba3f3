import { ZERuv } from '@/framework/app/ZERuv';
import { SpaceService } from '@/im/spaces/spaceService';
import type { ChannelRef } from '@/imClient/channelIds';
import {
  isActiveGroupMember,
  isActiveSpaceMember,
  isHumanMember,
  memberName,
  memberUID,
  type SummaryMemberRecord,
} from '../../service/members';
import type { SummaryMessagingPort } from '../../service/messaging';
import type { ChatCandidate } from '../../service/records';

/** A person who can take part in a summary. */
export interface MemberCandidate {
  uid: string;
  name: string;
  avatar?: string;
}

export interface People {
  members: readonly MemberCandidate[];
  /** By uid, of those who have one. */
  roles: ReadonlyMap<string, number>;
}

/** A conversation's members, else the people of the space, without bots and the user. */
export async function loadPeople(
  channel: ChannelRef | undefined,
  { getCurrentUser, loadConversationMembers }: SummaryMessagingPort,
): Promise<People> {
  const { uid: ownUid } = getCurrentUser();
  const records: SummaryMemberRecord[] = channel
    ? (await loadConversationMembers(channel.channelID, channel.channelType)).filter(isActiveGroupMember)
    : await peopleOfSpace();
  const people = records.filter((record) => memberUID(record) !== ownUid && isHumanMember(record, memberUID(record)));
  return {
    members: people.map((record) => ({ uid: memberUID(record), name: memberName(record, memberUID(record)) })),
    roles: new Map(channel && people.map((record) => [memberUID(record), record.role ?? 0])),
  };
}

async function peopleOfSpace(): Promise<SummaryMemberRecord[]> {
  const spaceId = ZERuv.shared.currentSpaceId;
  // The status of a contact is another one.
  if (!spaceId) return ZERuv.dataSource.contactsList.map(({ uid, name, robot }) => ({ uid, name, robot }));
  return (await SpaceService.shared.getRoster(spaceId)).filter(isActiveSpaceMember);
}

/** The list shows a person as the direct chat with them. */
export function memberToChat({ uid, name }: MemberCandidate): ChatCandidate {
  return { chat_id: uid, chat_type: 'direct', name: name || uid, member_count: null };
}
