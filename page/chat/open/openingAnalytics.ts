/*
 * Reports the opening of threads and of the botfather conversation to analytics. `trackPageOpened`
 * reads notes left on `ZERuv.shared` before the page opened and clears each one when it handles a
 * conversation of that kind, so a note affects one opening at most.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { parentGroupOf } from '@/im/model/quietChannels';
import {
  CHANNEL_TYPE_PERSON,
  CHANNEL_TYPE_THREAD,
  type ChannelRef,
  parseThreadChannelId,
  stripSpacePrefix,
} from '@/imClient/channelIds';

export function trackThreadOpened(groupNo: string, shortId: string): void {
  Zoz.shared.track('subchannel_opened', { channel_id: stripSpacePrefix(groupNo), subchannel_id: shortId });
}

/** Takes the notes that whoever opened the conversation has left for its page. */
export function trackPageOpened(channel: ChannelRef): void {
  const app = ZERuv.shared;
  const { channelID, channelType } = channel;
  if (channelType === CHANNEL_TYPE_THREAD) {
    const countedInPanel = app.pendingSubchannelOpenTracked === channelID;
    // Cleared also when it names another thread, or a stale note could later suppress the count
    // for that one.
    app.pendingSubchannelOpenTracked = undefined;
    const groupNo = parentGroupOf(channel)?.channelID;
    const shortId = parseThreadChannelId(channelID)?.shortId;
    // Without a parent group or a short ID nothing is tracked.
    if (!countedInPanel && groupNo && shortId) trackThreadOpened(groupNo, shortId);
  } else if (channelType === CHANNEL_TYPE_PERSON && /(^|_)botfather$/.test(channelID)) {
    Zoz.shared.track('botfather_opened', { source: app.pendingBotfatherOpenEntry || 'conversation' });
    app.pendingBotfatherOpenEntry = undefined;
  }
}
