/** Subscriptions for rows: each hears only of the one channel or sender that it shows. */
import { CHANNEL_TYPE_PERSON, type ChannelRef, owningGroupOf } from '../channelIds';
import type { ImClient } from '../ImClient';
import type { Unsubscribe } from '../listeners';

export function watchImChannel(im: ImClient, channel: ChannelRef, listener: () => void): Unsubscribe {
  return im.channelManager.watchChannelInfo(channel, listener);
}

/** A sender is shown from two records: the person's own, and the member record in the channel's group. */
export function watchImSender(im: ImClient, channel: ChannelRef, uid: string, listener: () => void): Unsubscribe {
  const group = owningGroupOf(channel);
  const stopPerson = watchImChannel(im, { channelID: uid, channelType: CHANNEL_TYPE_PERSON }, listener);
  const stopMembers = group && im.channelManager.watchSubscribers(group, listener);
  return () => {
    stopPerson();
    stopMembers?.();
  };
}
