import { bus, subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { subscribePageActivation } from '@/framework/navigation/pageActivation';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import type { TextKey } from '@/framework/text/i18n';
import { parentGroupOf } from '@/im/model/quietChannels';
import { shownCategories } from '@/im/sidebar/shownCategories';
import { followKeyOf, type SidebarTarget } from '@/im/sidebar/sidebarRecords';
import { CategoryService, FollowService } from '@/im/sidebar/sidebarServices';
import { CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, type ChannelRef, channelKeyOf } from '@/imClient/channelIds';
import { attempt } from '../sidebar/attempt';
import { CategoryStore } from '../sidebar/CategoryStore';
import { FollowStore } from '../sidebar/FollowStore';
import { Folding } from './Folding';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** The user wants to follow it, and has no category yet in which it would show. */
    'vz:first-category-wanted': ChannelRef;
    /** In this window. The user's others hear `vz:outdated`. */
    'vz:follows-changed': undefined;
  }
}

interface Owner {
  onChange(): void;
  onGroupCreated(): unknown;
}

/** Files the conversation for whose sake a category is created. */
type FollowUp = (categoryId: string) => Promise<unknown>;
/** Sends a request, or joins the one that an earlier dialog has sent. */
export type Save = <Reply>(send: () => Promise<Reply>) => Promise<Reply>;

/** What the user follows, the categories, and every change to them. Each change ends with the service's own list. */
export class FollowVM {
  readonly list = new FollowStore(() => this.#onListChanged());
  readonly categories = new CategoryStore(() => this.#owner.onChange());
  folding = new Folding();
  /** Where the list was left. */
  scrollTop = 0;
  /** Present while the dialog for a new category is open. */
  creation?: { followUp?: FollowUp };

  readonly #owner: Owner;
  #soughtCategories = new Set<string>();
  #removals: (() => void)[] = [];

  constructor(owner: Owner) {
    this.#owner = owner;
  }

  get showsLoading(): boolean {
    return this.list.showsLoading || this.categories.showsLoading;
  }

  get failed(): boolean {
    return this.list.failed || this.categories.failed;
  }

  /** Begins anew, for the space and session of this moment. */
  start(): void {
    this.stop();
    this.folding = new Folding();
    this.scrollTop = 0;
    this.creation = undefined;
    this.#soughtCategories = new Set();
    this.list.start();
    this.categories.start();
    this.#removals = [
      subscribePageActivation('chat', () => this.reload({ silent: true })),
      subscribeBus('vz:first-category-wanted', (channel) =>
        this.askForCategory((categoryId) => this.followInto(channel, categoryId)),
      ),
    ];
  }

  stop(): void {
    for (const remove of this.#removals.splice(0)) remove();
    this.list.stop();
    this.categories.stop();
  }

  reload(options?: { silent: boolean }): void {
    void this.categories.reload(options);
    void this.list.reload(options);
  }

  toggleCategory(id: string): void {
    this.folding.toggleCategory(id);
    this.#owner.onChange();
  }

  readonly toggleThreads = (groupNo: string): void => {
    this.folding.toggleThreads(groupNo);
    this.#owner.onChange();
  };

  // Following

  /** Whether the tab shows it. What is followed may be filed nowhere, or under the default category, which has no section. */
  isListed(channel: ChannelRef): boolean {
    const key = followKeyOf(channel);
    const item = this.list.data.items.find((each) => followKeyOf(each) === key);
    // While the categories are unknown it may well be shown, and has to be offered to be unfollowed.
    if (!item || this.categories.failed || this.categories.showsLoading) return item !== undefined;
    // A thread without a section of its own stands under its group.
    const parent = parentGroupOf(channel);
    const isShown = shownCategories(this.categories.data).some(({ category_id }) => category_id === item.category_id);
    return isShown || (parent !== undefined && this.isListed(parent));
  }

  /** A thread takes its group along. */
  followInto(channel: ChannelRef, category_id: string): Promise<void> {
    const deed = ['base.chatSidebar.error.followFailed', channelKeyOf(channel)] as const;
    if (channel.channelType === CHANNEL_TYPE_PERSON) return this.#change(...deed, () => file(channel, category_id));
    const group = parentGroupOf(channel) ?? channel;
    return this.#change(
      ...deed,
      () => FollowService.refollowChannel({ group_no: group.channelID }),
      () => file(group, category_id),
      () => group !== channel && FollowService.followThread({ thread_channel_id: channel.channelID }),
    );
  }

  /** For a thread whose group is followed. */
  followThread(thread: ChannelRef): Promise<void> {
    return this.#change('base.chatSidebar.error.followFailed', channelKeyOf(thread), () =>
      FollowService.followThread({ thread_channel_id: thread.channelID }),
    );
  }

  moveTo(channel: ChannelRef, categoryId: string): Promise<void> {
    return this.#change('base.chatSidebar.error.moveFailed', channelKeyOf(channel), () => file(channel, categoryId));
  }

