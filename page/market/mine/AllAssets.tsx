import { PackageOpen } from 'lucide-react';
import { useState } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Skeleton } from '@/framework/controls/Skeleton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { deleteSkill } from '../client/skillApi';
import { DeleteDialog } from '../parts/DeleteDialog';
import { ListingActions } from '../parts/ListingActions';
import { MarketPage } from '../parts/MarketPage';
import { MineTable, type MineTableRow } from '../parts/MineTable';
import { toOwnRow } from '../parts/ownRows';
import { PagedBody } from '../parts/PagedBody';
import { PageToast } from '../parts/PageToast';
import { PluginIcon } from '../parts/PluginIcon';
import { SearchBar } from '../parts/SearchBar';
import { useSpaceChange } from '../parts/useSpaceChange';
import type { Skill } from '../records/skills';
import { rowTypeOf } from '../records/vocabulary';
import { getAvatarText } from '../rules/avatars';
import { AllAssetsVM } from './AllAssetsVM';
import { AssetDialogs, type AssetRequest } from './AssetDialogs';

/** The user's assets of every kind in one table. */
export function AllAssets() {
  const { t } = useI18n();
  const vm = useViewModel(() => new AllAssetsVM());
  const [notices] = useState(() => new PageToast());
  const actions = useViewModel(() => new ListingActions({ reload: vm.reload, notices }));
  const [request, setRequest] = useState<AssetRequest>();
  const [deleting, setDeleting] = useState<Skill>();
  useSpaceChange(() => {
    setRequest(undefined);
    setDeleting(undefined);
  });

  function toRow(asset: Skill): MineTableRow {
    const { id, pluginType = 'skill', version, visibility, listingState, displayStatus, reviewId } = asset;
    const name = asset.displayName || asset.name;
    const type = rowTypeOf(pluginType);
    const plugin = {
      id,
      type,
      trackItemType: pluginType,
      icon: <AssetIcon asset={asset} />,
      name,
      description: asset.description,
      version,
      visibility,
      views: asset.viewCount,
      downloads: type === 'skill' ? asset.downloadCount : asset.installCount,
      listingState,
      displayStatus,
      reviewId,
    };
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
        onCancelReview: (openReview) => void actions.withdraw(id, openReview),
      },
      actions.isBusy(id),
    );
  }

  function tellAndReload(notice: string) {
    notices.show(notice);
    vm.reload();
  }

  return (
    <MarketPage
      head={<SearchBar value={vm.query} placeholder={t('mcp.mine.searchPlaceholder')} onChange={vm.setQuery} />}
    >
      <PagedBody
        list={vm.list}
        isOutdated={vm.isOutdated && vm.list.status === 'failed'}
        skeleton={<Skeleton label={t('skillMarket.common.loading')} face={32} />}
        empty={<EmptyState icon={<PackageOpen />} title={t(vm.query ? 'mcp.expert.empty' : 'mcp.mine.emptyAll')} />}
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
          onClose={() => setRequest(undefined)}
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

function AssetIcon({ asset: { id, name, displayName, iconUrl, pluginType = 'skill' } }: { asset: Skill }) {
  const type = rowTypeOf(pluginType);
  if (type === 'skill') return <PluginIcon icon={iconUrl} name={name} size={32} />;
  const letters = getAvatarText(displayName || name, 'M');
  return (
    <PluginIcon icon={iconUrl} name={name} colorKey={id} letters={letters} glyphs={type === 'connector'} size={32} />
  );
}
