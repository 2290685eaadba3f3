/*
 * Renders the page where users manage the experts or squads they own: a searchable, paged table
 * and the dialogs that its rows open. `ExpertsVM` supplies the items, `toRow` joins each with its
 * review state and its handlers, and `MineTable` shows them. A row action either sets `dialog`,
 * which mounts `OwnExpertDialogs`, or goes straight to `ListingActions`. Dialogs report back
 * through `vm.reload`, or through `tellAndReload` when there is a notice to show as well.
 */
import { PackageOpen, Upload } from 'lucide-react';
import { useState } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { ListingActions } from '../../parts/ListingActions';
import { MarketPage } from '../../parts/MarketPage';
import { MineTable, type MineTableRow } from '../../parts/MineTable';
import { ownPluginOf, toOwnRow } from '../../parts/ownRows';
import { PagedBody } from '../../parts/PagedBody';
import { PageToast } from '../../parts/PageToast';
import { useOwnReviews } from '../../parts/useOwnReviews';
import { useSpaceChange } from '../../parts/useSpaceChange';
import { ExpertIcon } from '../ExpertIcon';
import type { ExpertKind, ExpertListItem } from '../records';
import { ExpertSearch } from './ExpertSearch';
import { ExpertsVM } from './ExpertsVM';
import { ExpertBotPublishModal } from './expertDialogs';
import { type OwnExpertDialog, OwnExpertDialogs } from './OwnExpertDialogs';

const TEXTS = {
  agent: { list: 'mcp.expert.mineAgentsTitle', none: 'mcp.expert.mineAgentsEmpty', publish: 'mcp.expert.publishAgent' },
  squad: { list: 'mcp.expert.mineSquadsTitle', none: 'mcp.expert.mineSquadsEmpty', publish: 'mcp.expert.publish' },
} as const;

/** The user's own experts, or squads. Mount it anew for the other kind. */
export function MyExperts({ kind }: { kind: ExpertKind }) {
  const { t } = useI18n();
  // The model takes `kind` when it is constructed, whereas `TEXTS` and `toRow` read the current
  // prop. The two agree only while the kind stays the same for the life of the component.
  const vm = useViewModel(() => new ExpertsVM({ kind, mine: true }));
  const reviews = useOwnReviews(vm.list.items);
  // The state initializer keeps one toast object across renders. `ListingActions` gets the same
  // object that `tellAndReload` uses, so notices of both end up in one place.
  const [notices] = useState(() => new PageToast());
  const actions = useViewModel(() => new ListingActions({ reload: vm.reload, notices }));
  const [dialog, setDialog] = useState<OwnExpertDialog>();
  const [isPublishing, setPublishing] = useState(false);
  // An open dialog holds an item picked before the change, so both dialog states are cleared.
  useSpaceChange(() => {
    setDialog(undefined);
    setPublishing(false);
  });

  // Leaves `dialog` as it is, since closing goes through `onShow`.
  function tellAndReload(notice: string) {
    notices.show(notice);
    vm.reload();
  }

  function toRow(item: ExpertListItem): MineTableRow {
    const { id, version } = item;
    // The spread comes first so that the fields below it win. The kind 'agent' becomes the type
    // 'expert' here.
    const plugin = {
      ...ownPluginOf(item),
      type: kind === 'squad' ? ('squad' as const) : ('expert' as const),
      trackItemType: 'expert',
      icon: <ExpertIcon expert={item} size={32} />,
      description: item.summary,
    };
    // Returns a handler rather than acting at once: `open('edit')` gives a function that sets `{
    // kind: 'edit', item }` when it is called.
    const open = (opened: OwnExpertDialog['kind']) => () => setDialog({ kind: opened, item });
    return toOwnRow(
      plugin,
      reviews.stateByPlugin.get(id),
      {
        onOpen: open('detail'),
        onDelete: open('delete'),
        onEdit: open('edit'),
        onUpgrade: open('upgrade'),
        onPublish: () => void actions.publish(id, version),
        onCancelReview: (openReview) => void actions.withdraw(id, openReview),
      },
      actions.isBusy(id),
    );
  }

  const texts = TEXTS[kind];
  // `total` may be undefined, in which case the status text counts against 0.
  const { items, total = 0 } = vm.list;
  return (
    <MarketPage
      head={
        <>
          <ExpertSearch vm={vm} />
          <VZButton variant="primary" icon={<Upload />} onClick={() => setPublishing(true)}>
            {t(texts.publish)}
          </VZButton>
        </>
      }
    >
      <PagedBody
        list={vm.list}
        isOutdated={vm.isOutdated}
        skeleton={<Skeleton label={t('mcp.expert.loading')} face={32} />}
        empty={<EmptyState icon={<PackageOpen />} title={t(vm.isFiltered ? 'mcp.expert.empty' : texts.none)} />}
        status={t('mcp.expert.loadedCount', { values: { count: items.length, total } })}
        onReachEnd={vm.loadMore}
        onRetry={vm.retry}
      >
        <MineTable rows={items.map(toRow)} ariaLabel={t(texts.list)} />
      </PagedBody>
      {dialog && <OwnExpertDialogs dialog={dialog} onShow={setDialog} onStored={vm.reload} onDone={tellAndReload} />}
      {isPublishing && <ExpertBotPublishModal kind={kind} onClose={() => setPublishing(false)} />}
    </MarketPage>
  );
}
