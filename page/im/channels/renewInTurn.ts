import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { fetchImChannelInfo, getImChannelInfo } from '@/imClient/cache/channelInfo';
import type { ImClient } from '@/imClient/ImClient';
import type { Channel } from '@/imClient/records';
import { getImChannelDisplayName } from './channelName';

/** Those that still wait, by key. */
const queues = new WeakMap<ImClient, Map<string, Channel>>();

/**
 * For whoever shows a channel through an outage, which has cost it its name or may have outdated it. One after another:
 * hundreds of rows ask at once, and a line that has come back has much to do.
 */
export async function renewInTurn(channel: Channel): Promise<void> {
  const im = currentImRuntime();
  const isWanted = (each: Channel) =>
    im.channelManager.isOutdated(each) || !getImChannelDisplayName(getImChannelInfo(im, each));
  if (!isWanted(channel)) return;
  const key = channel.getChannelKey();
  const running = queues.get(im);
  if (running) {
    running.set(key, channel);
    return;
  }
  const queue = new Map([[key, channel]]);
  queues.set(im, queue);
  for (const [next, each] of queue) {
    if (isWanted(each)) await fetchImChannelInfo(im, each, true).catch(() => undefined);
    queue.delete(next);
  }
  queues.delete(im);
}
