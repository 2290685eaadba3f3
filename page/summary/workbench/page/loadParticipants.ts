/*
 * Gathers the people who can be picked as participants, with one entry per uid. Records come from
 * the given groups, fetched by a few workers at once, or from the space's roster, and one loop
 * then fills two maps from them. A failed fetch rejects the whole load, so there is no partial
 * list.
 */
import { SpaceService } from '@/im/spaces/spaceService';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import type { MemberCandidate } from '../../selectors/ChatSelectorModal';
import {
  isActiveGroupMember,
  isActiveSpaceMember,
  isHumanMember,
  memberName,
  memberUID,
  type SummaryMemberRecord,
} from '../../service/members';
import type { SummaryMessagingPort } from '../../service/messaging';

const MEMBER_LOAD_CONCURRENCY = 4;

export interface Candidates {
  members: MemberCandidate[];
  /** The highest role that somebody has in any of the groups. */
  roles: ReadonlyMap<string, number>;
}

/** Who can be asked for a report: the people of the groups, or of the whole space without any. Not the user's own. */
export async function loadParticipantCandidates(
  groupIds: readonly string[],
  spaceId: string,
  messaging: Pick<SummaryMessagingPort, 'getCurrentUser' | 'loadConversationMembers'>,
): Promise<Candidates> {
  const ownUid = messaging.getCurrentUser().uid;
  const records =
    groupIds.length > 0
      ? (await loadGroups(groupIds, messaging)).filter(isActiveGroupMember)
      : (await SpaceService.shared.getRoster(spaceId)).filter(isActiveSpaceMember);

  const members = new Map<string, MemberCandidate>();
  const roles = new Map<string, number>();
  for (const record of records) {
    const uid = memberUID(record);
    if (uid === ownUid || !isHumanMember(record, uid)) continue;
    if (!members.has(uid)) members.set(uid, { uid, name: memberName(record, uid) });
    // Role 1 in one group and 2 in another gives 2, in either order. A missing or zero role leaves
    // no entry.
    if (groupIds.length > 0 && record.role) roles.set(uid, Math.max(record.role, roles.get(uid) ?? 0));
  }
  return { members: [...members.values()], roles };
}

async function loadGroups(
  groupIds: readonly string[],
  messaging: Pick<SummaryMessagingPort, 'loadConversationMembers'>,
): Promise<SummaryMemberRecord[]> {
  const lists: SummaryMemberRecord[][] = [];
  // The workers share this one iterator, so each group is loaded once; an iterator for each worker
  // would load them all four times.
  const waiting = groupIds.entries();
  const work = async () => {
    for (const [index, groupId] of waiting) {
      // Stored by index, so the groups keep their order whichever answer arrives first, and the
      // same record supplies a person's name.
      lists[index] = await messaging.loadConversationMembers(groupId, CHANNEL_TYPE_GROUP);
    }
  };
  await Promise.all(Array.from({ length: MEMBER_LOAD_CONCURRENCY }, work));
  return lists.flat();
}
