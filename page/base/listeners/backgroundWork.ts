import { ZERuv } from '@/framework/app/ZERuv';
import {
  fetchCurrentImChannelInfo,
  getPendingCurrentImChannelInfoFetch,
  syncCurrentImChannelSubscribers,
} from '@/framework/im/currentImChannels';
import type { Channel } from '@/imClient/records';

/** Nobody waits for a cache to catch up: after a failure it stays as it is until the next occasion. */
export function inBackground(name: string, work: Promise<unknown>): void {
  work.catch((error) => console.warn(`[base] ${name} failed`, error));
}

/** For a change of which the service tells. A fetch that is under way may have read its answer before, so it is awaited. */
export function refetchChannelInfo(channel: Channel): void {
  const { sessionRevision } = ZERuv.loginInfo;
  const isSignedIn = () => ZERuv.loginInfo.sessionRevision === sessionRevision;
  const fetched = getPendingCurrentImChannelInfoFetch(channel)?.then(() =>
    isSignedIn() ? fetchCurrentImChannelInfo(channel) : undefined,
  );
  inBackground('channel information fetch', fetched ?? fetchCurrentImChannelInfo(channel));
}

export function resyncMembers(channel: Channel): void {
  inBackground('member sync', syncCurrentImChannelSubscribers(channel));
}
