import { type BusEvents, subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { throttle } from '@/framework/timing/throttle';
import { parentGroupOf } from '@/im/model/quietChannels';
import { followKeyOf, type SidebarItem, type SidebarTarget } from '@/im/sidebar/sidebarRecords';
import { FollowService, SidebarService } from '@/im/sidebar/sidebarServices';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD, type ChannelRef } from '@/imClient/channelIds';
import type { Unsubscribe } from '@/imClient/listeners';
import { ConversationAction } from '@/imClient/records';
import { SpaceLoad } from './SpaceLoad';

const CATCH_UP_PAUSE_MS = 1000;
/** The service follows a new thread for those who follow its group, but takes its time. All count from the start. */
const THREAD_SIDEBAR_RELOAD_DELAYS_MS = [300, 1000, 2000];
/** One that the user has unfollowed never turns up, and each of its messages would ask for it. */
const SAME_THREAD_PAUSE_MS = 60_000;

interface FollowList {
  items: readonly SidebarItem[];
  version: number;
}

async function requestFollowList(): Promise<FollowList> {
  const answer = await SidebarService.sync({ tab: 'follow', device_uuid: ZERuv.shared.deviceId });
  return { items: answer?.items ?? [], version: answer?.follow_version ?? 0 };
}

/** What the user follows in the current space. */
export class FollowStore extends SpaceLoad<FollowList> {
  /** The timers of each thread that is expected to turn up. */
  readonly #awaitedThreads = new Map<string, ReturnType<typeof setTimeout>[]>();
  #removals: Unsubscribe[] = [];

  constructor(onChange: () => void) {
    super({ items: [], version: 0 }, requestFollowList, onChange);
  }

  isFollowed(channel: ChannelRef): boolean {
    const key = followKeyOf(channel);
    return this.data.items.some((item) => followKeyOf(item) === key);
  }

  override start(): void {
    super.start();
    const catchUp = () => void this.reload({ silent: true });
    // Each message that is read in the open chat asks for it.
    const catchUpSoon = throttle(catchUp, CATCH_UP_PAUSE_MS);
    this.#removals = [
      catchUpSoon.cancel,
      subscribeBus('sidebar-reload', catchUpSoon),
      subscribeBus('vz:thread-deleted', catchUp),
      subscribeBus('vz:thread-created', (created) => this.#onThreadCreated(created)),
      subscribeBus('sidebar-unread-updated', (update) => this.#patchUnread(update)),
      currentImRuntime().conversationManager.addConversationListener(({ channel }, action) => {
        const isRemoved = action === ConversationAction.remove;
        const parent = parentGroupOf(channel);
        // Hidden, left or deleted, perhaps in another window. The row would go on with what the last load said.
        if (isRemoved && this.isFollowed(channel)) catchUpSoon();
        if (!isRemoved && parent && this.isFollowed(parent)) this.#awaitThread(channel);
      }),
    ];
  }

  override stop(): void {
    super.stop();
    for (const remove of this.#removals.splice(0)) remove();
    for (const timer of [...this.#awaitedThreads.values()].flat()) clearTimeout(timer);
    this.#awaitedThreads.clear();
  }

  /** The service raises its version with each change, and refuses an order that names an older one. */
  bumpVersion(): void {
    this.data = { ...this.data, version: this.data.version + 1 };
  }

  applyOptimisticSort(order: readonly SidebarTarget[]): void {
    const places = new Map(order.map((target, index) => [followKeyOf(target), index + 1]));
    const items = this.data.items.map((item) => ({
      ...item,
      follow_sort: places.get(followKeyOf(item)) ?? item.follow_sort,
    }));
    this.commit({ ...this.data, items });
  }

  #patchUnread({ channelId, channelType, unread }: BusEvents['sidebar-unread-updated']): void {
    this.patch({
      ...this.data,
      items: this.data.items.map((item) =>
        item.channel_id === channelId && item.channel_type === channelType
          ? { ...item, unread: Math.max(0, unread) }
          : item,
      ),
    });
  }

  #onThreadCreated({ groupNo, threadChannelId }: BusEvents['vz:thread-created']): void {
    const thread = { channelID: threadChannelId, channelType: CHANNEL_TYPE_THREAD };
    if (this.isFollowed({ channelID: groupNo, channelType: CHANNEL_TYPE_GROUP }) && !this.isFollowed(thread)) {
      FollowService.followThread({ thread_channel_id: threadChannelId }).then(
        () => this.reload({ silent: true }),
        (error) => console.warn('[follow] a new thread could not be followed', error),
      );
    }
    this.#awaitThread(thread);
  }

  #awaitThread(thread: ChannelRef): void {
    const { channelID } = thread;
    if (this.#awaitedThreads.has(channelID) || this.isFollowed(thread)) return;
    const timers = THREAD_SIDEBAR_RELOAD_DELAYS_MS.map((delay) =>
      setTimeout(() => !this.isFollowed(thread) && this.reload({ silent: true }), delay),
    );
    const forget = setTimeout(() => this.#awaitedThreads.delete(channelID), SAME_THREAD_PAUSE_MS);
    this.#awaitedThreads.set(channelID, [...timers, forget]);
  }
}
