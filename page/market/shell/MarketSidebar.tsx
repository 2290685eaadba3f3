/*
 * Draws the market's menu column and connects the user's role to its entries. The role flows from
 * `SpaceRoleVM` through an effect into `MarketSidebarVM`, whose gate decides which items
 * `listableItems` returns. A press goes back to the same view model, which changes the marked
 * entry, the address and the right pane.
 */
import { useEffect } from 'react';
import { useRemoteConfig } from '@/framework/config/useRemoteConfig';
import { Badge } from '@/framework/controls/Badge';
import { CutText } from '@/framework/controls/CutText';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { SpaceRoleVM } from '../review/SpaceRoleVM';
import { MarketSidebarVM } from './MarketSidebarVM';
import { listableItems, type MarketItem } from './marketItems';
import './MarketSidebar.css';

/** The page of the market's menu: the way to each of its pages. */
export function MarketSidebar() {
  const { t } = useI18n();
  const vm = useViewModel(() => new MarketSidebarVM());
  const { isReviewer, isLoading } = useViewModel(() => new SpaceRoleVM());
  // `setRole` notifies listeners and may change the page, so it runs after rendering and not
  // during it. It runs again when either value changes.
  useEffect(() => vm.setRole(isReviewer, isLoading), [vm, isReviewer, isLoading]);
  const header = t('mcp.sidebar.header');
  const glyph = (
    <span className="vz-market-sidebar__glyph" aria-hidden>
      {t('mcp.sidebar.brandGlyph')}
    </span>
  );
  return (
    <MenuColumn icon={glyph} title={header}>
      <p className="vz-market-sidebar__tagline">{t('mcp.sidebar.tagline')}</p>
      <nav className="vz-market-sidebar__items" aria-label={header}>
        {listableItems(vm.gate).map((item) => (
          <Entry key={item.id} item={item} vm={vm} />
        ))}
      </nav>
      <p className="vz-market-sidebar__footnote">{t('mcp.sidebar.footnote')}</p>
    </MenuColumn>
  );
}

/**
 * Shares the parent's view model, so that the mark and the count come from the same state. The
 * remote switch affects just the tag on the experts entry.
 */
function Entry({ item, vm }: { item: MarketItem; vm: MarketSidebarVM }) {
  const { t } = useI18n();
  const hasSkein = useRemoteConfig((config) => config.pmskeinOn);
  // JSX takes a lower-case name for an HTML element, so the icon needs a capital one.
  const { id, icon: Icon } = item;
  return (
    <>
      {item.dividerBefore && <hr />}
      <button
        type="button"
        className="vz-press-row vz-market-sidebar__item"
        aria-current={id === vm.active.id ? 'page' : undefined}
        onClick={() => vm.select(item)}
      >
        <Icon size={16} aria-hidden />
        <CutText className="vz-market-sidebar__label">{t(item.label)}</CutText>
        {id === 'experts' && hasSkein && <Tag>{t('mcp.sidebar.expertsBadge')}</Tag>}
        {id === 'review' && <Badge count={vm.gate.pendingCount} />}
      </button>
    </>
  );
}
