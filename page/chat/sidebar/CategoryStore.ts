/*
 * Holds the category list of the current space and sends changes to `CategoryService`. Loading is
 * left to `SpaceLoad`, while `#change` waits for the service and then applies the change to the
 * data held by then. Only `sort` shows its result before the answer, and so it has to undo it on
 * failure.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { t } from '@/framework/text/i18n';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import type { SidebarCategory } from '@/im/sidebar/sidebarRecords';
import { CategoryService } from '@/im/sidebar/sidebarServices';
import { SpaceLoad } from './SpaceLoad';

type Categories = readonly SidebarCategory[];

/** The user's categories in the current space, in the service's order. A change rejects with its failure. */
export class CategoryStore extends SpaceLoad<Categories> {
  constructor(onChange: () => void) {
    super([], async (spaceId) => (await CategoryService.list(spaceId)) ?? [], onChange);
  }

  /** The list has it after the next load. */
  async create(name: string): Promise<SidebarCategory> {
    return CategoryService.create(currentSpaceId(), { name });
  }

  async rename(id: string, name: string): Promise<void> {
    await this.#change(CategoryService.update(currentSpaceId(), id, { name }), (categories) =>
      categories.map((category) => (category.category_id === id ? { ...category, name } : category)),
    );
  }

  async delete(id: string): Promise<void> {
    await this.#change(CategoryService.delete(currentSpaceId(), id), (categories) =>
      categories.filter(({ category_id }) => category_id !== id),
    );
  }

  /** Shows the order at once, or what was dropped would jump back until the answer. */
  async sort(ids: string[]): Promise<void> {
    // Comes before the first commit, so without a selected space it throws and the shown order
    // stays.
    const saved = CategoryService.sort(currentSpaceId(), { category_ids: ids });
    const before = this.data;
    // `toSorted` leaves the held list untouched. A category that `order` lacks has index -1 and
    // goes first: a, b, c ordered by b, a becomes c, b, a.
    const inOrder = (order: (string | null)[]) => (categories: Categories) =>
      categories.toSorted((a, b) => order.indexOf(a.category_id) - order.indexOf(b.category_id));
    const isCurrent = captureCurrentImConversationSyncContext();
    this.commit(inOrder(ids)(before));
    try {
      await this.#change(saved, inOrder(ids));
    } catch (failure) {
      // Restores the former order on the present data instead of putting `before` back, so a
      // rename or deletion made in the meantime is kept.
      if (isCurrent()) this.commit(inOrder(before.map(({ category_id }) => category_id))(this.data));
      throw failure;
    }
  }

  async #change(request: Promise<unknown>, apply: (categories: Categories) => Categories): Promise<void> {
    // Captured before the wait, so an answer that arrives after the context has changed is not
    // applied to another list.
    const isCurrent = captureCurrentImConversationSyncContext();
    await request;
    if (isCurrent()) this.commit(apply(this.data));
  }
}

/**
 * Its callers are async methods, so they reject with this error.
 */
function currentSpaceId(): string {
  if (!ZERuv.shared.currentSpaceId) throw new Error(t('base.categoryList.noSpaceSelected'));
  return ZERuv.shared.currentSpaceId;
}
