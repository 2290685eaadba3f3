// Who may remove whom from a group, and how the removal page groups those members.
import { GroupRole, SubscriberStatus } from '@/im/model/roles';
import type { Subscriber } from '@/imClient/records';

export const MAX_OTHERS_GROUP_SIZE = 200;

export interface Viewer {
  viewerUid: string;
  /** Absent while the viewer's own record is unknown, which counts as a plain member. */
  viewerRole?: number;
}

export type RemovalGroupId = 'myBots' | 'others';

export interface RemovalGroup {
  id: RemovalGroupId;
  subscribers: Subscriber[];
  total: number;
  truncated: boolean;
}

function isBotOwnedByViewer(member: Subscriber): boolean {
  return member.orgData?.bot_owned_by_me === true;
}

export function canRemoveChannelSettingSubscriber({ viewerUid, viewerRole }: Viewer, member: Subscriber): boolean {
  if (!member.uid || member.uid === viewerUid || member.role === GroupRole.owner) return false;
  if (viewerRole === GroupRole.owner) return true;
  return member.role === GroupRole.normal && (viewerRole === GroupRole.manager || isBotOwnedByViewer(member));
}

/** The viewer's own bots, then everybody else, each in the given order. An empty group is left out. */
export function buildMemberRemovalGroups(viewer: Viewer, members: readonly Subscriber[]): RemovalGroup[] {
  const removable = members.filter(
    (member) =>
      (member.status ?? SubscriberStatus.normal) === SubscriberStatus.normal &&
      canRemoveChannelSettingSubscriber(viewer, member),
  );
  const others = removable.filter((member) => !isBotOwnedByViewer(member));
  return [
    groupOf('myBots', removable.filter(isBotOwnedByViewer)),
    groupOf('others', others, MAX_OTHERS_GROUP_SIZE),
  ].filter(({ total }) => total > 0);
}

function groupOf(id: RemovalGroupId, members: Subscriber[], limit = members.length): RemovalGroup {
  return { id, subscribers: members.slice(0, limit), total: members.length, truncated: members.length > limit };
}

interface Expansion {
  groupId: RemovalGroupId;
  /** The user's own choice, if there was one. */
  manualExpanded?: boolean;
  searching: boolean;
  groupCount: number;
}

/** A search and a lone group hide nothing. Of two groups, the bots start collapsed. */
export function isGroupExpanded({ groupId, manualExpanded, searching, groupCount }: Expansion): boolean {
  return searching || groupCount === 1 || (manualExpanded ?? groupId === 'others');
}
