import type { SidebarCategory } from './sidebarRecords';

export type ShownCategory = SidebarCategory & { category_id: string };

/** The categories that the "Following" tab has a section for. What is filed under the default one shows nowhere. */
export function shownCategories(categories: readonly SidebarCategory[]): ShownCategory[] {
  return categories.filter((category): category is ShownCategory => !!category.category_id && !category.is_default);
}

/** Where to file a group when the user is not asked: the first category that shows, else the default one. */
export function categoryToFileUnder(categories: readonly SidebarCategory[]): string | undefined {
  const category = shownCategories(categories)[0] ?? categories.find(({ category_id }) => category_id);
  return category?.category_id ?? undefined;
}
