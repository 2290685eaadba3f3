import { Bot, SquarePen } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { readErrorKey } from '../../client/marketFailure';
import { ReviewRequests } from '../../client/ReviewRequests';
import { ListingActions } from '../../parts/ListingActions';
import { MarketPage } from '../../parts/MarketPage';
import { MineTable, type MineTableRow } from '../../parts/MineTable';
import { toOwnRow } from '../../parts/ownRows';
import { PageToast } from '../../parts/PageToast';
import { PublishMenu } from '../../parts/PublishMenu';
import { useSpaceChange } from '../../parts/useSpaceChange';
import { resolveReviewRowState } from '../../rules/rowActions';
import { ConnectorIcon } from '../ConnectorIcon';
import { fetchMcpDetail } from '../connectorApi';
import { McpDeleteConfirmModal } from '../McpDeleteConfirmModal';
import type { McpDetail, McpListItem } from '../records';
import { ConnectorListBody, ConnectorSearch } from './ConnectorListBody';
import { ConnectorsVM } from './ConnectorsVM';
import { McpBotPublishModal, McpCreateModal, McpDetailModal } from './connectorDialogs';

type Dialog =
  | { kind: 'detail' | 'delete'; item: McpListItem }
  | { kind: 'form'; editing?: McpDetail; reviewMode?: boolean }
  | { kind: 'botPublish' };

/** The user's own connectors. */
export function MyConnectors() {
  const { t } = useI18n();
  const vm = useViewModel(() => new ConnectorsVM({ mine: true }));
  const reviews = useViewModel(() => ReviewRequests.ofUser());
  const [notices] = useState(() => new PageToast());
  const actions = useViewModel(() => new ListingActions({ reload: vm.reload, notices }));
  const [latestForm] = useState(() => new LatestAnswer());
  const [dialog, setDialog] = useState<Dialog>();
  useEffect(() => () => latestForm.drop(), [latestForm]);
  useSpaceChange(() => show(undefined));

  /** A form that is still being fetched gives way, or it would cover what is open by then. */
  function show(next: Dialog | undefined) {
    latestForm.drop();
    setDialog(next);
  }
  const close = () => show(undefined);

  function openForm({ id }: McpListItem, reviewMode: boolean) {
    void latestForm.run(
      () => fetchMcpDetail(id),
      (editing) => show({ kind: 'form', editing, reviewMode }),
      (failure) => notices.show(t(readErrorKey(failure)), 'error'),
    );
  }

  function editFromDetail(editing: McpDetail) {
    const { visibility, listingState, displayStatus } = editing;
    const { canEdit, canUpgrade } = resolveReviewRowState(visibility, listingState, displayStatus);
    if (canEdit || canUpgrade) show({ kind: 'form', editing, reviewMode: canUpgrade });
    else notices.show(t('mcp.review.pendingBlocksEdit'), 'warning');
  }

  function tellAndReload(text: string) {
    notices.show(text);
    vm.reload();
  }
  const onDeleted = () => tellAndReload(t('mcp.delete.success'));

  function toRow(item: McpListItem): MineTableRow {
    const { id, name, category, version, visibility, listingState, displayStatus, reviewId } = item;
    const plugin = {
      id,
      type: 'connector' as const,
      trackItemType: 'mcp',
      icon: <ConnectorIcon connector={item} size={32} />,
      name,
      description: item.slogan,
      category,
      version,
      visibility,
      views: item.viewCount,
      downloads: item.installCount,
      listingState,
      displayStatus,
      reviewId,
    };
    return toOwnRow(
      plugin,
      reviews.stateByPlugin.get(id),
      {
        onOpen: () => show({ kind: 'detail', item }),
        onDelete: () => show({ kind: 'delete', item }),
        onEdit: () => openForm(item, false),
        onUpgrade: () => openForm(item, true),
        onPublish: () => void actions.publish(id, version),
        onCancelReview: (openReview) => void actions.withdraw(id, openReview),
      },
      actions.isBusy(id),
    );
  }

  return (
    <MarketPage
      head={
        <>
          <ConnectorSearch vm={vm} />
          <PublishMenu
            label={t('mcp.list.create')}
            testid="mcp-publish-entry"
            methods={[
              {
                title: t('mcp.publishMenu.botTitle'),
                hint: t('mcp.publishMenu.botHint'),
                icon: <Bot />,
                testid: 'mcp-publish-method-bot',
                onChoose: () => show({ kind: 'botPublish' }),
              },
              {
                title: t('mcp.publishMenu.manualTitle'),
                hint: t('mcp.publishMenu.manualHint'),
                icon: <SquarePen />,
                testid: 'mcp-publish-method-manual',
                onChoose() {
                  Zoz.shared.track('market_manual_publish_dialog_opened', { market_type: 'mcp' });
                  show({ kind: 'form' });
                },
              },
            ]}
          />
        </>
      }
    >
      <ConnectorListBody vm={vm}>
        <MineTable rows={vm.list.items.map(toRow)} />
      </ConnectorListBody>

      {dialog?.kind === 'detail' && (
        <McpDetailModal mcpId={dialog.item.id} onEdit={editFromDetail} onDeleted={onDeleted} onClose={close} />
      )}
      {dialog?.kind === 'delete' && <McpDeleteConfirmModal item={dialog.item} onDeleted={onDeleted} onClose={close} />}
      {dialog?.kind === 'form' && (
        <McpCreateModal
          editing={dialog.editing}
          reviewMode={dialog.reviewMode}
          onStored={vm.reload}
          onDone={tellAndReload}
          onClose={close}
        />
      )}
      {dialog?.kind === 'botPublish' && <McpBotPublishModal onClose={close} />}
    </MarketPage>
  );
}
