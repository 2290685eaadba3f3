/*
 * Lays out the rail: the user's own button, the main menus, then quick mute, settings and the
 * space switcher. The current menu, the version flag and the settings state come from the parent,
 * and clicks go back through its callbacks, so NavRail holds no state. NavUser instead reads the
 * signed-in user from the shared loginInfo. The settings panel is rendered beside the nav element,
 * not within it.
 */
import { Settings } from 'lucide-react';
import type { ComponentProps } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { lateView } from '@/framework/late/lateView';
import type { Menus } from '@/framework/navigation/menus';
import { useIsOnline } from '@/framework/rest/useIsOnline';
import { useI18n } from '@/framework/text/I18nProvider';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { NavSettingsPanel, type NavSettingsPanelProps } from '@/settings/NavSettingsPanel';
import { NavSpaceSwitcher } from '@/spaces/switcher/NavSpaceSwitcher';
import { NavItem } from './NavItem';
import { QuickMuteSidebar } from './QuickMuteSidebar';
import { RailButton } from './RailButton';
import { VersionBubble } from './VersionBubble';
import './NavRail.css';

/**
 * Fetched by import(), apart from the rail's own code, and shown as the profile in the settings
 * panel.
 */
const MeInfo = lateView(() => import('../me/MeInfoModal').then((m) => m.EmbeddedMeInfo));

interface NavRailProps {
  menusList: readonly Menus[];
  /**
   * While it is undefined, no menu is marked as active.
   */
  currentMenus: Menus | undefined;
  onMenuClick(menu: Menus): void;
  onAvatarClick(): void;
  hasNewVersion: boolean;
  onDismissNewVersion(): void;
  /**
   * Goes whole to the panel, and the settings button reads settingSelected and onToggleSetting
   * from the same object, so both work from one state.
   */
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
            // Compared by id, so a menu object that was built anew still counts as the current
            // one.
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

/**
 * The signed-in user's button, with a dot on the avatar while online. The visible text falls back
 * from the name to the uid and then to the label: with the uid ann and no name it shows ann.
 */
export function NavUser({ onClick }: { onClick(): void }) {
  const { t } = useI18n();
  const isOnline = useIsOnline();
  const { uid, name } = ZERuv.loginInfo;
  // The user's own person channel, shared by the avatar and by the hook that follows its changes.
  const self = { channelID: uid, channelType: CHANNEL_TYPE_PERSON };
  // The user may change their name on another device, also during an outage.
  useChannelInfo(self);
  const label = t('base.navRail.me');
  const avatar = (
    <span className="vz-navrail__avatar">
      <VZAvatar channel={self} />
      {isOnline && <span className="vz-navrail__online" />}
    </span>
  );
  // The aria-label here replaces the one that RailButton derives from label, because RailButton
  // spreads its other attributes last. It joins label and name, as in "My profile · Annie", and an
  // empty name drops out together with its separator.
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
