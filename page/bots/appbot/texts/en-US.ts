/*
 * Holds the English texts of the apps page under flat, dotted keys. `satisfies` checks them
 * against the type of the Chinese texts, which a type-only import supplies, so those texts aren't
 * loaded along.
 */
import type { Translation } from '@/framework/text/textTree';
import type zhCN from './zh-CN';

export default {
  'action.retry': 'Retry',
  'error.connectFailed': 'Unable to connect to this app. Please try again later.',
  'list.defaultDescription': 'App Bot',
  'menu.title': 'Apps',
  'page.searchPlaceholder': 'Search',
  'page.title': 'Apps',
  'section.platform': 'Platform apps',
  'section.space': 'Organization apps',
  'section.spaceWithName': 'Organization apps · {{name}}',
  'state.empty': 'No apps available',
  'state.loadFailed': 'Failed to load',
  'state.loading': 'Loading...',
  'state.noMatches': 'No matching apps found',
} satisfies Translation<typeof zhCN>;
