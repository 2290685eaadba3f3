import { PackageOpen, RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { EndSentinel } from '@/framework/controls/EndSentinel';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { readErrorKey } from '../../client/marketFailure';
import { CardSkeletons } from '../../parts/CardSkeletons';
import { SearchBar } from '../../parts/SearchBar';
import { useLasting } from '../../parts/useLasting';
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
  const { items, step, status, error, total, hasMore } = vm.list;
  const isLoading = step === 'first' && (status === 'loading' || (status === 'idle' && total === undefined));
  const isSlow = useLasting(isLoading);
  const isEmpty = items.length === 0;

  if (isLoading && (isEmpty || (isSlow && vm.isOutdated)))
    return <CardSkeletons label={t('skillMarket.common.loading')} />;
  const retry = (
    <VZButton icon={<RefreshCw />} onClick={vm.retry}>
      {t('mcp.list.retry')}
    </VZButton>
  );
  if (status === 'failed' && step === 'first') {
    return <EmptyState error title={t('mcp.list.errorTitle')} description={t(readErrorKey(error))} action={retry} />;
  }
  if (isEmpty) return <EmptyState icon={<PackageOpen />} title={t('mcp.list.empty')} />;
  // While the list is read again, only its total tells whether it was whole.
  const isWhole = isLoading ? items.length === total : !hasMore;
  return (
    <>
      {children}
      <EndSentinel page={items} onReach={vm.loadMore} />
      {status === 'failed' ? (
        <div className="vz-market-page__more" role="alert">
          <span>{t(readErrorKey(error))}</span>
          {retry}
        </div>
      ) : (
        <p className="vz-market-page__more" role="status">
          {status === 'loading' && step === 'more' && <Spinner size="sm" />}
          {t(isWhole ? 'mcp.list.reachedEnd' : 'mcp.list.loadMore')}
        </p>
      )}
    </>
  );
}
