import { fetchImChannelInfo, getImChannelInfo } from '@/imClient/cache/channelInfo';
import type { ImClient } from '@/imClient/ImClient';
import type { Channel } from '@/imClient/records';
import { captureCurrentImConversationSyncContext } from '../model/syncContext';
import { getImChannelDisplayName } from './channelName';

/** What still waits, by channel. */
const queues = new WeakMap<ImClient, Map<string, () => Promise<void>>>();

/**
 * For a channel that an outage has cost its name or may have outdated. One after another: hundreds are asked for at once,
 * and a line that has come back has much to do. After a failure the next list of chats comes back to it.
 */
export async function renewInTurn(im: ImClient, channel: Channel): Promise<void> {
  const isWanted = () =>
    im.channelManager.isOutdated(channel) || !getImChannelDisplayName(getImChannelInfo(im, channel));
  if (!isWanted()) return;
  const isCurrent = captureCurrentImConversationSyncContext();
  const renew = async () => {
    if (isCurrent() && isWanted()) await fetchImChannelInfo(im, channel, true).catch(() => undefined);
  };

  const key = channel.getChannelKey();
  const running = queues.get(im);
  if (running) {
    running.set(key, renew);
    return;
  }
  const queue = new Map([[key, renew]]);
  queues.set(im, queue);
  for (const [next, renewNext] of queue) {
    await renewNext();
    queue.delete(next);
  }
  queues.delete(im);
}
