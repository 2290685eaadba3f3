/*
 * Answers the market's list queries: plugins, categories and tags. All three start from
 * pluginsFor, which applies the mode and the plugin type, so their counts and results cover the
 * same plugins for the same viewer. searchPlugins then narrows and sorts, and pageOfList cuts a
 * page out of a finished list, which is why the order has to be total before paging.
 */
import type { Fields } from '../http/Fields';
import { keywordIn, pageOf } from '../http/requestParts';
import { isOffered, isOwn, type Plugin, type PluginType, pluginsWhere, type Viewer } from './plugins';

const DEFAULT_PAGE_SIZE = 20;
const MAX_PAGE_SIZE = 100;

interface Category {
  id: string;
  type: PluginType;
  name: string;
  icon: string;
}

/**
 * The type is part of the id because names recur: "Development" becomes both "skill-development"
 * and "connector-development". Plugins refer to these ids, so renaming a category also cuts it off
 * from its plugins.
 */
const named =
  (type: PluginType) =>
  (name: string): Category => ({ id: `${type}-${name.toLowerCase()}`, type, name, icon: name.toLowerCase() });

export const CATEGORIES: Category[] = [
  ...['Development', 'Writing', 'Data', 'Design', 'Productivity', 'Research', 'Finance'].map(named('skill')),
  ...['Development', 'Data', 'Search', 'Design'].map(named('connector')),
  ...['Travel', 'Writing', 'Engineering'].map(named('expert')),
  ...['Projects', 'Research'].map(named('expert_team')),
];

/** What a list is made from: the caller's own plugins in every state, or all that the market offers them. */
function pluginsFor(viewer: Viewer, query: Fields): Plugin[] {
  const belongs = query.optionalText('mode') === 'mine' ? isOwn : isOffered;
  const type = query.optionalText('plugin_type');
  return pluginsWhere(viewer.service, (plugin) => (!type || plugin.type === type) && belongs(viewer, plugin));
}

/**
 * A download or an install weighs as much as ten views: 100 views, 3 downloads and 2 installs make
 * 150.
 */
const popularity = ({ views, downloads, installs }: Plugin) => views + 10 * (downloads + installs);
const byNumber = (score: (plugin: Plugin) => number) => (a: Plugin, b: Plugin) => score(b) - score(a);

/** Ties go by id, so that pages neither repeat nor skip one. */
const ORDERS: Partial<Record<string, (a: Plugin, b: Plugin) => number>> = {
  comprehensive: byNumber(popularity),
  downloads: byNumber(({ downloads }) => downloads),
  installs: byNumber(({ installs }) => installs),
};
/**
 * The times are compared as text, which puts them in order only while they share one format that
 * sorts by time.
 */
const newestFirst = (a: Plugin, b: Plugin) => compareTexts(b.updatedAt, a.updatedAt);

/**
 * Compares by code unit and not by language, so "Z" comes before "a". The result is the same on
 * every machine, whatever its locale.
 */
export function compareTexts(a: string, b: string): number {
  return Number(a > b) - Number(a < b);
}

export function searchPlugins(viewer: Viewer, query: Fields): Plugin[] {
  const isWanted = keywordIn(query, 'q');
  const tags = query.texts('tag');
  const categoryId = query.optionalText('category_id');
  // A missing or unknown sort falls back to the newest first.
  const order = ORDERS[query.optionalText('sort') ?? ''] ?? newestFirst;
  return pluginsFor(viewer, query)
    .filter((plugin) => !categoryId || plugin.categoryId === categoryId)
    .filter((plugin) => tags.every((tag) => plugin.tags.includes(tag)))
    .filter((plugin) => isWanted(searchTextOf(plugin)))
    .sort((a, b) => order(a, b) || compareTexts(a.id, b.id));
}

function searchTextOf({ name, manifestJson }: Plugin): string {
  return [name, manifestJson.name, manifestJson.description].join('\n');
}

export function listCategories(viewer: Viewer, query: Fields) {
  const offered = pluginsFor(viewer, query);
  const type = query.optionalText('plugin_type');
  // Categories without plugins stay in the list with a count of 0. sort_order is numbered after
  // the type filter, so the first connector category gets 1 although skills stand before it in
  // CATEGORIES.
  return CATEGORIES.filter((category) => !type || category.type === type).map(({ id, name, icon }, index) => ({
    category_id: id,
    name,
    icon_key: icon,
    sort_order: index + 1,
    plugin_count: offered.filter((plugin) => plugin.categoryId === id).length,
  }));
}

export function listTags(viewer: Viewer, query: Fields) {
  const isWanted = keywordIn(query, 'q');
  const counts = new Map<string, number>();
  for (const tag of pluginsFor(viewer, query).flatMap(({ tags }) => tags))
    if (isWanted(tag)) counts.set(tag, (counts.get(tag) ?? 0) + 1);
  return [...counts]
    .map(([name, count]) => ({ name, count }))
    .sort((a, b) => b.count - a.count || compareTexts(a.name, b.name))
    .slice(0, query.optionalCount('limit') || MAX_PAGE_SIZE);
}

/** The part of a list that the query asks for, as the market answers lists. */
export function pageOfList<Item>(items: Item[], query: Fields, toRecord: (item: Item) => unknown) {
  const { list, page, limit, total } = pageOf(items, query, DEFAULT_PAGE_SIZE, MAX_PAGE_SIZE);
  return { data: list.map(toRecord), pagination: { page, page_size: limit, total } };
}