  unfollow(channel: ChannelRef): Promise<void> {
    const { channelID, channelType } = channel;
    return this.#change('base.chatSidebar.error.unfollowFailed', channelKeyOf(channel), () => {
      if (channelType === CHANNEL_TYPE_PERSON) return FollowService.unfollowDM(channelID);
      if (channelType === CHANNEL_TYPE_THREAD) return FollowService.unfollowThread(channelID);
      return FollowService.unfollowChannel({ group_no: channelID });
    });
  }

  /** When another device has changed the list in the meantime, the order is sent once more with the new version. */
  async sortItems(order: readonly SidebarTarget[]): Promise<void> {
    const { list } = this;
    const items = order.map((target, sort) => ({ ...target, sort }));
    const send = () => FollowService.sort({ items, version: list.data.version });
    let conflict = false;
    list.applyOptimisticSort(order);
    const saved = await attempt(
      'base.chatSidebar.error.sortFailed',
      'items',
      () =>
        send().catch((failure) => {
          conflict = extractErrorMsg(failure).includes('version conflict');
          if (!conflict) throw failure;
        }),
      () => conflict && list.reload(),
      () => {
        if (!conflict) return;
        list.applyOptimisticSort(order);
        return send();
      },
    );
    if (saved) list.bumpVersion();
    await list.reload();
  }

  // Categories

  askForCategory(followUp?: FollowUp): void {
    this.#setCreation({ followUp });
  }

  readonly cancelCreation = (): void => this.#setCreation(undefined);

  /** Rejects when the category could not be created. The dialog then stays, and with it what was to follow. */
  readonly createCategory = async (name: string, save: Save): Promise<void> => {
    const { creation } = this;
    const complain = beginDeed('base.createCategory.error.createFailed');
    const { category_id } = await save(() => this.categories.create(name)).catch((failure) => {
      // Another device may have taken the name, which the dialog can tell as soon as that is known.
      void this.categories.reload({ silent: true });
      if (this.creation !== creation) complain(failure);
      throw failure;
    });
    const followUp = this.creation === creation ? creation?.followUp : undefined;
    if (category_id && followUp) await followUp(category_id);
    else {
      void this.list.reload();
      // If the button that opened the dialog has gone, the focus goes to the new header, which must be there by then.
      await this.categories.reload();
    }
    if (this.creation === creation) this.#setCreation(undefined);
  };

  /** Answers whether the name was saved. */
  async renameCategory(id: string, name: string): Promise<boolean> {
    const saved = await attempt('base.chatSidebar.error.renameFailed', id, () => this.categories.rename(id, name));
    // Another device may have deleted the category.
    if (!saved) void this.categories.reload({ silent: true });
    return saved;
  }

  deleteCategory(id: string): Promise<void> {
    return this.#change('base.chatSidebar.error.deleteFailed', id, () => this.categories.delete(id));
  }

  async sortCategories(ids: string[]): Promise<void> {
    const saved = await attempt('base.chatSidebar.error.sortFailed', 'categories', () => this.categories.sort(ids));
    // Another device may have added one, which the order then fails to name.
    if (!saved) await this.categories.reload({ silent: true });
  }

  /** Nothing while no feature creates groups. */
  get startGroup(): ((defaultCategoryId?: string) => void) | undefined {
    if (!ZERuv.endpoints.isFilled('organizationalLayer')) return undefined;
    const onSuccess = () => {
      this.list.bumpVersion();
      this.reload();
      this.#owner.onGroupCreated();
    };
    return (defaultCategoryId) =>
      ZERuv.endpoints.organizationalLayer(undefined, { keepSidebarTab: true, defaultCategoryId, onSuccess });
  }

  async #change(failureText: TextKey, about: string, ...steps: (() => unknown)[]): Promise<void> {
    const done = await attempt(failureText, about, ...steps);
    if (done) {
      this.list.bumpVersion();
      // An open list of threads shows what is followed, too.
      bus.emit('vz:follows-changed');
    }
    // Also after a failure: the steps before it have changed something.
    this.reload({ silent: !done });
  }

  #setCreation(creation: FollowVM['creation']): void {
    this.creation = creation;
    this.#owner.onChange();
  }

  /** An item may name a category that was made on another device, and would show nowhere until that is known. */
  #onListChanged(): void {
    const known = new Set(this.categories.data.map(({ category_id }) => category_id));
    const unknown = this.list.data.items.flatMap(({ category_id: id }) =>
      id && !known.has(id) && !this.#soughtCategories.has(id) ? [id] : [],
    );
    if (unknown.length > 0 && !this.categories.isLoading) {
      for (const id of unknown) this.#soughtCategories.add(id);
      void this.categories.reload({ silent: true });
    }
    this.#owner.onChange();
  }
}

function file({ channelID, channelType }: ChannelRef, category_id: string): Promise<unknown> {
  return channelType === CHANNEL_TYPE_PERSON
    ? FollowService.followDM({ peer_uid: channelID, category_id })
    : CategoryService.moveGroupToCategory(channelID, { category_id });
}
