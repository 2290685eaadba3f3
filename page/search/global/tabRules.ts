/**
 * Decides which tabs exist, how they are labelled, which show classic hits, and when changing tabs
 * clears the filters.
 */
export type GlobalTab = 'all' | 'contacts' | 'groups' | 'messages' | 'files' | 'docs' | 'drive';

/** What the service and the host allow. */
export interface SearchFeatures {
  contentSearch: boolean;
  docs: boolean;
  drive: boolean;
}

const FILTERED_TABS: GlobalTab[] = ['all', 'messages', 'files'];

/**
 * Within a channel the features don't matter. Elsewhere a feature that is off leaves false in the
 * list, which is filtered out.
 */
export function tabsOf({ docs, drive }: SearchFeatures, inChannel: boolean): GlobalTab[] {
  if (inChannel) return ['all', 'files'];
  const tabs: (GlobalTab | false)[] = [
    'all',
    'contacts',
    'groups',
    'messages',
    'files',
    docs && 'docs',
    drive && 'drive',
  ];
  return tabs.filter((tab) => tab !== false);
}

export function tabLabelKey(tab: GlobalTab, inChannel = false) {
  const name = tab === 'messages' || (inChannel && tab === 'all') ? 'chat' : tab;
  return `base.globalSearch.tab.${name}` as const;
}

/** Whether a tab shows what the classic search finds, so that its failure matters there. */
export function listsClassicHits(tab: GlobalTab, { contentSearch }: SearchFeatures): boolean {
  return tab === 'files' ? !contentSearch : tab === 'all' || tab === 'contacts' || tab === 'groups';
}

export function resetsFilters(from: GlobalTab, to: GlobalTab): boolean {
  // From 'contacts' to 'groups' nothing is reset; from 'all' to 'contacts' it is.
  return from !== to && (FILTERED_TABS.includes(from) || FILTERED_TABS.includes(to));
}
