/*
 * Gathers the information and members of one conversation from the shared caches and tells its
 * listeners when they change. Watchers and finished fetches both end in `refresh`, which reads the
 * caches again; the answer of a fetch isn't used directly. The constructor reads the caches too,
 * so that the first drawing can already have data. Mounting then subscribes and loads, and
 * unmounting ends both.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import {
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  getCurrentImChannelSubscribers,
  syncCurrentImChannelSubscribers,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { ConversationContext } from '@/framework/registry/slots';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { GroupRole, isGroupManagerOrOwner, SubscriberStatus } from '@/im/model/roles';
import { CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, owningGroupOf, stripSpacePrefix } from '@/imClient/channelIds';
import type { Unsubscribe } from '@/imClient/listeners';
import { Channel, type ChannelInfo, type Subscriber } from '@/imClient/records';
import type { ChannelSettingRouteData } from './routeData';

/** Follows the information and the members of one conversation, for its settings page and that page's sections. */
export class ChannelSettingVM extends ProviderListener implements ChannelSettingRouteData {
  readonly channel: Channel;
  /** A thread's group. */
  readonly parentChannel?: Channel;
  channelInfo?: ChannelInfo;
  subscribers: Subscriber[] = [];
  subscriberAll: Subscriber[] = [];
  subscriberOfMe?: Subscriber;
  conversationContext?: ConversationContext;
  /** Why the last fetch of the information failed; it may be empty. */
  loadFailure?: string;

  readonly #fetch = new LatestAnswer();
  #stops: Unsubscribe[] = [];

  constructor(channel: Channel) {
    super();
    this.channel = channel;
    // Stays undefined where there is no owning group, and the members are then looked up under the
    // channel itself.
    const parent = channel.channelType === CHANNEL_TYPE_THREAD ? owningGroupOf(channel) : undefined;
    this.parentChannel = parent && new Channel(parent.channelID, parent.channelType);
    this.#readCaches();
  }

  get isManagerOrCreatorOfMe(): boolean {
    return isGroupManagerOrOwner(this.subscriberOfMe?.role);
  }

  override didMount(): void {
    const { channel, parentChannel } = this;
    const { channelManager } = currentImRuntime();
    // The watchers are in place before the load starts, so that a change during it isn't missed.
    this.#stops = [
      channelManager.watchChannelInfo(channel, this.refresh),
      channelManager.watchSubscribers(parentChannel ?? channel, () => this.#onMembersChanged()),
      ...(parentChannel ? [channelManager.watchChannelInfo(parentChannel, this.refresh)] : []),
    ];
    void this.#load(false);
  }

  override didUnMount(): void {
    this.#fetch.drop();
    for (const stop of this.#stops) stop();
  }

  /**
   * An arrow function, because it is handed over bare as a callback and would lose `this` as a
   * plain method.
   */
  readonly refresh = (): void => {
    this.#readCaches();
    this.notifyListener();
  };

  /** The members too: others may have come, gone or changed their roles. */
  override renew(): void {
    const isPerson = this.channel.channelType === CHANNEL_TYPE_PERSON;
    // A direct chat has no member list to sync, as its peer comes from the information. If the
    // sync fails, the members known so far stay.
    if (!isPerson) syncCurrentImChannelSubscribers(this.parentChannel ?? this.channel).catch(() => undefined);
    void this.#load(true);
  }

  readonly retry = (): Promise<void> => this.#load(true);

  /** The service announces who came or went, but not the count in the group's information. */
  #onMembersChanged(): void {
    // Has to be read before `refresh` replaces the list. Going from 5 to 6 members fetches the
    // information again for its count, whereas going from 0 to 5 is taken for the first filling of
    // the list, and a mere change of role keeps the size. A thread is left out because these
    // members are its group's.
    const before = this.subscriberAll.length;
    this.refresh();
    const hasNewSize = before > 0 && before !== this.subscriberAll.length;
    if (hasNewSize && !this.parentChannel) void this.#load(false);
  }

  #load(insist: boolean): Promise<void> {
    // Clearing the failure and notifying before the fetch lets a page without information go back
    // from its failure to the skeleton.
    this.loadFailure = undefined;
    this.refresh();
    // Runs beside the main fetch without being awaited, and its failure never becomes
    // `loadFailure`.
    if (this.parentChannel) fetchCurrentImChannelInfo(this.parentChannel, insist).catch(() => undefined);
    return this.#fetch.run(
      () => fetchCurrentImChannelInfo(this.channel, insist),
      this.refresh,
      (failure) => {
        // `channelInfo` is left alone, so a page that already has information goes on showing it.
        this.loadFailure = extractErrorMsg(failure);
        this.notifyListener();
      },
    );
  }

  #readCaches(): void {
    const { channel, parentChannel } = this;
    // Others drop the cached record before they fetch it anew, which must not take the page and its drafts away.
    this.channelInfo = getCurrentImChannelInfo(channel) ?? this.channelInfo;
    // Depends on the information read just above, from which a direct chat's peer is built.
    this.subscriberAll =
      channel.channelType === CHANNEL_TYPE_PERSON
        ? peerOf(this.channelInfo)
        : getCurrentImChannelSubscribers(parentChannel ?? channel);
    this.subscribers = this.subscriberAll.filter(({ status }) => status === SubscriberStatus.normal);
    // Sought among all members and not only those of normal status, so the user's role is known
    // whatever their own status is.
    this.subscriberOfMe = this.subscriberAll.find(({ uid }) => uid === ZERuv.loginInfo.uid);
  }
}

function peerOf(info: ChannelInfo | undefined): Subscriber[] {
  if (!info) return [];
  const { channel, title } = info;
  const uid = stripSpacePrefix(channel.channelID);
  return [{ uid, name: title, channel, role: GroupRole.normal, status: SubscriberStatus.normal, orgData: {} }];
}
