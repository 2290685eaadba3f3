/*
 * Decides who may manage a thread: its creator, or else an owner or manager of its group. Both
 * answers come at once from local data, without a request.
 */
import { getImChannelSubscribers } from '@/imClient/cache/subscribers';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { pageScope } from '../model/imScope';
import { isGroupManagerOrOwner } from '../model/roles';

/** Whether the user owns or manages the group, by its cached members. */
export function isParentGroupManager(groupNo: string | undefined, { im, uid } = pageScope): boolean {
  if (!groupNo) return false;
  const members = getImChannelSubscribers(im, { channelID: groupNo, channelType: CHANNEL_TYPE_GROUP });
  return isGroupManagerOrOwner(members.find((member) => member.uid === uid)?.role);
}

export function canManageThread(
  thread: { creator_uid?: string } | undefined,
  groupNo: string | undefined,
  scope = pageScope,
): boolean {
  if (!thread) return false;
  // The creator needs no role in the group. Without a group number nobody else qualifies.
  return thread.creator_uid === scope.uid || isParentGroupManager(groupNo, scope);
}
