import {
  getCurrentImChannelInfo,
  getPendingCurrentImChannelInfoFetches,
  notifyCurrentImChannelInfoListeners,
  setCurrentImChannelInfoCache,
} from '@/framework/im/currentImChannels';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { isChannelInfoFetchResultCurrent } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, channelKeyOf, stripSpacePrefix } from '@/imClient/channelIds';
import { isJsonObject } from '@/imClient/frames';
import type { Channel } from '@/imClient/records';

interface Save {
  done: Promise<void>;
  isCurrent(): boolean;
}

/** The save that was started last for each channel, until it has settled. */
const pendingMuteSaves = new Map<string, Save>();
/** The patch that was made last for each channel, while fetches that could undo it are under way. */
const latestPatches = new Map<string, symbol>();

/**
 * Sends the saves of one channel one after another, so that the last click wins at the service too, and shows each in
 * the cache at once. `send` answers whether a request went out. A save whose session or space is gone sends nothing.
 */
export async function saveMute(channel: Channel, mute: boolean, send: () => Promise<boolean>): Promise<void> {
  const isCurrent = captureCurrentImConversationSyncContext();
  const key = queueKeyOf(channel);
  const previous = pendingMuteSaves.get(key);

  async function run(): Promise<void> {
    if (previous?.isCurrent()) await previous.done.catch(() => undefined);
    if (isCurrent() && (await send()) && isCurrent()) syncMuteCacheAfterSave(channel, mute, isCurrent);
  }

  const save = { done: run(), isCurrent };
  pendingMuteSaves.set(key, save);
  try {
    await save.done;
  } finally {
    if (pendingMuteSaves.get(key) === save) pendingMuteSaves.delete(key);
  }
}

/** A person is the same with and without the space prefix. */
function queueKeyOf({ channelID, channelType }: Channel): string {
  const isPerson = channelType === CHANNEL_TYPE_PERSON;
  return channelKeyOf({ channelID: isPerson ? stripSpacePrefix(channelID) : channelID, channelType });
}

/** A fetch that left before the save brings the old state back, so the patch is made again after each. */
function syncMuteCacheAfterSave(channel: Channel, mute: boolean, isCurrent: () => boolean): void {
  const key = channel.getChannelKey();
  const patch = Symbol();
  const isLatest = () => latestPatches.get(key) === patch;
  const fetches = getPendingCurrentImChannelInfoFetches(channel) ?? [];
  latestPatches.set(key, patch);
  patchMuteCache(channel, mute);

  const followers = fetches.map(async (fetched) => {
    await fetched.catch(() => undefined);
    if (isLatest() && isCurrent() && isChannelInfoFetchResultCurrent(fetched)) patchMuteCache(channel, mute);
  });
  void Promise.all(followers).then(() => isLatest() && latestPatches.delete(key));
}

function patchMuteCache(channel: Channel, mute: boolean): void {
  const cached = getCurrentImChannelInfo(channel);
  if (!cached) return;
  const info = { ...cached, channel, mute };
  if (channel.channelType === CHANNEL_TYPE_THREAD) {
    const { thread } = cached.orgData;
    info.orgData = { ...cached.orgData, thread: { ...(isJsonObject(thread) && thread), mute: Number(mute) } };
  }
  setCurrentImChannelInfoCache(info);
  notifyCurrentImChannelInfoListeners(info);
}
