import { useLayoutEffect } from 'react';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { PageSearch, SearchPager } from './SearchPager';

/**
 * A pager for the life of a view. Every new `search` function starts a new query, so memoise it; without one, as for
 * a panel that isn't shown, nothing is asked.
 */
export function useSearchPagination<Item>(
  search: PageSearch<Item> | false | undefined,
  create: () => SearchPager<Item>,
): SearchPager<Item> {
  const pager = useViewModel(create);
  // Before the paint, so that the old results are never seen under the new keyword.
  useLayoutEffect(() => {
    pager.start(search || undefined);
    return () => pager.stop();
  }, [pager, search]);
  return pager;
}
