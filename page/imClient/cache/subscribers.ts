/** The way to cached group members. A member who was removed here stays hidden until the service has caught up. */
import { type ChannelRef, channelKeyOf, owningGroupOf } from '../channelIds';
import type { SubscriberChangeListener } from '../channelManager';
import type { ImClient } from '../ImClient';
import type { Unsubscribe } from '../listeners';
import type { Channel, Subscriber } from '../records';

export const LOCALLY_REMOVED_SUBSCRIBER_TTL_MS = 30_000;

/** Channel key → uid → the time until which the member is hidden. */
const locallyRemoved = new Map<string, Map<string, number>>();

export function getImChannelSubscribers(im: ImClient, channel: ChannelRef): Subscriber[] {
  return filterLocallyRemovedSubscribers(channel, getImChannelSubscribersCacheRaw(im, channel) ?? []);
}

export function getImChannelSubscriberOfMe(im: ImClient, channel: ChannelRef): Subscriber | undefined {
  return im.channelManager.getSubscriberOfMe(channel);
}

export function syncImChannelSubscribers(im: ImClient, channel: Channel): Promise<void> {
  return im.channelManager.syncSubscribers(channel);
}

export function getImSubscribeCacheMap(im: ImClient): Map<string, Subscriber[]> {
  return im.channelManager.subscribeCacheMap;
}

export function getImChannelSubscribersCacheRaw(im: ImClient, channel: ChannelRef): Subscriber[] | undefined {
  return im.channelManager.getSubscribers(channel);
}

/** Only to somebody who is no longer in it is a group empty. A thread has the members of its group. */
export function isShutOutOf(im: ImClient, channel: ChannelRef): boolean {
  const group = owningGroupOf(channel);
  return group !== undefined && getImChannelSubscribersCacheRaw(im, group)?.length === 0;
}

export function setImChannelSubscribersCache(im: ImClient, channel: ChannelRef, subscribers: Subscriber[]): void {
  getImSubscribeCacheMap(im).set(channelKeyOf(channel), subscribers);
}

export function addImSubscriberChangeListener(im: ImClient, listener: SubscriberChangeListener): Unsubscribe {
  return im.channelManager.addSubscriberChangeListener(listener);
}

export function notifyImSubscriberChangeListeners(im: ImClient, channel: Channel): void {
  im.channelManager.notifySubscriberChangeListeners(channel);
}

export function markImChannelSubscribersLocallyRemoved(channel: ChannelRef, uids: readonly string[]): void {
  const key = channelKeyOf(channel);
  const hidden = locallyRemoved.get(key) ?? new Map<string, number>();
  for (const uid of uids) if (uid) hidden.set(uid, Date.now() + LOCALLY_REMOVED_SUBSCRIBER_TTL_MS);
  if (hidden.size > 0) locallyRemoved.set(key, hidden);
}

export function clearImChannelSubscribersLocallyRemoved(channel: ChannelRef, uids: readonly string[]): void {
  const key = channelKeyOf(channel);
  const hidden = locallyRemoved.get(key);
  for (const uid of uids) hidden?.delete(uid);
  if (hidden?.size === 0) locallyRemoved.delete(key);
}

export function getImChannelLocallyRemovedSubscriberUids(channel: ChannelRef): string[] {
  const hidden = locallyRemoved.get(channelKeyOf(channel));
  if (!hidden) return [];
  const expired = [...hidden].filter(([, until]) => until <= Date.now()).map(([uid]) => uid);
  clearImChannelSubscribersLocallyRemoved(channel, expired);
  return [...hidden.keys()];
}

/** The given list itself when nobody in it is hidden, so that callers can compare by identity. */
function filterLocallyRemovedSubscribers<T extends { uid: string }>(channel: ChannelRef, subscribers: T[]): T[] {
  const hidden = new Set(getImChannelLocallyRemovedSubscriberUids(channel));
  if (hidden.size === 0) return subscribers;
  const shown = subscribers.filter(({ uid }) => !hidden.has(uid));
  return shown.length === subscribers.length ? subscribers : shown;
}
