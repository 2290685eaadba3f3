import { PackageOpen, RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { EndSentinel } from '@/framework/controls/EndSentinel';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { CardSkeletons } from '../parts/CardSkeletons';
import { SearchBar } from '../parts/SearchBar';
import { useLasting } from '../parts/useLasting';
import type { SkillsVM } from './SkillsVM';
import { SkillTagFilter } from './SkillTagFilter';

export function SkillSearch({ vm }: { vm: SkillsVM }) {
  const { t } = useI18n();
  return (
    <SearchBar
      value={vm.query}
      placeholder={t('skillMarket.filter.searchNameDescription')}
      onChange={vm.setQuery}
      filter={<SkillTagFilter selected={vm.tags} onChange={vm.setTags} />}
    />
  );
}

/** The list, or what stands in its place; and its end, which asks for the next page. */
export function SkillListBody({ vm, children }: { vm: SkillsVM; children: ReactNode }) {
  const { t } = useI18n();
  const isSlow = useLasting(vm.isLoading);
  const isEmpty = vm.skills.length === 0;
  if (vm.isLoading && (isSlow || isEmpty)) return <CardSkeletons label={t('skillMarket.list.loadingAriaLabel')} />;
  if (vm.error) {
    const retry = (
      <VZButton icon={<RefreshCw />} onClick={vm.refresh}>
        {t('skillMarket.list.retry')}
      </VZButton>
    );
    return <EmptyState error title={t('skillMarket.common.loadFailed')} description={vm.error} action={retry} />;
  }
  if (isEmpty) return <EmptyState icon={<PackageOpen />} title={t('skillMarket.list.empty')} />;
  return (
    <>
      {children}
      <EndSentinel page={vm.skills} onReach={vm.loadMore} />
      {vm.isLoadingMore && (
        <p className="vz-market-page__more" role="status">
          <Spinner size="sm" />
          {t('skillMarket.list.loadMore')}
        </p>
      )}
    </>
  );
}
