/*
 * Connects a SkillsVM to the shared search bar and paged list, for the market page and the user's
 * own skills alike. Both parts read the model during render and hand its methods on as callbacks;
 * what the list contains is up to the caller.
 */
import { PackageOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { useI18n } from '@/framework/text/I18nProvider';
import { CardSkeletons } from '../parts/CardSkeletons';
import { PagedBody } from '../parts/PagedBody';
import { SearchBar } from '../parts/SearchBar';
import type { SkillsVM } from './SkillsVM';
import { SkillTagFilter } from './SkillTagFilter';

export function SkillSearch({ vm }: { vm: SkillsVM }) {
  const { t } = useI18n();
  // The field shows the text as typed, which runs ahead of the text the list was asked for.
  return (
    <SearchBar
      value={vm.query}
      placeholder={t('skillMarket.filter.searchNameDescription')}
      onChange={vm.setQuery}
      filter={<SkillTagFilter mine={vm.mine} selected={vm.tags} onChange={vm.setTags} />}
    />
  );
}

/** The list, or what stands in its place; and its end, which asks for the next page. */
export function SkillListBody({ vm, children }: { vm: SkillsVM; children: ReactNode }) {
  const { t } = useI18n();
  const { list } = vm;
  const isLoadingMore = list.status === 'loading' && list.step === 'more';
  // A failure counts as outdated too: when a further page fails, vm.isOutdated is still false.
  return (
    <PagedBody
      list={list}
      isOutdated={vm.isOutdated || list.status === 'failed'}
      skeleton={<CardSkeletons label={t('skillMarket.list.loadingAriaLabel')} />}
      empty={<EmptyState icon={<PackageOpen />} title={t('skillMarket.list.empty')} />}
      status={isLoadingMore ? t('skillMarket.list.loadMore') : undefined}
      onReachEnd={vm.loadMore}
      onRetry={vm.retry}
    >
      {children}
    </PagedBody>
  );
}
