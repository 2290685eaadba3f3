/**
 * The way to cached channel information. Beyond the cache it keeps a write revision and the pending fetches of
 * each channel, by which a slow fetcher and a local writer can tell who came last.
 */
import { type ChannelRef, channelKeyOf } from '../channelIds';
import type { ChannelInfoListener, ChannelManager } from '../channelManager';
import type { ImClient } from '../ImClient';
import type { Unsubscribe } from '../listeners';
import type { Channel, ChannelInfo, OrgData } from '../records';

interface Ledger {
  revisions: Map<string, number>;
  pending: Map<string, Set<Promise<unknown>>>;
}

const ledgers = new WeakMap<ChannelManager, Ledger>();
const guards = new WeakMap<Promise<unknown>, () => boolean>();

function ledgerOf(cache: ChannelManager): Ledger {
  const ledger = ledgers.get(cache) ?? { revisions: new Map(), pending: new Map() };
  ledgers.set(cache, ledger);
  return ledger;
}

function raiseRevision(im: ImClient, channel: ChannelRef): void {
  ledgerOf(im.channelManager).revisions.set(channelKeyOf(channel), getImChannelInfoRevision(im, channel) + 1);
}

/** From the cache only; never fetches. */
export function getImChannelInfo(im: ImClient, channel: ChannelRef): ChannelInfo | undefined {
  return im.channelManager.getChannelInfo(channel);
}

/** Asks every time. A caller that wants no second request looks at the pending fetches first. */
export function fetchImChannelInfo(im: ImClient, channel: Channel, insist?: boolean): Promise<ChannelInfo | undefined> {
  const fetched = im.channelManager
    .fetchChannelInfo(channel, insist)
    .then((info) => info ?? getImChannelInfo(im, channel));
  return trackChannelInfoFetchPromise(im.channelManager, channel, fetched);
}

export function trackChannelInfoFetchPromise<T>(
  cache: ChannelManager,
  channel: ChannelRef,
  promise: Promise<T>,
  isCurrent?: () => boolean,
): Promise<T> {
  const { pending } = ledgerOf(cache);
  const key = channelKeyOf(channel);
  pending.set(key, (pending.get(key) ?? new Set()).add(promise));
  if (isCurrent) guards.set(promise, isCurrent);
  const forget = () => {
    pending.get(key)?.delete(promise);
    if (pending.get(key)?.size === 0) pending.delete(key);
  };
  promise.then(forget, forget);
  return promise;
}

export function isChannelInfoFetchResultCurrent(promise: Promise<unknown>): boolean {
  return guards.get(promise)?.() ?? true;
}

export function getPendingImChannelInfoFetches(im: ImClient, channel: ChannelRef): Promise<unknown>[] | undefined {
  const fetches = ledgerOf(im.channelManager).pending.get(channelKeyOf(channel));
  return fetches && [...fetches];
}

/** Resolves once every fetch that is pending now has settled, one way or the other. */
export function getPendingImChannelInfoFetch(im: ImClient, channel: ChannelRef): Promise<void> | undefined {
  const fetches = getPendingImChannelInfoFetches(im, channel);
  return fetches && Promise.allSettled(fetches).then(() => undefined);
}

export function getImChannelInfoRevision(im: ImClient, channel: ChannelRef): number {
  return ledgerOf(im.channelManager).revisions.get(channelKeyOf(channel)) ?? 0;
}

export function setImChannelInfoCache(im: ImClient, info: ChannelInfo): void {
  raiseRevision(im, info.channel);
  im.channelManager.setChannelInfoForCache(info);
}

/** Counts as a write: the caller may have changed the record in place. */
export function notifyImChannelInfoListeners(im: ImClient, info: ChannelInfo): void {
  raiseRevision(im, info.channel);
  im.channelManager.notifyChannelInfoListeners(info);
}

export function deleteImChannelInfo(im: ImClient, channel: ChannelRef): void {
  raiseRevision(im, channel);
  im.channelManager.deleteChannelInfo(channel);
}

export function addImChannelInfoListener(im: ImClient, listener: ChannelInfoListener): Unsubscribe {
  return im.channelManager.addChannelInfoListener(listener);
}

/** Changes only the record: the caller writes the cache and notifies. */
export function patchImChannelInfoOrgData(info: ChannelInfo, fields: OrgData): ChannelInfo {
  info.orgData = { ...info.orgData, ...fields };
  return info;
}
