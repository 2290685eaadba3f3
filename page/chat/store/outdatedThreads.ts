import { fetchImChannelInfo } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import type { ImClient } from '@/imClient/ImClient';
import type { ImConversation } from '@/imClient/records';

/**
 * Brings up to date what was cached of threads before an outage: a sync tells of people and groups, but not of a thread's
 * name, archiving or muting. One after another, since a line that has come back has much to do.
 */
export async function renewOutdatedThreads(
  im: ImClient,
  list: readonly ImConversation[],
  isCurrent: () => boolean,
): Promise<void> {
  for (const { channel } of list) {
    if (!isCurrent()) return;
    const isOutdated = channel.channelType === CHANNEL_TYPE_THREAD && im.channelManager.isOutdated(channel);
    // After a failure it stays outdated, and the next sync comes back to it.
    if (isOutdated) await fetchImChannelInfo(im, channel).catch(() => {});
  }
}
