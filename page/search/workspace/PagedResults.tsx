import type { ReactNode } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { HeldResults } from './HeldResults';
import type { SearchPager } from './SearchPager';
import { ListFooter, SearchEmpty, SearchFailure, SearchLoading } from './SearchStates';

interface PagedResultsProps<Item> {
  pager: SearchPager<Item>;
  /** In the place of the usual ones. */
  texts?: { loading?: string; failed?: string; loadMore?: string; moreFailed?: string };
  empty?: ReactNode;
  /** Shows the button whenever there is more, and not only when the list doesn't go on by itself. */
  alwaysOfferMore?: boolean;
  /** Draws the list; what it is given is for a `ResultList`. */
  children(list: { rows: readonly Item[]; onNearEnd(): void; footer: ReactNode }): ReactNode;
}

/** Whatever a pager has to show: that it searches, has failed or has found nothing, or else its list. */
export function PagedResults<Item>(props: PagedResultsProps<Item>) {
  const { pager } = props;
  useListener(pager);
  return (
    <HeldResults loading={pager.loading} isEmpty={pager.items.length === 0}>
      <Results {...props} />
    </HeldResults>
  );
}

function Results<Item>({ pager, texts, empty, alwaysOfferMore, children }: PagedResultsProps<Item>) {
  const { t } = useI18n();
  const {
    loading = t('base.channelSearch.loading'),
    failed = t('base.channelSearch.searchFailed'),
    loadMore = t('base.channelSearch.loadMore'),
    moreFailed = failed,
  } = texts ?? {};

  if (pager.loading) return <SearchLoading label={loading} />;
  if (pager.failed) return <SearchFailure text={failed} onRetry={pager.resume} />;
  // A page without hits may still be followed by one that has some.
  if (pager.items.length === 0 && !pager.hasMore) return empty ?? <SearchEmpty queryStarted={pager.queryStarted} />;

  const offersMore = pager.paginationFailed || pager.autoPaginationPaused || (!!alwaysOfferMore && pager.hasMore);
  const footer = (
    <ListFooter
      loading={pager.loadingMore && loading}
      failure={pager.paginationFailed && moreFailed}
      more={offersMore && { label: loadMore, onClick: pager.resume }}
    />
  );
  return children({ rows: pager.items, onNearEnd: pager.loadNextPage, footer });
}
