import { memo } from 'react';
import { Tabs } from '@/framework/controls/Tabs';
import { useI18n } from '@/framework/text/I18nProvider';
import { UnreadBadge } from '../list/rowMarks';
import type { SidebarTab } from './sidebarTab';

const TABS = ['follow', 'recent'] as const;

/** With the unread count of each tab. */
interface Props extends Record<SidebarTab, number> {
  activeTab: SidebarTab;
  /** Also for the tab that is active already. */
  onSelect(tab: SidebarTab): void;
}

export const SidebarTabs = memo(function SidebarTabs({ activeTab, onSelect, ...unread }: Props) {
  const { t } = useI18n();
  const tabs = TABS.map((value) => ({
    value,
    label: t(`base.sidebarTabBar.${value}`),
    badge: <UnreadBadge count={unread[value]} />,
  }));
  return (
    <Tabs
      className="vz-chat-sidebar__tabs"
      ariaLabel={t('base.chatPage.views')}
      tabs={tabs}
      value={activeTab}
      onSelect={onSelect}
    />
  );
});
