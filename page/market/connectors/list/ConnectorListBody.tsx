/*
 * Draws the search bar and the paged list of connectors from one `ConnectorsVM`. The search bar
 * passes keyword and tags to the view model, and the body shows the list that it holds. Reaching
 * the end or retrying goes back to the view model, so neither component has state of its own.
 */
import { PackageOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { useI18n } from '@/framework/text/I18nProvider';
import { CardSkeletons } from '../../parts/CardSkeletons';
import { PagedBody } from '../../parts/PagedBody';
import { SearchBar } from '../../parts/SearchBar';
import type { ConnectorsVM } from './ConnectorsVM';
import { ConnectorTagFilter } from './ConnectorTagFilter';

export function ConnectorSearch({ vm }: { vm: ConnectorsVM }) {
  const { t } = useI18n();
  return (
    <SearchBar
      value={vm.keyword}
      placeholder={t('mcp.list.searchPlaceholder')}
      onChange={vm.setKeyword}
      filter={<ConnectorTagFilter mine={vm.mine} selected={vm.tags} onChange={vm.setTags} />}
    />
  );
}

/** The list, or what stands in its place; and its end, which asks for the next page. */
export function ConnectorListBody({ vm, children }: { vm: ConnectorsVM; children: ReactNode }) {
  const { t } = useI18n();
  const { items, step, status, total, hasMore } = vm.list;
  // A failure of the first step marks the cards still on show as outdated; a failure further on
  // leaves that to `vm.isOutdated`.
  const isFirst = step === 'first';
  // While the list is read again, only its total tells whether it was whole.
  const isWhole = isFirst && status === 'loading' ? items.length === total : !hasMore;
  // While the first page loads again, 20 cards of a total of 20 still read as the end, and 20 of
  // 45 as more to come. Without cards there is no such line.
  return (
    <PagedBody
      list={vm.list}
      isOutdated={vm.isOutdated || (isFirst && status === 'failed')}
      skeleton={<CardSkeletons label={t('skillMarket.common.loading')} />}
      empty={<EmptyState icon={<PackageOpen />} title={t('mcp.list.empty')} />}
      failedTitle={t('mcp.list.errorTitle')}
      status={items.length > 0 ? t(isWhole ? 'mcp.list.reachedEnd' : 'mcp.list.loadMore') : undefined}
      onReachEnd={vm.loadMore}
      onRetry={vm.retry}
    >
      {children}
    </PagedBody>
  );
}
