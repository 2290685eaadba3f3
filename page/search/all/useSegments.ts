/*
 * Turns one query into the first hits of each kind, all brought to the same shape. Contacts and
 * groups are cut from the classic search that is handed in; messages come from an overview and
 * files from a pager, both created here; documents and drive hits are fetched by one request each.
 */
import { useCallback } from 'react';
import { useListener, useViewModel } from '@/framework/viewModel/useViewModel';
import { ChatOverview, type ChatQuery } from '../chats/ChatOverview';
import { useChatQuery } from '../chats/useChatQuery';
import type { ClassicSearch } from '../classic/ClassicSearch';
import { driveQuery } from '../documents/DrivePager';
import { hasGlobalSearchCriteria } from '../global/filters/globalFilterRules';
import type { SearchFeatures } from '../global/tabRules';
import { MessagePager } from '../workspace/MessagePager';
import { useSearchPagination } from '../workspace/useSearchPagination';
import { TOP_RESULTS, type TopResults, useTopResults } from './useTopResults';

/** The first hits of every kind, by the tab that shows all of them. Each kind loads and fails by itself. */
export function useSegments(query: ChatQuery, classic: ClassicSearch, features: SearchFeatures) {
  const { keyword, filters, dataSource } = query;
  const words = keyword.trim();

  useListener(classic);
  // Hits that aren't current are withheld. The empty list looks the same as no hits, so whoever
  // draws it must ask `isCurrent` as well.
  const classicTop = <Hit>(hits: Hit[]): TopResults<Hit> => ({
    items: classic.isCurrent ? hits.slice(0, TOP_RESULTS) : [],
  });

  const overview = useViewModel(() => new ChatOverview());
  useChatQuery(overview, query, features.contentSearch);

  const searchesFiles = features.contentSearch && hasGlobalSearchCriteria('files', keyword, filters);
  const searchFiles = useCallback(
    () => dataSource.searchMessages({ tab: 'files', keyword, filters, limit: TOP_RESULTS }),
    [dataSource, keyword, filters],
  );
  const files = useSearchPagination(searchesFiles && searchFiles, () => new MessagePager(0));
  // Depends on the trimmed words: going from 'plan' to 'plan ' keeps the same function, and so
  // doesn't ask again.
  const fetchDocs = useCallback(
    (signal: AbortSignal) => dataSource.searchDocs({ keyword: words, pageSize: TOP_RESULTS, signal }),
    [dataSource, words],
  );
  const fetchDrive = useCallback(
    (signal: AbortSignal) => dataSource.searchDrive(driveQuery(words, 0, TOP_RESULTS), signal),
    [dataSource, words],
  );

  // The conditions for documents and drive go into the argument, since the hooks must be called in
  // every render. `false` means that nothing is asked, and it doesn't count as a failure.
  return {
    contacts: classicTop(classic.friends),
    groups: classicTop(classic.groups),
    messages: {
      items: overview.conversations.slice(0, TOP_RESULTS),
      loading: overview.status === 'loading',
      failed: overview.status === 'error',
      retry: overview.retry,
    },
    files: { items: files.items, loading: files.loading, failed: files.failed, retry: files.resume },
    docs: useTopResults(features.docs && words !== '' && fetchDocs),
    drive: useTopResults(features.drive && words !== '' && fetchDrive),
  };
}
