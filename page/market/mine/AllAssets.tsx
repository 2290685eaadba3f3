/*
 * Shows the user's assets of every kind in one table and opens what each row's actions ask for.
 * AllAssetsVM supplies the searched and paged list, and each asset becomes a row whose handlers
 * take one of three ways: a request for AssetDialogs, a question before deletion, or a publication
 * or withdrawal that ListingActions runs at once. All three ways end in reading the list again
 * through the view model's reload. One PageToast serves the row actions, the dialogs and the
 * deletion, so their notices appear in the same place.
 */
import { PackageOpen } from 'lucide-react';
import { useState } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { deleteSkill } from '../client/skillApi';
import { ConnectorIcon } from '../connectors/ConnectorIcon';
import { ExpertIcon } from '../experts/ExpertIcon';
import { DeleteDialog } from '../parts/DeleteDialog';
import { ListingActions } from '../parts/ListingActions';
import { MarketPage } from '../parts/MarketPage';
import { MineTable, type MineTableRow } from '../parts/MineTable';
import { ownPluginOf, toOwnRow } from '../parts/ownRows';
import { PagedBody } from '../parts/PagedBody';
import { PageToast } from '../parts/PageToast';
import { PluginIcon } from '../parts/PluginIcon';
import { SearchBar } from '../parts/SearchBar';
import { useSpaceChange } from '../parts/useSpaceChange';
import type { Skill } from '../records/skills';
import { rowTypeOf } from '../records/vocabulary';
import { AllAssetsVM } from './AllAssetsVM';
import { AssetDialogs, type AssetRequest } from './AssetDialogs';

/** The user's assets of every kind in one table. */
export function AllAssets() {
  const { t } = useI18n();
  const vm = useViewModel(() => new AllAssetsVM());
  // The lazy initializer makes one toast for the life of the component. A new one on each render
  // would differ from the one that the row actions were given.
  const [notices] = useState(() => new PageToast());
  // The reload of the view model is an arrow field, so it can be handed over without losing its
  // object.
  const actions = useViewModel(() => new ListingActions({ reload: vm.reload, notices }));
  const [request, setRequest] = useState<AssetRequest>();
  const [deleting, setDeleting] = useState<Skill>();
  // Both states hold an asset of the space that was left, so an open dialog would act on something
  // that the new list doesn't have.
  useSpaceChange(() => {
    setRequest(undefined);
    setDeleting(undefined);
  });

  function toRow(asset: Skill): MineTableRow {
    // An asset without a plugin type counts as a skill. The default covers undefined only.
    const { id, pluginType = 'skill', version, downloadCount, installCount } = asset;
    const type = rowTypeOf(pluginType);
    // The type set here replaces whatever the spread brings, while tracking keeps the service's
    // own plugin type. Skills show their downloads and the other kinds their installations.
    const plugin = {
      ...ownPluginOf(asset),
      type,
      trackItemType: pluginType,
      icon: <AssetIcon asset={asset} />,
      name: asset.displayName || asset.name,
      description: asset.description,
      downloads: type === 'skill' ? downloadCount : installCount,
    };
    // Each click makes a new request object, which lets the closing of an older dialog be told
    // from that of the present one by identity.
    const ask = (action: AssetRequest['action']) => () => setRequest({ action, asset });
    return toOwnRow(
      plugin,
      undefined,
      {
        onOpen: ask('detail'),
        onEdit: ask('edit'),
        onUpgrade: ask('upgrade'),
        onDelete: () => setDeleting(asset),
        onPublish: () => void actions.publish(id, version),
        // The review is what gets withdrawn. The asset's id only marks the row as busy meanwhile.
        onCancelReview: (openReview) => void actions.withdraw(id, openReview),
      },
      actions.isBusy(id),
    );
  }

  // Also runs when a deletion ends after the user has left: the notice is still shown, but the
  // view model then skips the reading.
  function tellAndReload(notice: string) {
    notices.show(notice);
    vm.reload();
  }

  // The empty text is that of a search while either a query is typed or the rows come from an
  // earlier one. After "x" is cleared, the query is empty but the list still belongs to "x", so
  // the text for having no assets waits for the new answer.
  return (
    <MarketPage
      head={<SearchBar value={vm.query} placeholder={t('mcp.mine.searchPlaceholder')} onChange={vm.setQuery} />}
    >
      <PagedBody
        list={vm.list}
        isOutdated={vm.isOutdated}
        skeleton={<Skeleton label={t('skillMarket.common.loading')} face={32} />}
        empty={
          <EmptyState
            icon={<PackageOpen />}
            title={t(vm.query || vm.isOutdated ? 'mcp.expert.empty' : 'mcp.mine.emptyAll')}
          />
        }
        onReachEnd={vm.loadMore}
        onRetry={vm.retry}
      >
        <MineTable rows={vm.list.items.map(toRow)} ariaLabel={t('mcp.mine.allAriaLabel')} />
      </PagedBody>
      {request && (
        <AssetDialogs
          key={`${request.action} ${request.asset.id}`}
          request={request}
          notices={notices}
          onStored={vm.reload}
          onDone={tellAndReload}
          // A deletion may end when the user has opened something else.
          onClose={() => setRequest((shown) => (shown === request ? undefined : shown))}
        />
      )}
      {deleting && (
        <DeleteDialog
          texts={{
            title: t('mcp.mine.deleteTitle'),
            question: t('mcp.mine.deleteHint', { values: { name: deleting.displayName || deleting.name } }),
            cancel: t('skillMarket.common.cancel'),
            confirm: t('skillMarket.plugin.actionDelete'),
            failed: t('skillMarket.review.actionFailed'),
          }}
          onDelete={() => deleteSkill(deleting.id)}
          onDeleted={() => tellAndReload(t('mcp.mine.deletedToast'))}
          onClose={() => setDeleting(undefined)}
        />
      )}
    </MarketPage>
  );
}

/**
 * Experts and squads share one icon component. A skill's icon gets the plain name, the others get
 * the display name unless that is empty.
 */
function AssetIcon({ asset: { id, name, displayName, iconUrl: icon, pluginType } }: { asset: Skill }) {
  const type = rowTypeOf(pluginType);
  if (type === 'skill') return <PluginIcon icon={icon} name={name} size={32} />;
  const asset = { id, name: displayName || name, icon };
  return type === 'connector' ? <ConnectorIcon connector={asset} size={32} /> : <ExpertIcon expert={asset} size={32} />;
}
