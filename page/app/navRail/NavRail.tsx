import { Settings } from 'lucide-react';
import { type ComponentProps, useEffect, useReducer } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { lateView } from '@/framework/late/lateView';
import type { Menus } from '@/framework/navigation/menus';
import { useIsOnline } from '@/framework/rest/useIsOnline';
import { useI18n } from '@/framework/text/I18nProvider';
import { watchImChannel } from '@/imClient/cache/watch';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { NavSettingsPanel, type NavSettingsPanelProps } from '@/settings/NavSettingsPanel';
import { NavSpaceSwitcher } from '@/spaces/switcher/NavSpaceSwitcher';
import { NavItem } from './NavItem';
import { QuickMuteSidebar } from './QuickMuteSidebar';
import { RailButton } from './RailButton';
import { VersionBubble } from './VersionBubble';
import './NavRail.css';

const MeInfo = lateView(() => import('../me/MeInfoModal').then((m) => m.EmbeddedMeInfo));

interface NavRailProps {
  menusList: readonly Menus[];
  currentMenus: Menus | undefined;
  onMenuClick(menu: Menus): void;
  onAvatarClick(): void;
  hasNewVersion: boolean;
  onDismissNewVersion(): void;
  settings: NavSettingsPanelProps;
  spaceSwitcher: ComponentProps<typeof NavSpaceSwitcher>;
}

/** The column at the window's edge: the user, the main menus, and the controls that are always at hand. */
export function NavRail({ menusList, currentMenus, settings, ...props }: NavRailProps) {
  const { t } = useI18n();
  return (
    <>
      <nav className="vz-navrail" aria-label={t('base.navRail.ariaLabel')}>
        <NavUser onClick={props.onAvatarClick} />
        <div className="vz-navrail__menus">
          {menusList.map((menu) => {
            const active = menu.id === currentMenus?.id;
            return (
              <NavItem
                key={menu.id}
                icon={active ? menu.selectedIcon : menu.icon}
                label={menu.title}
                shortLabel={menu.shortTitle}
                active={active}
                badge={menu.badge}
                trackObjectId={menu.routePath}
                onClick={() => props.onMenuClick(menu)}
              />
            );
          })}
        </div>
        <div className="vz-navrail__bottom">
          <QuickMuteSidebar />
          <div className="vz-navrail__settings">
            <RailButton
              icon={<Settings size={20} />}
              label={t('base.navRail.settings')}
              aria-haspopup="dialog"
              aria-expanded={settings.settingSelected}
              onClick={settings.onToggleSetting}
            />
            <VersionBubble hasNewVersion={props.hasNewVersion} onDismiss={props.onDismissNewVersion} />
          </div>
          <NavSpaceSwitcher {...props.spaceSwitcher} />
        </div>
      </nav>
      <NavSettingsPanel {...settings} profile={<MeInfo />} />
    </>
  );
}

export function NavUser({ onClick }: { onClick(): void }) {
  const { t } = useI18n();
  const isOnline = useIsOnline();
  const { uid, name } = ZERuv.loginInfo;
  // The user may change their name on another device.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(
    () => watchImChannel(currentImRuntime(), { channelID: uid, channelType: CHANNEL_TYPE_PERSON }, redraw),
    [uid],
  );
  const label = t('base.navRail.me');
  const avatar = (
    <span className="vz-navrail__avatar">
      <VZAvatar channel={{ channelID: uid, channelType: CHANNEL_TYPE_PERSON }} />
      {isOnline && <span className="vz-navrail__online" />}
    </span>
  );
  return (
    <RailButton
      className="vz-navrail__user"
      data-testid="nav-user-avatar"
      icon={avatar}
      label={label}
      aria-label={[label, name].filter(Boolean).join(' · ')}
      onClick={onClick}
    >
      {name || uid || label}
    </RailButton>
  );
}
