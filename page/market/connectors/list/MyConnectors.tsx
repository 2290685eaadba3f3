/*
 * Shows the user's own connectors as a table, with the ways to publish a new one. A ConnectorsVM
 * in its `mine` mode supplies the rows, `useOwnReviews` adds the review state by connector id, and
 * ListingActions carries out publishing and withdrawing. Row handlers either open a dialog through
 * the one `dialog` state or call those actions. Changes lead back to `vm.reload`, and one
 * PageToast takes the messages of both actions and dialogs.
 */
import { Bot, SquarePen } from 'lucide-react';
import { useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { ListingActions } from '../../parts/ListingActions';
import { MarketPage } from '../../parts/MarketPage';
import { MineTable, type MineTableRow } from '../../parts/MineTable';
import { ownPluginOf, toOwnRow } from '../../parts/ownRows';
import { PageToast } from '../../parts/PageToast';
import { PublishMenu } from '../../parts/PublishMenu';
import { useOwnReviews } from '../../parts/useOwnReviews';
import { useSpaceChange } from '../../parts/useSpaceChange';
import { ConnectorIcon } from '../ConnectorIcon';
import type { McpListItem } from '../records';
import { ConnectorListBody, ConnectorSearch } from './ConnectorListBody';
import { ConnectorsVM } from './ConnectorsVM';
import { McpBotPublishModal, McpCreateModal } from './connectorDialogs';
import { type OwnConnectorAction, OwnConnectorDialogs } from './OwnConnectorDialogs';

/**
 * Row dialogs carry their connector, the other two have none; the render tells them apart with
 * `'item' in dialog`.
 */
type Dialog = { kind: OwnConnectorAction; item: McpListItem } | { kind: 'create' | 'botPublish' };

/** The user's own connectors. */
export function MyConnectors() {
  const { t } = useI18n();
  // `mine` selects the `fetchMcpMine` reader and starts with the latest first.
  const vm = useViewModel(() => new ConnectorsVM({ mine: true }));
  const reviews = useOwnReviews(vm.list.items);
  // The initialiser runs once, so the actions and the dialogs keep talking to the same toast
  // across renders.
  const [notices] = useState(() => new PageToast());
  // `reload` is bound to the view model and does nothing once that is unmounted, so an action may
  // end after the page has gone.
  const actions = useViewModel(() => new ListingActions({ reload: vm.reload, notices }));
  const [dialog, setDialog] = useState<Dialog>();
  const close = () => setDialog(undefined);
  useSpaceChange(close);

  // For dialogs that have finished. `onStored` gets the bare `vm.reload` instead, which refreshes
  // the rows without a message.
  function tellAndReload(text: string) {
    notices.show(text);
    vm.reload();
  }

  function toRow(item: McpListItem): MineTableRow {
    const { id, version } = item;
    const plugin = {
      ...ownPluginOf(item),
      type: 'connector' as const,
      trackItemType: 'mcp',
      icon: <ConnectorIcon connector={item} size={32} />,
      description: item.slogan,
    };
    // Returns a handler rather than opening at once: `open('edit')` gives the function that later
    // stores this item with kind `edit`.
    const open = (kind: OwnConnectorAction) => () => setDialog({ kind, item });
    return toOwnRow(
      plugin,
      reviews.stateByPlugin.get(id),
      {
        onOpen: open('detail'),
        onDelete: open('delete'),
        onEdit: open('edit'),
        onUpgrade: open('upgrade'),
        // The version is the one the row was drawn with. `void` drops the promise, so nothing here
        // waits for the outcome; the row shows it through `isBusy` and the reload.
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
                onChoose: () => setDialog({ kind: 'botPublish' }),
              },
              {
                title: t('mcp.publishMenu.manualTitle'),
                hint: t('mcp.publishMenu.manualHint'),
                icon: <SquarePen />,
                testid: 'mcp-publish-method-manual',
                // Unlike the bot way above, this one is also tracked, before the empty form opens.
                onChoose() {
                  Zoz.shared.track('market_manual_publish_dialog_opened', { market_type: 'mcp' });
                  setDialog({ kind: 'create' });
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

      {dialog && 'item' in dialog && (
        <OwnConnectorDialogs
          key={`${dialog.kind} ${dialog.item.id}`}
          action={dialog.kind}
          item={dialog.item}
          notices={notices}
          onStored={vm.reload}
          onDone={tellAndReload}
          onClose={close}
        />
      )}
      {dialog?.kind === 'create' && <McpCreateModal onStored={vm.reload} onDone={tellAndReload} onClose={close} />}
      {dialog?.kind === 'botPublish' && <McpBotPublishModal onClose={close} />}
    </MarketPage>
  );
}
