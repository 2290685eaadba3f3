import { ZERuv } from '@/framework/app/ZERuv';
import { verifiedName } from '@/framework/people/displayName';
import type { NamedRecord } from '@/im/channels/channelName';
import { loadColleagues } from '@/im/spaces/colleagues';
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
import type { NamedChat } from './chatRows';

const MEMBER_LOAD_CONCURRENCY = 4;

type MemberSource = Pick<SummaryMessagingPort, 'getCurrentUser' | 'loadConversationMembers'>;

/** A person who can take part in a summary. */
export interface MemberCandidate extends Pick<NamedRecord, 'orgData'> {
  uid: string;
  name: string;
}

export interface People {
  members: readonly MemberCandidate[];
  /** By uid, of those who have one. */
  roles: ReadonlyMap<string, number>;
}

/** A conversation's members, else the people of the space, without bots and the user. */
export function loadPeople(channel: ChannelRef | undefined, messaging: MemberSource): Promise<People> {
  return loadPeopleOfAll(channel ? [channel] : [], ZERuv.shared.currentSpaceId, messaging);
}

/** The same for several conversations. Somebody has the highest role that they have in any of them. */
export async function loadPeopleOfAll(
  channels: readonly ChannelRef[],
  spaceId: string,
  messaging: MemberSource,
): Promise<People> {
  const { uid: ownUid } = messaging.getCurrentUser();
  const isOfChannels = channels.length > 0;
  const records = isOfChannels
    ? (await loadMembers(channels, messaging)).filter(isActiveGroupMember)
    : await peopleOfSpace(spaceId);

  const members = new Map<string, MemberCandidate>();
  const roles = new Map<string, number>();
  for (const record of records) {
    const uid = memberUID(record);
    if (uid === ownUid || !isHumanMember(record, uid)) continue;
    const name = verifiedName(record) || memberName(record, uid);
    if (!members.has(uid)) members.set(uid, { uid, name, orgData: record });
    if (isOfChannels && record.role) roles.set(uid, Math.max(record.role, roles.get(uid) ?? 0));
  }
  return { members: [...members.values()], roles };
}

/** A few lists at a time. */
async function loadMembers(channels: readonly ChannelRef[], messaging: MemberSource): Promise<SummaryMemberRecord[]> {
  const lists: SummaryMemberRecord[][] = [];
  const waiting = channels.entries();
  const work = async () => {
    for (const [index, { channelID, channelType }] of waiting) {
      lists[index] = await messaging.loadConversationMembers(channelID, channelType);
    }
  };
  await Promise.all(Array.from({ length: MEMBER_LOAD_CONCURRENCY }, work));
  return lists.flat();
}

async function peopleOfSpace(spaceId: string): Promise<SummaryMemberRecord[]> {
  // The status of a contact is another one.
  if (!spaceId) return ZERuv.dataSource.contactsList.map(({ uid, name, robot }) => ({ uid, name, robot }));
  return (await loadColleagues(spaceId)).filter(isActiveSpaceMember);
}

/** The list shows a person as the direct chat with them. */
export function memberToChat({ uid, name, orgData }: MemberCandidate): NamedChat {
  return { chat_id: uid, chat_type: 'direct', name: name || uid, member_count: null, orgData };
}
