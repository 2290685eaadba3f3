import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { CHANNEL_TYPE_PERSON, channelKeyOf, stripSpacePrefix } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import { patchSavedChannelInfo } from './savedChannelInfo';

interface Save {
  done: Promise<void>;
  isCurrent(): boolean;
}

/** The save that was started last for each channel, until it has settled. */
const pendingMuteSaves = new Map<string, Save>();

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
    if (isCurrent() && (await send()))
      patchSavedChannelInfo(channel, { mute, thread: { mute: Number(mute) } }, isCurrent);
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
