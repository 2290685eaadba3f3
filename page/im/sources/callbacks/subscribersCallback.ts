import { bus } from '@/framework/app/bus';
import { apiPath } from '@/framework/rest/apiPath';
import { isForbidden } from '@/framework/rest/normalizeApiError';
import { throttle } from '@/framework/timing/throttle';
import { patchImChannelInfoOrgData } from '@/imClient/cache/channelInfo';
import { type ChannelRef, owningGroupOf } from '@/imClient/channelIds';
import type { ChannelInfo, Subscriber } from '@/imClient/records';
import { GroupRole } from '../../model/roles';
import { listOf, type ServerMember, toSubscriber } from '../sourceRecords';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** The user is a member again. Of what was written to the group and its threads meanwhile, the server has sent nothing. */
    'group-regained': { groupNo: string };
  }
}

const MEMBERS_PER_SYNC = 10_000;
const OWNER_WEIGHT = 999;
/** Whoever loses an organization loses all of its groups within moments. */
const TELL_EVERY_MS = 1000;

const weightOf = ({ role }: Subscriber) => (role === GroupRole.owner ? OWNER_WEIGHT : (role ?? GroupRole.normal));

/** Answers the owner first, then the managers. A thread has the members of its group. */
export function createSyncSubscribersCallback(operations: {
  getMembers(path: string): Promise<ServerMember[] | undefined>;
  avatarUser(uid: string): string;
  getPersonChannelInfo(uid: string): ChannelInfo | undefined;
  setChannelInfoForCache(info: ChannelInfo): void;
}) {
  const shutOutOf = new Set<string>();
  const tellOutdated = throttle(() => bus.emit('vz:outdated'), TELL_EVERY_MS);

  return async (channel: ChannelRef, version: number): Promise<Subscriber[]> => {
    const groupNo = (owningGroupOf(channel) ?? channel).channelID;
    const path = apiPath`groups/${groupNo}/membersync?version=${version}&limit=${MEMBERS_PER_SYNC}`;
    /** Whoever was removed from the group, or from its whole space, learns it here, and must not keep its old members. */
    const nobodyIfShutOut = (failure: unknown): ServerMember[] => {
      if (!isForbidden(failure)) throw failure;
      if (!shutOutOf.has(groupNo)) tellOutdated();
      shutOutOf.add(groupNo);
      return [];
    };
    const answer = await operations.getMembers(path).catch(nobodyIfShutOut);
    // An empty list would say that the user was removed.
    if (answer && !Array.isArray(answer)) throw new TypeError('Not a list of members');
    const members = listOf(answer)
      .map((member) => toSubscriber(member, operations.avatarUser))
      .sort((a, b) => weightOf(b) - weightOf(a));

    if (members.length > 0 && shutOutOf.delete(groupNo)) {
      bus.emit('group-regained', { groupNo });
      bus.emit('conversations-outdated');
    }
    for (const { uid, orgData } of members) {
      const person = orgData?.robot === 1 && operations.getPersonChannelInfo(uid);
      if (person) operations.setChannelInfoForCache(patchImChannelInfoOrgData(person, { robot: 1 }));
    }
    return members;
  };
}
