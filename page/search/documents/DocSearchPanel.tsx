/*
 * Searches documents by keyword and lists the hits page by page. The panel wraps the data source
 * in a search function and hands it to a pager, whose state PagedResults and ResultList then
 * display.
 */
import { memo, useCallback } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import type { GlobalSearchDataSource } from '../service/dataSources';
import type { DocSearchHit } from '../service/searchRecords';
import { PagedResults } from '../workspace/PagedResults';
import { ResultList } from '../workspace/ResultList';
import { SEARCH_PAGE_SIZE, SearchPager } from '../workspace/SearchPager';
import { SearchEmpty } from '../workspace/SearchStates';
import { useSearchPagination } from '../workspace/useSearchPagination';
import { DocSearchResultItem } from './documentRows';

interface PanelProps {
  keyword: string;
  dataSource: GlobalSearchDataSource;
  isActive: boolean;
  onOpenDoc?(hit: DocSearchHit): void;
}

/**
 * Pager and list identify hits by the same id.
 */
const idOf = (hit: DocSearchHit) => hit.docId;

export const DocSearchPanel = memo(function DocSearchPanel(props: PanelProps) {
  const { dataSource, isActive, onOpenDoc } = props;
  const { t } = useI18n();
  // Trimmed before it is used, so an added blank at either end leaves the search function as it
  // was.
  const keyword = props.keyword.trim();
  // Kept stable between renders, because a new function stands for a new query. It changes with
  // the data source or the trimmed keyword.
  const search = useCallback(
    async (cursor?: string) => {
      const { items, nextCursor } = await dataSource.searchDocs({ keyword, cursor, pageSize: SEARCH_PAGE_SIZE });
      // The cursor alone tells whether there is more: a missing or empty one ends the list.
      return { items, nextCursor, hasMore: Boolean(nextCursor) };
    },
    [dataSource, keyword],
  );
  // Without a search function there is no query, which is the case for a hidden tab and for a
  // blank keyword.
  const pager = useSearchPagination(isActive && keyword ? search : undefined, () => new SearchPager(idOf));

  const texts = {
    loading: t('base.globalSearch.docs.loading'),
    failed: t('base.globalSearch.docs.searchFailed'),
    loadMore: t('base.globalSearch.docs.loadMore'),
  };
  const empty = (
    <SearchEmpty
      queryStarted={pager.queryStarted}
      emptyHint={t('base.globalSearch.docs.emptyHint')}
      noResultsHint={t('base.globalSearch.docs.noResults')}
    />
  );
  return (
    <PagedResults pager={pager} texts={texts} empty={empty} alwaysOfferMore>
      {(list) => (
        <ResultList {...list} label={t('base.globalSearch.tab.docs')} rows={pager.items} keyOf={idOf}>
          {(hit) => <DocSearchResultItem hit={hit} onOpen={onOpenDoc} />}
        </ResultList>
      )}
    </PagedResults>
  );
});
