// Adding and removing members. The service's list may lag behind its answer, so the cache is mended around the sync.
import { ZERuv } from '@/framework/app/ZERuv';
import {
  clearCurrentImChannelSubscribersLocallyRemoved,
  fetchCurrentImChannelInfo,
  getCurrentImChannelSubscribersCacheRaw,
  markCurrentImChannelSubscribersLocallyRemoved,
  notifyCurrentImSubscriberChangeListeners,
  setCurrentImChannelSubscribersCache,
} from '@/framework/im/currentImChannels';
import { SubscriberStatus } from '@/im/model/roles';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import type { Channel, Subscriber } from '@/imClient/records';

/** Rejects only when the service refuses. Afterwards the cache holds the new members and the new count. */
export async function addChannelSubscribers(channel: Channel, uids: string[]): Promise<void> {
  const isCurrent = captureCurrentImConversationSyncContext();
  await ZERuv.dataSource.channelDataSource.addSubscribers(channel, uids, () =>
    clearCurrentImChannelSubscribersLocallyRemoved(channel, uids),
  );
  const missing = isCurrent() ? await fetchMissing(channel, uids) : [];
  if (!isCurrent()) return;
  putIntoCache(channel, missing);
  await refreshMemberCount('addMember', channel);
}

/** Rejects only when the service refuses. The members leave every view as soon as it has agreed. */
export async function removeChannelSettingSubscribers(channel: Channel, uids: string[]): Promise<void> {
  const isCurrent = captureCurrentImConversationSyncContext();
  await ZERuv.dataSource.channelDataSource.removeSubscribers(channel, uids, () => {
    if (!isCurrent()) return;
    markCurrentImChannelSubscribersLocallyRemoved(channel, uids);
    dropFromCache(channel, uids);
  });
  if (!isCurrent()) return;
  dropFromCache(channel, uids);
  await refreshMemberCount('removeSubscribers', channel);
}

const cachedMembers = (channel: Channel) => getCurrentImChannelSubscribersCacheRaw(channel) ?? [];

const isActive = (member: Subscriber) => !member.isDeleted && member.status === SubscriberStatus.normal;

function activeUids(channel: Channel): Set<string> {
  return new Set(cachedMembers(channel).flatMap((member) => (isActive(member) ? member.uid : [])));
}

/** The records of those whom the sync didn't bring. One that can't be had is left to the next sync. */
async function fetchMissing(channel: Channel, uids: string[]): Promise<Subscriber[]> {
  const present = activeUids(channel);
  const absent = [...new Set(uids)].filter((uid) => uid && !present.has(uid));
  const records = await Promise.all(
    absent.map((uid) => ZERuv.dataSource.channelDataSource.subscriber(channel, uid).catch(() => undefined)),
  );
  return records
    .flatMap((record) => (record ? { ...record, channel, status: record.status ?? SubscriberStatus.normal } : []))
    .filter(isActive);
}

function putIntoCache(channel: Channel, records: Subscriber[]): void {
  const present = activeUids(channel);
  const added = records.filter(({ uid }) => !present.has(uid));
  if (added.length === 0) return;
  const byUid = new Map([...cachedMembers(channel), ...added].map((member) => [member.uid, member]));
  publish(channel, [...byUid.values()]);
}

function dropFromCache(channel: Channel, uids: string[]): void {
  const removed = new Set(uids);
  const members = cachedMembers(channel);
  const kept = members.filter(({ uid }) => !removed.has(uid));
  if (kept.length < members.length) publish(channel, kept);
}

function publish(channel: Channel, members: Subscriber[]): void {
  setCurrentImChannelSubscribersCache(channel, members);
  notifyCurrentImSubscriberChangeListeners(channel);
}

async function refreshMemberCount(operation: string, channel: Channel): Promise<void> {
  await fetchCurrentImChannelInfo(channel).catch((failure) =>
    console.warn(`[${operation}] fetchChannelInfo failed`, failure),
  );
}
