/*
 * Shows the market's connectors as a grid of cards, with search in the head and filters in the
 * toolbar. One ConnectorsVM holds the filters and the list; the search box, the toolbar and the
 * list body all work on it. The page itself keeps only which dialog is open and for which
 * connector.
 */
import { useCallback, useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { CategoryChips } from '../../parts/CategoryChips';
import { MarketPage } from '../../parts/MarketPage';
import { SortButtons } from '../../parts/SortButtons';
import { useSpaceChange } from '../../parts/useSpaceChange';
import { ALL_CATEGORIES } from '../connectorApi';
import { McpCard } from '../McpCard';
import type { McpListItem } from '../records';
import { ConnectorListBody, ConnectorSearch } from './ConnectorListBody';
import { ConnectorsVM } from './ConnectorsVM';
import { McpConnectModal, McpDetailModal } from './connectorDialogs';

/**
 * Only the id is kept, and the dialog gets nothing else of the row. One value for both kinds means
 * that detail and connect can't be open together.
 */
type Dialog = { kind: 'detail' | 'connect'; id: string };

/** The connectors of the market as cards. */
export function McpMarketListPage() {
  const { t } = useI18n();
  const vm = useViewModel(() => new ConnectorsVM());
  const [dialog, setDialog] = useState<Dialog>();
  // The empty dependencies keep both handlers the same from render to render, so they don't by
  // themselves make a card's props differ.
  const openDetail = useCallback(({ id }: McpListItem) => setDialog({ kind: 'detail', id }), []);
  const openConnect = useCallback(({ id }: McpListItem) => setDialog({ kind: 'connect', id }), []);
  const close = () => setDialog(undefined);
  useSpaceChange(close);

  return (
    <MarketPage title={t('mcp.list.pageTitle')} head={<ConnectorSearch vm={vm} />} toolbar={<Toolbar vm={vm} />}>
      <ConnectorListBody vm={vm}>
        <div className="vz-market-grid">
          {vm.list.items.map((item) => (
            <McpCard key={item.id} item={item} onOpen={openDetail} onConnect={openConnect} />
          ))}
        </div>
      </ConnectorListBody>
      {dialog?.kind === 'detail' && <McpDetailModal mcpId={dialog.id} onClose={close} />}
      {dialog?.kind === 'connect' && <McpConnectModal mcpId={dialog.id} onClose={close} />}
    </MarketPage>
  );
}

/**
 * The view model stores "all" as an empty category, while the chips need an id to mark, hence the
 * fallback to ALL_CATEGORIES; `pressCategory` turns that id back into the empty string. Its
 * handlers are arrow properties, so they can be passed on unbound.
 */
function Toolbar({ vm }: { vm: ConnectorsVM }) {
  const { t } = useI18n();
  return (
    <>
      <CategoryChips
        ariaLabel={t('mcp.create.category')}
        categories={vm.categories.map(({ key, label, count }) => ({ id: key, name: label, count }))}
        activeId={vm.category || ALL_CATEGORIES}
        onChange={vm.pressCategory}
      />
      <SortButtons
        ariaLabel={t('mcp.list.sortAriaLabel')}
        options={[
          { value: 'comprehensive', label: t('mcp.list.sortComprehensive') },
          { value: 'latest', label: t('mcp.list.sortLatest') },
          { value: 'hottest', label: t('mcp.list.sortHottest') },
        ]}
        value={vm.sort}
        onChange={vm.setSort}
      />
    </>
  );
}
