import {
  getCurrentImChannelInfo,
  getPendingCurrentImChannelInfoFetches,
  notifyCurrentImChannelInfoListeners,
  setCurrentImChannelInfoCache,
} from '@/framework/im/currentImChannels';
import { isChannelInfoFetchResultCurrent } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import type { Channel, ChannelInfo } from '@/imClient/records';

/** `orgData` and `thread` are merged into what is cached; `thread` counts for threads only. */
export type SavedFields = Partial<Pick<ChannelInfo, 'title' | 'mute' | 'top' | 'orgData'>> & { thread?: JsonObject };

interface Patch {
  fields: SavedFields;
  /** Whether the session and space of the save still hold. */
  isCurrent(): boolean;
}

/** What was saved for each channel while fetches that could undo it are under way. */
const unconfirmed = new Map<string, Patch[]>();

/**
 * Shows in the cache what the service has just accepted. A fetch that left before the save brings the old state back,
 * so the patches are made again after each, in the order of their saves.
 */
export function patchSavedChannelInfo(channel: Channel, fields: SavedFields, isCurrent: () => boolean): void {
  if (!isCurrent()) return;
  const key = channel.getChannelKey();
  const fetches = getPendingCurrentImChannelInfoFetches(channel) ?? [];
  const patch = { fields, isCurrent };
  const patches = [...(unconfirmed.get(key) ?? []).filter((earlier) => earlier.isCurrent()), patch];
  const isLatest = () => unconfirmed.get(key) === patches;
  unconfirmed.set(key, patches);
  patchCache(channel, [patch]);

  const followers = fetches.map(async (fetched) => {
    await fetched.catch(() => undefined);
    if (isLatest() && isCurrent() && isChannelInfoFetchResultCurrent(fetched)) patchCache(channel, patches);
  });
  void Promise.all(followers).then(() => isLatest() && unconfirmed.delete(key));
}

function patchCache(channel: Channel, patches: Patch[]): void {
  const cached = getCurrentImChannelInfo(channel);
  if (!cached) return;
  const info = patches.reduce<ChannelInfo>(withFields, { ...cached, channel });
  setCurrentImChannelInfoCache(info);
  notifyCurrentImChannelInfoListeners(info);
}

function withFields(info: ChannelInfo, { fields: { thread, ...fields } }: Patch): ChannelInfo {
  const orgData = { ...info.orgData, ...fields.orgData };
  if (thread && info.channel.channelType === CHANNEL_TYPE_THREAD) {
    orgData.thread = { ...(isJsonObject(orgData.thread) && orgData.thread), ...thread };
  }
  return { ...info, ...fields, orgData };
}
