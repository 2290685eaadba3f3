import { useEffect, useReducer } from 'react';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { canManageThread } from '@/im/threads/threadRights';
import { isGroupDisbanded } from '@/imClient/cache/groupDisband';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';

export interface GroupRights {
  disbanded: boolean;
  canEditThread(thread: ThreadRecord): boolean;
}

/** What the user may do with a group's threads. It follows the group and its members, which may come later. */
export function useGroupRights(groupNo: string): GroupRights {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const disbanded = isGroupDisbanded(useChannelInfo(groupOf(groupNo)).info);
  useEffect(() => currentImRuntime().channelManager.watchSubscribers(groupOf(groupNo), redraw), [groupNo]);
  return { disbanded, canEditThread: (thread) => !disbanded && canManageThread(thread, groupNo) };
}

function groupOf(channelID: string) {
  return { channelID, channelType: CHANNEL_TYPE_GROUP };
}
