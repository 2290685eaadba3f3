import { apiPath } from '@/framework/rest/apiPath';
import { isForbidden } from '@/framework/rest/normalizeApiError';
import { patchImChannelInfoOrgData } from '@/imClient/cache/channelInfo';
import { type ChannelRef, owningGroupOf } from '@/imClient/channelIds';
import type { ChannelInfo, Subscriber } from '@/imClient/records';
import { GroupRole } from '../../model/roles';
import { listOf, type ServerMember, toSubscriber } from '../sourceRecords';

const MEMBERS_PER_SYNC = 10_000;
const OWNER_WEIGHT = 999;

const weightOf = ({ role }: Subscriber) => (role === GroupRole.owner ? OWNER_WEIGHT : (role ?? GroupRole.normal));

/** Whoever was removed from a group learns it from this refusal, and must not keep its old members. */
function nobodyIfShutOut(failure: unknown): ServerMember[] {
  if (isForbidden(failure)) return [];
  throw failure;
}

/** Answers the owner first, then the managers. A thread has the members of its group. */
export function createSyncSubscribersCallback(operations: {
  getMembers(path: string): Promise<ServerMember[] | undefined>;
  avatarUser(uid: string): string;
  getPersonChannelInfo(uid: string): ChannelInfo | undefined;
  setChannelInfoForCache(info: ChannelInfo): void;
}) {
  return async (channel: ChannelRef, version: number): Promise<Subscriber[]> => {
    const groupNo = (owningGroupOf(channel) ?? channel).channelID;
    const path = apiPath`groups/${groupNo}/membersync?version=${version}&limit=${MEMBERS_PER_SYNC}`;
    const members = listOf(await operations.getMembers(path).catch(nobodyIfShutOut))
      .map((member) => toSubscriber(member, operations.avatarUser))
      .sort((a, b) => weightOf(b) - weightOf(a));

    for (const { uid, orgData } of members) {
      const person = orgData?.robot === 1 && operations.getPersonChannelInfo(uid);
      if (person) operations.setChannelInfoForCache(patchImChannelInfoOrgData(person, { robot: 1 }));
    }
    return members;
  };
}
