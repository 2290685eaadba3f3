import { Tabs } from '@/framework/controls/Tabs';
import { useI18n } from '@/framework/text/I18nProvider';
import { UnreadBadge } from '../list/rowMarks';
import type { SidebarTab } from './sidebarTab';

const TABS = ['follow', 'recent'] as const;

interface Props {
  activeTab: SidebarTab;
  unread: Record<SidebarTab, number>;
  /** Also for the tab that is active already. */
  onSelect(tab: SidebarTab): void;
}

export function SidebarTabs({ activeTab, unread, onSelect }: Props) {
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
}
