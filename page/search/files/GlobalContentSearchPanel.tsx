/*
 * Lists the search hits of one tab page by page, with a row component chosen by the tab. Data
 * source, tab, keyword and filters are bound into one search function, which the pager calls with
 * an optional cursor. The pager's items then fill the list, and its state decides with the
 * criteria what the empty view says. The criteria belong to the owner, which also gets the hit
 * that a row wants located.
 */
import { memo, useCallback } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ChatQuery } from '../chats/ChatOverview';
import { hasGlobalSearchCriteria } from '../global/filters/globalFilterRules';
import { tabLabelKey } from '../global/tabRules';
import { FileResultItem } from '../results/FileResultItem';
import { MixedResultItem } from '../results/MixedResultItem';
import { type GlobalSearchTab, type SearchItem, searchItemKey } from '../service/searchRecords';
import { MessagePager } from '../workspace/MessagePager';
import { PagedResults } from '../workspace/PagedResults';
import { ResultList } from '../workspace/ResultList';
import { SEARCH_PAGE_SIZE } from '../workspace/SearchPager';
import { SearchEmpty } from '../workspace/SearchStates';
import { useSearchPagination } from '../workspace/useSearchPagination';

interface PanelProps extends ChatQuery {
  tab: GlobalSearchTab;
  isActive: boolean;
  onLocateMessage(item: SearchItem): void;
}

/** The files, or the messages, of all conversations in one list. It lists them without a keyword too. */
export const GlobalContentSearchPanel = memo(function GlobalContentSearchPanel(props: PanelProps) {
  const { tab, keyword, filters, dataSource, isActive, onLocateMessage } = props;
  const { t } = useI18n();
  // Its identity stands for the criteria: it changes when one of them does. Without `useCallback`
  // every render would hand the pager another function.
  const search = useCallback(
    (cursor?: string) => dataSource.searchMessages({ tab, keyword, filters, cursor, limit: SEARCH_PAGE_SIZE }),
    [dataSource, tab, keyword, filters],
  );
  // An inactive panel passes no search, so a hidden tab has nothing to ask the service with.
  const pager = useSearchPagination(isActive ? search : undefined, () => new MessagePager());
  const Row = tab === 'files' ? FileResultItem : MixedResultItem;

  const empty = (
    <SearchEmpty
      queryStarted={pager.queryStarted && hasGlobalSearchCriteria(tab, keyword, filters)}
      emptyHint={t('base.globalSearch.files.emptyHint')}
      noResultsHint={t('base.globalSearch.files.noResults')}
    />
  );
  return (
    <PagedResults pager={pager} empty={empty}>
      {(list) => (
        <ResultList {...list} label={t(tabLabelKey(tab))} rows={pager.items} keyOf={searchItemKey} rowHeight={56}>
          {(item) => <Row item={item} keyword={keyword} getSender={dataSource.getSender} onLocate={onLocateMessage} />}
        </ResultList>
      )}
    </PagedResults>
  );
});
