import { fetchImChannelInfo, getImChannelInfo } from '@/imClient/cache/channelInfo';
import {
  getImChannelSubscribers,
  notifyImSubscriberChangeListeners,
  setImChannelSubscribersCache,
  syncImChannelSubscribers,
} from '@/imClient/cache/subscribers';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import { isRecent } from '@/imClient/clock';
import type { Unsubscribe } from '@/imClient/listeners';
import { Channel, type ChannelInfo, type Subscriber } from '@/imClient/records';
import type { ConversationHost } from './conversationHost';

const RESYNC_EVERY_MS = 5000;
/** Such a group is too large to sync; only its first members are loaded, and the user. */
const SUPER_GROUP_TYPE = 1;
const FIRST_PAGE = { limit: 100, page: 1 };

/** The members of the open conversation. Those of a thread are its group's; a person chat has none. */
export class Members {
  list: Subscriber[] = [];
  channelInfo?: ChannelInfo;
  readonly #host: ConversationHost;
  readonly #waiting = new Set<() => void>();
  #areKnown: boolean;
  #lastResyncAt = Number.NEGATIVE_INFINITY;
  #group?: Channel;
  #stopWatching?: Unsubscribe;
  /** Grows at each start and stop, so that the steps of an earlier run change nothing. */
  #run = 0;

  constructor(host: ConversationHost) {
    this.#host = host;
    this.#areKnown = host.channel.channelType === CHANNEL_TYPE_PERSON;
  }

  async start(): Promise<void> {
    const { channel, env } = this.#host;
    if (channel.channelType !== CHANNEL_TYPE_GROUP && channel.channelType !== CHANNEL_TYPE_THREAD) return;
    const run = ++this.#run;
    try {
      this.channelInfo = getImChannelInfo(env.im, channel) ?? (await fetchImChannelInfo(env.im, channel));
    } catch (failure) {
      console.error('[ConversationVM] fetchChannelInfo failed:', failure);
    }
    const group = run === this.#run ? this.#watchGroup() : undefined;
    const hasParentsMembers = channel.channelType === CHANNEL_TYPE_THREAD && this.list.length > 0;
    if (!group || (hasParentsMembers && !this.#isSuperGroup(group))) return;
    await this.#load(group).catch((failure) => console.warn('[ConversationVM] loading members failed', failure));
  }

  /** False while they are not known, and always in a group that is too large to know them all. */
  get areAllKnown(): boolean {
    return this.#areKnown && !(this.#group && this.#isSuperGroup(this.#group));
  }

  stop(): void {
    this.#run++;
    this.#stopWatching?.();
  }

  async resync(): Promise<void> {
    const now = this.#host.env.clock.now();
    if (isRecent(this.#lastResyncAt, RESYNC_EVERY_MS, now)) return;
    this.#lastResyncAt = now;
    const { channel, env } = this.#host;
    const run = this.#run;
    // Only its information tells whose members a thread has, and that may have failed to come.
    const isUnknown = channel.channelType === CHANNEL_TYPE_THREAD && !getImChannelInfo(env.im, channel);
    if (isUnknown) await fetchImChannelInfo(env.im, channel, true).catch(() => undefined);
    const group = run === this.#run ? this.#watchGroup() : undefined;
    if (!group) return;
    await this.#load(group).catch((failure) => console.warn('[ConversationVM] resyncSubscribers failed', failure));
  }

  /** Resolves when members are known, or after that long without them. */
  whenKnown(timeoutMs: number): Promise<void> {
    if (this.#areKnown) return Promise.resolve();
    return new Promise((resolve) => {
      const end = () => {
        cancel();
        this.#waiting.delete(end);
        resolve();
      };
      const cancel = this.#host.env.clock.after(timeoutMs, end);
      this.#waiting.add(end);
    });
  }

  /** Shows the cached members of the owning group from now on, and answers that group. */
  #watchGroup(): Channel | undefined {
    const { channel, env } = this.#host;
    const parentNo = (getImChannelInfo(env.im, channel) ?? this.channelInfo)?.orgData.parentGroupNo;
    const parent = channel.channelType === CHANNEL_TYPE_THREAD && parentNo && new Channel(parentNo, CHANNEL_TYPE_GROUP);
    const group = channel.channelType === CHANNEL_TYPE_GROUP ? channel : parent;
    if (!group) return undefined;
    this.#group = group;
    const show = () => this.#show(getImChannelSubscribers(env.im, group));
    this.#stopWatching?.();
    this.#stopWatching = env.im.channelManager.watchSubscribers(group, show);
    if (getImChannelSubscribers(env.im, group).length > 0) show();
    return group;
  }

  /** Either way the members arrive through the cache, where everybody else finds them too. */
  async #load(group: Channel): Promise<void> {
    const { im, uid, channelDataSource } = this.#host.env;
    if (!this.#isSuperGroup(group)) return syncImChannelSubscribers(im, group);
    const [first, own] = await Promise.all([
      channelDataSource.subscribers(group, FIRST_PAGE),
      // Without it, nobody after the first page would have a nickname or a role here.
      channelDataSource.subscriber(group, uid).catch(() => undefined),
    ]);
    const isMissing = own && !first.some((member) => member.uid === own.uid);
    setImChannelSubscribersCache(im, group, isMissing ? [...first, own] : first);
    notifyImSubscriberChangeListeners(im, group);
  }

  #isSuperGroup(group: Channel): boolean {
    return getImChannelInfo(this.#host.env.im, group)?.orgData.group_type === SUPER_GROUP_TYPE;
  }

  #show(members: Subscriber[]): void {
    this.list = members;
    this.#areKnown = true;
    for (const end of this.#waiting) end();
    this.#host.notify();
  }
}
