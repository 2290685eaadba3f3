/*
 * Adds choosing to the paged list of members: it narrows the list to those who may be removed,
 * groups them and keeps the ticks. Ticks are held by uid, apart from the listed records, so they
 * outlast a search or a reload. The base class calls in here when an answer has arrived or the
 * group has changed, and ticks of people who are gone are dropped then. A changed selection goes
 * to `onSelectionChange` first and to the view after that.
 */
import { getCurrentImChannelSubscribers } from '@/framework/im/currentImChannels';
import type { Channel, Subscriber } from '@/imClient/records';
import { isSuperGroup } from './memberFacts';
import { createChannelSettingMemberSearch } from './memberSearch';
import {
  buildMemberRemovalGroups,
  canRemoveChannelSettingSubscriber,
  isGroupExpanded,
  type RemovalGroup,
  type RemovalGroupId,
  type Viewer,
} from './removalRules';
import { SubscriberListVM } from './SubscriberListVM';

/**
 * The filter may leave pages nearly empty, and the base class then loads on by itself. This stops
 * it after page 5, or 250 records; further pages wait for the user.
 */
const MAX_AUTO_PAGES = 5;

export interface MemberRemovalOptions extends Viewer {
  channel: Channel;
  /** Shown until the service has answered. */
  initialSubscribers: readonly Subscriber[];
  /** In the order in which they were ticked. */
  onSelectionChange(members: Subscriber[]): void;
}

/** The members whom the viewer may remove, and those of them who are ticked. */
export class MemberRemovalVM extends SubscriberListVM {
  readonly #options: MemberRemovalOptions;
  /**
   * A Map keeps the order of insertion, which gives the order of ticking. Ticking somebody again
   * after unticking puts them last.
   */
  readonly #selection = new Map<string, Subscriber>();
  /**
   * Holds only groups that were opened or folded by hand; for others the rule gets undefined and
   * decides.
   */
  readonly #manualExpanded = new Map<RemovalGroupId, boolean>();
  #seed?: readonly Subscriber[];
  #removableInCache: Set<string>;

  constructor(options: MemberRemovalOptions) {
    // Uses the parameter, since `this` can't be touched before `super` has run.
    const filter = (member: Subscriber) => canRemoveChannelSettingSubscriber(options, member);
    const localSearch = createChannelSettingMemberSearch(options.initialSubscribers);
    super(options.channel, { filter, localSearch, maxAutoPages: MAX_AUTO_PAGES });
    this.#options = options;
    this.#seed = options.initialSubscribers;
    // Has to follow the assignment of `#options`, which `#removableOf` reads.
    this.#removableInCache = this.#removableOf(options.initialSubscribers);
  }

  get groups(): RemovalGroup[] {
    // A search bypasses the initial members, because `subscribers` then holds the matches.
    return buildMemberRemovalGroups(this.#options, (!this.searching && this.#seed) || this.subscribers);
  }

  isSelected(member: Subscriber): boolean {
    return this.#selection.has(member.uid);
  }

  toggle(member: Subscriber): void {
    // `delete` tells whether there was a tick to take away; if not, the member is ticked.
    if (!this.#selection.delete(member.uid)) this.#selection.set(member.uid, member);
    this.#reportSelection();
  }

  isExpanded(groupId: RemovalGroupId, groupCount: number): boolean {
    const manualExpanded = this.#manualExpanded.get(groupId);
    return isGroupExpanded({ groupId, manualExpanded, searching: this.searching, groupCount });
  }

  setExpanded(groupId: RemovalGroupId, expanded: boolean, afterRender?: () => void): void {
    this.#manualExpanded.set(groupId, expanded);
    this.notifyListener(afterRender);
  }

  override refreshCurrentSearch(): void {
    // Only somebody who was removable before and isn't now loses the tick. If A and B were in the
    // cache and only B is left, A is unticked, while C, ticked from a later page and in neither
    // set, stays.
    const before = this.#removableInCache;
    const now = this.#removableOf(getCurrentImChannelSubscribers(this.channel));
    this.#removableInCache = now;
    // Of a very large group, the cache holds one page, and now and then somebody more.
    if (!isSuperGroup(this.channel)) this.#deselect((uid) => before.has(uid) && !now.has(uid));
    super.refreshCurrentSearch();
  }

  /** Somebody who isn't listed may be on a later page, so only a complete list says who is gone. */
  protected override onSubscribersLoaded(): void {
    // The first answer replaces the initial members, even if it is incomplete or belongs to a
    // search.
    this.#seed = undefined;
    if (this.hasMore || this.searching) return;
    const listed = new Set(this.subscribers.map(({ uid }) => uid));
    this.#deselect((uid) => !listed.has(uid));
  }

  #removableOf(members: readonly Subscriber[]): Set<string> {
    const removable = members.filter((member) => canRemoveChannelSettingSubscriber(this.#options, member));
    return new Set(removable.map(({ uid }) => uid));
  }

  #deselect(isGone: (uid: string) => boolean): void {
    const gone = [...this.#selection.keys()].filter(isGone);
    for (const uid of gone) this.#selection.delete(uid);
    // Reports once for all who are gone, and not at all if nobody is.
    if (gone.length > 0) this.#reportSelection();
  }

  #reportSelection(): void {
    // A new array each time, so later ticks don't alter what the receiver holds.
    this.#options.onSelectionChange([...this.#selection.values()]);
    this.notifyListener();
  }
}
