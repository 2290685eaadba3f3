import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { getImChannelDisplayName, type NamedRecord, personName } from '@/im/channels/channelName';
import type { SpaceMemberRecord } from '@/im/spaces/spaceRecords';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import type { BotEntry } from '../bots/botLists';

export interface GroupEntry {
  group_no: string;
  name: string;
  member_count?: number;
}

/** What the service lists for one space, each in its order. */
export interface Roster {
  /** By the names that the viewer knows, each with the service's record. */
  spaceMembers: readonly (SpaceMemberRecord & Pick<NamedRecord, 'orgData'>)[];
  myBots: readonly BotEntry[];
  spaceBots: readonly BotEntry[];
  myGroups: readonly GroupEntry[];
}

export const EMPTY_ROSTER: Roster = { spaceMembers: [], myBots: [], spaceBots: [], myGroups: [] };

/** A person or bot of the directory. */
export interface Entry extends Pick<NamedRecord, 'orgData'> {
  uid: string;
  name: string;
  robot: boolean;
  /** Members only. */
  spaceRole?: number;
}

export type FilterMode = 'all' | 'bots' | 'humans';

export const botEntry = ({ uid, name }: BotEntry): Entry => ({ uid, name: personName(uid, name) || uid, robot: true });

/** Who each filter lists, in the service's order and without the user. A bot that is a member too counts once. */
export function entriesOf({ spaceMembers, spaceBots }: Roster, ownUid: string): Record<FilterMode, Entry[]> {
  const members = spaceMembers
    .filter(({ uid, is_deleted }) => uid !== ownUid && !is_deleted)
    .map(({ uid, name, robot, role, orgData }) => ({
      uid,
      name: name || uid,
      robot: robot === 1,
      spaceRole: role,
      orgData,
    }));
  const bots = spaceBots.filter(({ uid }) => uid !== ownUid).map(botEntry);
  const memberUids = new Set(members.map(({ uid }) => uid));
  return {
    all: [...members, ...bots.filter(({ uid }) => !memberUids.has(uid))],
    bots,
    humans: members.filter(({ robot }) => !robot),
  };
}

export const groupRef = ({ group_no }: GroupEntry) => ({ channelID: group_no, channelType: CHANNEL_TYPE_GROUP });

/** The viewer may know it by a remark. */
export function groupName(group: GroupEntry): string {
  return getImChannelDisplayName(getCurrentImChannelInfo(groupRef(group))) || group.name;
}

/** Some names come with Markdown's marks for bold. */
export const plainName = (name: string | undefined) => (name ?? '').replaceAll('**', '');
