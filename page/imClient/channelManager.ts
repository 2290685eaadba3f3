/*
 * Keeps channel information and member lists in two maps under the same channel key, and tells
 * others when they change. Fetches and syncs get their data from the provider's callbacks, store
 * it and then notify. Writing to or deleting from a cache directly notifies nobody, so such a
 * caller has to do that itself. General listeners hear of every channel, watchers of the one key
 * they asked for.
 */
import { type ChannelRef, channelKeyOf } from './channelIds';
import type { ImConfig } from './config';
import { KeyedListeners, Listeners, type Unsubscribe } from './listeners';
import type { Channel, ChannelInfo, Subscriber } from './records';
import { SerialRuns } from './serialRuns';

export type ChannelInfoListener = (info: ChannelInfo) => void;
export type SubscriberChangeListener = (channel: Channel) => void;

/** The caches of channel information and members. The application reaches them through `cache/`. */
export class ChannelManager {
  readonly #config: ImConfig;
  readonly #infos = new Map<string, ChannelInfo>();
  /**
   * Keys of the records that were cached at the last outage and haven't been written since.
   */
  #outdated = new Set<string>();
  readonly #infoListeners = new Listeners<[ChannelInfo]>();
  readonly #infoWatchers = new KeyedListeners();
  readonly #subscriberListeners = new Listeners<[Channel]>();
  readonly #subscriberWatchers = new KeyedListeners();
  readonly #subscriberSyncs = new SerialRuns();
  /**
   * Open to direct writes: `setImChannelSubscribersCache` puts its list here without a notice.
   */
  readonly subscribeCacheMap = new Map<string, Subscriber[]>();

  constructor(config: ImConfig) {
    this.#config = config;
  }

  getChannelInfo(channel: ChannelRef): ChannelInfo | undefined {
    return this.#infos.get(channelKeyOf(channel));
  }

  async fetchChannelInfo(channel: Channel, insist?: boolean): Promise<ChannelInfo | undefined> {
    // Without a callback or an answer the cache stays as it is; a rejection goes on to the caller.
    const answer = await this.#config.provider.channelInfoCallback?.(channel, insist);
    if (!answer) return undefined;
    // The service answers an id with a space prefix under the bare id, where the asker would never find it.
    const info = channel.isEqual(answer.channel) ? answer : { ...answer, channel };
    // Stored before the notice, so a listener that reads the cache finds the new record.
    this.setChannelInfoForCache(info);
    this.notifyChannelInfoListeners(info);
    return info;
  }

  setChannelInfoForCache(info: ChannelInfo): void {
    this.#infos.set(channelKeyOf(info.channel), info);
    this.#outdated.delete(channelKeyOf(info.channel));
  }

  /** The socket replays nothing, so what changed while it was down is not in the cache. */
  noteOutage(): void {
    // A channel that isn't cached now is not marked: it is missing, not outdated.
    this.#outdated = new Set(this.#infos.keys());
  }

  /** True when the record is from before the last outage. */
  isOutdated(channel: ChannelRef): boolean {
    return this.#outdated.has(channelKeyOf(channel));
  }

  deleteChannelInfo(channel: ChannelRef): void {
    this.#infos.delete(channelKeyOf(channel));
  }

  notifyChannelInfoListeners(info: ChannelInfo): void {
    this.#infoListeners.emit(info);
    this.#infoWatchers.emit(channelKeyOf(info.channel));
  }

  addChannelInfoListener(listener: ChannelInfoListener): Unsubscribe {
    return this.#infoListeners.add(listener);
  }

  watchChannelInfo(channel: ChannelRef, listener: () => void): Unsubscribe {
    return this.#infoWatchers.add(channelKeyOf(channel), listener);
  }

  getSubscribers(channel: ChannelRef): Subscriber[] | undefined {
    return this.subscribeCacheMap.get(channelKeyOf(channel));
  }

  getSubscriberOfMe(channel: ChannelRef): Subscriber | undefined {
    // `undefined` means either that no list is cached or that the user isn't in it.
    return this.getSubscribers(channel)?.find(({ uid }) => uid === this.#config.uid);
  }

  /** Always the whole list: nothing has to be merged, and the service's order stays. */
  syncSubscribers(channel: Channel): Promise<void> {
    const key = channelKeyOf(channel);
    // Runs for one channel don't overlap. Whoever asks during a run gets the result of a later
    // one, which can't miss a change made in the meantime.
    return this.#subscriberSyncs.run(key, async () => {
      const members = await this.#config.provider.syncSubscribersCallback?.(channel, 0);
      // No answer keeps the old list. An empty array is an answer and is stored, and `isShutOutOf`
      // then takes the user to be out of the group.
      if (!members) return;
      const present = members.filter((member) => !member.isDeleted);
      // Sets the channel on the provider's own records, without copying them.
      for (const member of present) member.channel = channel;
      this.subscribeCacheMap.set(key, present);
      this.notifySubscriberChangeListeners(channel);
    });
  }

  notifySubscriberChangeListeners(channel: Channel): void {
    this.#subscriberListeners.emit(channel);
    this.#subscriberWatchers.emit(channelKeyOf(channel));
  }

  addSubscriberChangeListener(listener: SubscriberChangeListener): Unsubscribe {
    return this.#subscriberListeners.add(listener);
  }

  watchSubscribers(channel: ChannelRef, listener: () => void): Unsubscribe {
    return this.#subscriberWatchers.add(channelKeyOf(channel), listener);
  }
}
