/*
 * Shows the experts or squads of the market as a grid of cards, under tabs for the kind, a search,
 * category chips and sort buttons. One ExpertsVM holds the list and all filters; the parts of the
 * page read from it and hand what the user does straight to its methods. The page itself keeps
 * only which dialog is open and for which item. A remote switch decides whether anything of Skein
 * is offered or fetched.
 */
import { CircleQuestionMark, PackageOpen } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { useRemoteConfig } from '@/framework/config/useRemoteConfig';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { Tabs } from '@/framework/controls/Tabs';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { CardSkeletons } from '../../parts/CardSkeletons';
import { CategoryChips } from '../../parts/CategoryChips';
import { MarketPage } from '../../parts/MarketPage';
import { PagedBody } from '../../parts/PagedBody';
import { SortButtons } from '../../parts/SortButtons';
import { useSpaceChange } from '../../parts/useSpaceChange';
import { ExpertCard } from '../ExpertCard';
import type { ExpertListItem } from '../records';
import { prefetchSkeinTargets } from '../skein';
import { categoryChips } from './categoryChips';
import { ExpertSearch } from './ExpertSearch';
import { ExpertsVM } from './ExpertsVM';
import { ExpertAddToSkeinModal, ExpertDetailModal } from './expertDialogs';

/**
 * One state for both dialogs, so at most one of them is open, and it always has its item.
 */
type Dialog = { kind: 'detail' | 'install'; item: ExpertListItem };

/** The experts of the market, or its squads, as cards. */
export function ExpertMarketListPage() {
  const { t } = useI18n();
  const vm = useViewModel(() => new ExpertsVM());
  const hasSkein = useRemoteConfig((config) => config.pmskeinOn);
  const [dialog, setDialog] = useState<Dialog>();
  // Both openers stay the same function between renders, so a card that compares its props isn't
  // rendered again for them. They need no dependencies, as setDialog never changes.
  const openDetail = useCallback((item: ExpertListItem) => setDialog({ kind: 'detail', item }), []);
  const openInstall = useCallback((item: ExpertListItem) => setDialog({ kind: 'install', item }), []);
  const close = () => setDialog(undefined);
  // Asks for the places to install to before anyone opens the dialog; nothing waits for the
  // answer. It runs again if the switch is turned on while the page is open.
  useEffect(() => {
    if (hasSkein) void prefetchSkeinTargets();
  }, [hasSkein]);
  // An open dialog shows an item of the space just left, and the targets fetched ahead were that
  // space's too. The list needs nothing here, as ExpertsVM listens for the change itself.
  useSpaceChange(() => {
    close();
    if (hasSkein) void prefetchSkeinTargets();
  });

  // Until the list knows a total, the status counts with 0.
  const { items, total = 0 } = vm.list;
  return (
    <MarketPage
      title={t('mcp.sidebar.experts')}
      heading={<KindTabs vm={vm} />}
      head={
        <>
          {hasSkein && <IconButton icon={<CircleQuestionMark />} label={t('mcp.expert.skeinIntro')} />}
          <ExpertSearch vm={vm} />
        </>
      }
      toolbar={<Toolbar vm={vm} />}
    >
      <PagedBody
        list={vm.list}
        isOutdated={vm.isOutdated}
        skeleton={<CardSkeletons label={t('mcp.expert.loading')} />}
        empty={<NothingFound vm={vm} />}
        status={t('mcp.expert.loadedCount', { values: { count: items.length, total } })}
        onReachEnd={vm.loadMore}
        onRetry={vm.retry}
      >
        <div className="vz-market-grid">
          {items.map((item) => (
            <ExpertCard
              key={item.id}
              item={item}
              onOpen={openDetail}
              onAddToSkein={hasSkein ? openInstall : undefined}
            />
          ))}
        </div>
      </PagedBody>
      {dialog?.kind === 'detail' && <ExpertDetailModal item={dialog.item} onClose={close} />}
      {dialog?.kind === 'install' && <ExpertAddToSkeinModal item={dialog.item} onClose={close} />}
    </MarketPage>
  );
}

/**
 * Choosing the tab that is already open does nothing. Another one drops the category and the tags
 * but keeps the words. The methods of vm can be passed without a wrapper, here and below, because
 * they are arrow functions in fields and keep their this; an ordinary method would lose it.
 */
function KindTabs({ vm }: { vm: ExpertsVM }) {
  const { t } = useI18n();
  return (
    <Tabs
      ariaLabel={t('mcp.expert.navAriaLabel')}
      tabs={[
        { value: 'agent', label: t('mcp.expert.typeAgent') },
        { value: 'squad', label: t('mcp.expert.typeSquad') },
      ]}
      value={vm.kind}
      onSelect={vm.showKind}
    />
  );
}

/**
 * A chosen category is known by its name and not by the service's id, so onChange has to hand a
 * name to setCategory.
 */
function Toolbar({ vm }: { vm: ExpertsVM }) {
  const { t } = useI18n();
  return (
    <>
      <CategoryChips
        ariaLabel={t('mcp.create.category')}
        categories={categoryChips(vm)}
        activeId={vm.category}
        onChange={vm.setCategory}
      />
      <SortButtons
        ariaLabel={t('mcp.expert.sortAriaLabel')}
        options={[
          { value: 'comprehensive', label: t('mcp.expert.sortComprehensive') },
          { value: 'latest', label: t('mcp.expert.sortLatest') },
          { value: 'installs', label: t('mcp.expert.sortHottest') },
        ]}
        value={vm.sort}
        onChange={vm.setSort}
      />
    </>
  );
}

/**
 * The button appears only when words, a category or tags narrow the search. The sort order isn't
 * counted, as it can't empty a list, and resetting leaves it and the kind as they are.
 */
function NothingFound({ vm }: { vm: ExpertsVM }) {
  const { t } = useI18n();
  return (
    <EmptyState
      icon={<PackageOpen />}
      title={t('mcp.expert.empty')}
      description={t('mcp.expert.emptyHint')}
      action={
        vm.isFiltered && (
          <VZButton variant="primary" onClick={vm.resetFilters}>
            {t('mcp.expert.resetFilters')}
          </VZButton>
        )
      }
    />
  );
}
