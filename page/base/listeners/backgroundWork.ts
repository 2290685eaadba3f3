import { fetchCurrentImChannelInfo, syncCurrentImChannelSubscribers } from '@/framework/im/currentImChannels';
import type { Channel } from '@/imClient/records';

/** Nobody waits for a cache to catch up: after a failure it stays as it is until the next occasion. */
export function inBackground(name: string, work: Promise<unknown>): void {
  work.catch((error) => console.warn(`[base] ${name} failed`, error));
}

export function refetchChannelInfo(channel: Channel): void {
  inBackground('channel information fetch', fetchCurrentImChannelInfo(channel));
}

export function resyncMembers(channel: Channel): void {
  inBackground('member sync', syncCurrentImChannelSubscribers(channel));
}
