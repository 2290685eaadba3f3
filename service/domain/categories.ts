/*
 * Manages the categories of one follow list by changing the passed `FollowList` in place. The
 * order of the array is the `sort` that goes out. Renaming and deleting pass through
 * `getOwnCategory`, which refuses unknown ids and the default category, while sorting may move the
 * default one too.
 */
import type { Service } from '../service';
import { type Category, type FollowList, unfollow } from './followLists';
import { invalid, notFound, Refusal } from './Refusal';
import { ChannelType } from './rooms';
import { randomId } from './secrets';

const DEFAULT_NAME = 'Default';

export function getCategory(list: FollowList, id: string): Category {
  const category = list.categories.find((other) => other.id === id);
  if (!category) throw notFound('category');
  return category;
}

/** The first one brings the default category, which stays behind the user's own. */
export function createCategory(list: FollowList, name: string, id = randomId()): Category {
  // Rebuilds the order so that the default comes last, even if sorting had moved it: `[Default,
  // A]` plus `B` becomes `[A, B, Default]`.
  const own = list.categories.filter((other) => !other.isDefault);
  const fallback = list.categories.find((other) => other.isDefault) ?? newDefaultCategory();
  // Includes a default category that is not in the list yet, so `Default` is refused even as the
  // first name.
  checkNameIsFree([...own, fallback], name);
  const category = { id, name, isDefault: false };
  list.categories = [...own, category, fallback];
  return category;
}

export function renameCategory(list: FollowList, id: string, name: string): void {
  const category = getOwnCategory(list, id);
  // Without this condition, saving an unchanged name would clash with the category itself.
  if (name !== category.name) checkNameIsFree(list.categories, name);
  category.name = name;
}

export function deleteCategory(service: Service, list: FollowList, id: string): void {
  const category = getOwnCategory(list, id);
  // What is filed here is unfollowed, not moved to the default category.
  const filed = list.items.filter((item) => item.categoryId === id);
  unfollow(service, list, filed);
  list.categories = list.categories.filter((other) => other !== category);
}

export function sortCategories(list: FollowList, ids: string[]): void {
  // Equal length and every known id present together rule out duplicates and strangers: for `a, b,
  // c`, both `a, b, b` and `a, b, c, c` fail.
  const namesEachOnce = ids.length === list.categories.length && list.categories.every(({ id }) => ids.includes(id));
  if (!namesEachOnce) throw invalid('category_ids');
  list.categories = ids.map((id) => getCategory(list, id));
}

export function categoryRecord(list: FollowList, category: Category) {
  const groups = list.items.filter((item) => item.type === ChannelType.group && item.categoryId === category.id);
  return {
    category_id: category.id,
    name: category.name,
    sort: list.categories.indexOf(category),
    is_default: category.isDefault,
    groups: groups.map(({ id }) => ({ group_no: id })),
  };
}

function newDefaultCategory(): Category {
  return { id: randomId(), name: DEFAULT_NAME, isDefault: true };
}

function getOwnCategory(list: FollowList, id: string): Category {
  const category = getCategory(list, id);
  if (!category.isDefault) return category;
  throw new Refusal(400, 'err.server.category.default', '默认分组不能修改', 'The default category can’t be changed.');
}

function checkNameIsFree(categories: Category[], name: string): void {
  if (!categories.some((category) => category.name === name)) return;
  throw new Refusal(
    400,
    'err.server.category.name_taken',
    '分组名称已存在',
    'A category with this name already exists.',
  );
}
