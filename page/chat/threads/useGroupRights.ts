import { useEffect, useReducer } from 'react';
import { isShutOutOfCurrentImChannel } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { canManageThread } from '@/im/threads/threadRights';
import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';

export interface GroupRights {
  disbanded: boolean;
  /** Whoever was removed can't change anything there. */
  isMember: boolean;
  canEditThread(thread: ThreadRecord): boolean;
}

/** What the user may do with a group's threads. It follows the group and its members, which may come later. */
export function useGroupRights(groupNo: string): GroupRights {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const disbanded = isGroupDisbanded(useChannelInfo(groupOf(groupNo)).info);
  useEffect(() => currentImRuntime().channelManager.watchSubscribers(groupOf(groupNo), redraw), [groupNo]);
  const isMember = !isShutOutOfCurrentImChannel(groupOf(groupNo));
  const mayEdit = !disbanded && isMember;
  return { disbanded, isMember, canEditThread: (thread) => mayEdit && canManageThread(thread, groupNo) };
}

function groupOf(channelID: string) {
  return { channelID, channelType: CHANNEL_TYPE_GROUP };
}
