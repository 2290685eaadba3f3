import { ZERuv } from '@/framework/app/ZERuv';
import { defaultPinyinConverter } from '@/framework/format/chinese/pinyin';
import {
  getCurrentImChannelLocallyRemovedSubscriberUids,
  getCurrentImChannelSubscribers,
  syncCurrentImChannelSubscribers,
} from '@/framework/im/currentImChannels';
import { namesOf } from '@/im/channels/channelName';
import { loadColleagues } from '@/im/spaces/colleagues';
import { CHANNEL_TYPE_PERSON, stripSpacePrefix } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import { isSuperGroup } from '../members/memberFacts';

const GROUP_CREATE_SYSTEM_UIDS = ['botfather', 'fileHelper'];
const SUPER_GROUP_PAGE = { limit: 5000, page: 1 };

export interface GroupCreateCandidate {
  uid: string;
  name: string;
  /** Its own address; otherwise the picture is found by the uid. */
  avatar?: string;
  robot: boolean;
  /** Made once, so that a keystroke only scans. */
  searchText: string;
}

/** Everybody who could join: the space's members, or else the contacts. Rejects when the target's members fail. */
export async function loadGroupCreateCandidates(target: Channel | undefined): Promise<GroupCreateCandidate[]> {
  const [members, people] = await Promise.all([target ? membersOf(target) : [], everybody()]);
  const excluded = new Set([...members, ...GROUP_CREATE_SYSTEM_UIDS, ZERuv.loginInfo.uid]);
  return people
    .filter(({ uid }) => uid && !excluded.has(uid))
    .map((person) => {
      const { uid, name, avatar, robot } = person;
      const names = namesOf({ uid, name: name || uid, orgData: person });
      const searched = names.map((each) => each.toLowerCase());
      const searchText = [...searched, ...searched.map(defaultPinyinConverter)].join('\n');
      return { uid, name: names[0] ?? uid, avatar, robot: Boolean(robot), searchText };
    });
}

export function filterGroupCreateCandidates(all: GroupCreateCandidate[], keyword: string): GroupCreateCandidate[] {
  const wanted = keyword.trim().toLowerCase();
  return wanted ? all.filter(({ searchText }) => searchText.includes(wanted)) : all;
}

async function everybody(): Promise<{ uid: string; name: string; avatar?: string; robot?: number | boolean }[]> {
  const contacts = () => ZERuv.dataSource.contactsList.map(({ uid, name, robot }) => ({ uid, name, robot }));
  const spaceId = ZERuv.shared.currentSpaceId;
  if (!spaceId) return contacts();
  return loadColleagues(spaceId, { maxAgeMs: 0 }).catch((failure) => {
    // With no contacts either, an empty list would say that there is nobody.
    if (ZERuv.dataSource.contactsList.length === 0) throw failure;
    return contacts();
  });
}

/** Without those who were just removed, whom the service may still list. */
async function membersOf(channel: Channel): Promise<string[]> {
  if (channel.channelType === CHANNEL_TYPE_PERSON) return [stripSpacePrefix(channel.channelID)];
  const members = isSuperGroup(channel)
    ? await ZERuv.dataSource.channelDataSource.subscribers(channel, SUPER_GROUP_PAGE)
    : await syncCurrentImChannelSubscribers(channel).then(() => getCurrentImChannelSubscribers(channel));
  const removed = new Set(getCurrentImChannelLocallyRemovedSubscriberUids(channel));
  return members.flatMap(({ uid }) => (removed.has(uid) ? [] : uid));
}
