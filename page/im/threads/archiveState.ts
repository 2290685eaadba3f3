// How a thread's new status reaches everybody who reads it from the channel information.
import {
  getImChannelInfo,
  getImChannelInfoRevision,
  getPendingImChannelInfoFetch,
  notifyImChannelInfoListeners,
  patchImChannelInfoOrgData,
  setImChannelInfoCache,
} from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_THREAD, type ChannelRef } from '@/imClient/channelIds';
import { isJsonObject } from '@/imClient/frames';
import { Channel } from '@/imClient/records';
import { threadStatusOf } from '../model/quietChannels';
import { ThreadStatus } from '../model/threads';
import { wait } from '../services/wait';
import { threadToChannelInfo } from '../sources/callbacks/channelInfoRecords';
import { ChannelDataSource } from '../sources/channelDataSource';
import type { ThreadRecord } from '../sources/sourceRecords';
import { pageSourceScope } from '../sources/sourceScope';

const THREAD_REACTIVATE_REFRESH_DELAYS_MS = [0, 300, 800, 1500];

export function threadChannel(channelId: string): Channel {
  return new Channel(channelId, CHANNEL_TYPE_THREAD);
}

export function syncThreadArchiveState(thread: ChannelRef | string, status: number, scope = pageSourceScope): void {
  const channel = typeof thread === 'string' ? threadChannel(thread) : thread;
  if (!channel.channelID) return;
  const pending = getPendingImChannelInfoFetch(scope.im, channel);
  cacheStatus(channel, status, scope);
  const revision = getImChannelInfoRevision(scope.im, channel);
  // A fetch that left before the change brings the old status back, and doesn't count as a write.
  void pending?.then(() => {
    const isUndone = threadStatusOf(getImChannelInfo(scope.im, channel)) !== status;
    if (isUndone && getImChannelInfoRevision(scope.im, channel) === revision) cacheStatus(channel, status, scope);
  });
  scope.bus.emit('sidebar-reload');
}

function cacheStatus(channel: ChannelRef, status: number, { im } = pageSourceScope): void {
  const info = getImChannelInfo(im, channel);
  if (!info) return;
  const known = isJsonObject(info.orgData.thread) ? info.orgData.thread : {};
  setImChannelInfoCache(im, patchImChannelInfoOrgData(info, { thread: { ...known, status } }));
  notifyImChannelInfoListeners(im, info);
}

/** For headers and rows, which read a thread's name and status from the cache. */
function cacheThread(thread: ThreadRecord, { im } = pageSourceScope): void {
  const info = threadToChannelInfo(thread, threadChannel(thread.channel_id));
  setImChannelInfoCache(im, info);
  notifyImChannelInfoListeners(im, info);
}

/**
 * A message makes an archived thread active again, a moment later and without notice. This asks until it has, then
 * renews the channel information and answers the record; nothing when the thread stays archived or a request fails.
 */
export async function awaitThreadReactivation(
  { groupNo, shortId }: { groupNo: string; shortId: string },
  isWanted: () => boolean,
  scope = pageSourceScope,
): Promise<ThreadRecord | undefined> {
  const read = () => new ChannelDataSource(scope).threadGet(groupNo, shortId).catch(() => undefined);
  for (const delay of THREAD_REACTIVATE_REFRESH_DELAYS_MS) {
    if (delay > 0) await wait(scope.clock, delay);
    const thread = isWanted() ? await read() : undefined;
    if (!thread || !isWanted()) return undefined;
    if (thread.status === ThreadStatus.Archived) continue;
    cacheThread(thread, scope);
    return thread;
  }
  return undefined;
}
