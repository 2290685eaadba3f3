import { useLayoutEffect } from 'react';
import type { ChatQuery } from './ChatOverview';

/** Lets a search follow the inputs of its view, for as long as that is active. */
export function useChatQuery(
  searcher: { search(query: ChatQuery | undefined): void },
  { keyword, filters, dataSource }: ChatQuery,
  isActive: boolean,
): void {
  // Before the paint, so that the old results are never seen under the new keyword.
  useLayoutEffect(() => {
    if (!isActive) return;
    searcher.search({ keyword, filters, dataSource });
    return () => searcher.search(undefined);
  }, [searcher, keyword, filters, dataSource, isActive]);
}
