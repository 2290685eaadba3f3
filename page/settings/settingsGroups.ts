/*
 * Holds the fixed table of settings pages and picks from it those that suit the environment and
 * the voice settings. An entry may name one condition, which is worked out afresh on each call and
 * looked up by that name. The table itself is never changed, so a later call with other settings
 * starts from the full list again.
 */
import {
  Bell,
  FolderDown,
  Info,
  Keyboard,
  type LucideIcon,
  Mic,
  Monitor,
  MonitorSmartphone,
  ShieldCheck,
  SlidersHorizontal,
  UserRound,
} from 'lucide-react';
import type { VoiceSettings } from '@/voice/settings/voiceSettings';
import { getVoiceOs, shouldShowVoiceShortcuts } from '@/voice/settings/voiceShortcuts';
import type { RuntimeEnvironment } from './environment';
import type { SettingsKey } from './settingsTexts';

export type SettingsPageId =
  | 'general'
  | 'account'
  | 'notifications'
  | 'voice'
  | 'desktop-behavior'
  | 'downloads'
  | 'trusted-domains'
  | 'shortcuts'
  | 'devices'
  | 'about';

interface SettingsItem {
  id: SettingsPageId;
  labelKey: SettingsKey;
  Icon: LucideIcon;
  /**
   * Left out for a page that is always offered. A new value here also needs an entry in the has
   * object of getAvailableSettingsGroups.
   */
  needs?: 'desktop' | 'voiceShortcut';
}

interface SettingsGroup {
  titleKey: SettingsKey;
  items: SettingsItem[];
}

const settingsGroups: SettingsGroup[] = [
  {
    titleKey: 'group.settings',
    items: [
      { id: 'general', labelKey: 'item.general', Icon: SlidersHorizontal },
      { id: 'account', labelKey: 'item.account', Icon: UserRound },
      { id: 'notifications', labelKey: 'item.notifications', Icon: Bell },
      { id: 'voice', labelKey: 'item.voice', Icon: Mic },
    ],
  },
  {
    titleKey: 'group.desktop',
    items: [
      { id: 'desktop-behavior', labelKey: 'item.desktopBehavior', Icon: Monitor, needs: 'desktop' },
      { id: 'downloads', labelKey: 'item.downloads', Icon: FolderDown, needs: 'desktop' },
    ],
  },
  {
    titleKey: 'group.privacySecurity',
    items: [{ id: 'trusted-domains', labelKey: 'item.trustedDomains', Icon: ShieldCheck, needs: 'desktop' }],
  },
  {
    titleKey: 'group.tools',
    items: [
      { id: 'shortcuts', labelKey: 'item.shortcuts', Icon: Keyboard, needs: 'voiceShortcut' },
      { id: 'devices', labelKey: 'item.devices', Icon: MonitorSmartphone },
      { id: 'about', labelKey: 'item.about', Icon: Info },
    ],
  },
];

export function getAvailableSettingsGroups({ target, os }: RuntimeEnvironment, voice: VoiceSettings): SettingsGroup[] {
  const has = { desktop: target === 'desktop', voiceShortcut: shouldShowVoiceShortcuts(voice, getVoiceOs(os)) };
  // Items go first, then groups left empty. With a target other than desktop, group.desktop loses
  // both its items and group.privacySecurity its only one, so neither title is shown. The tools
  // group stays even without a voice shortcut, as two of its items need nothing.
  return settingsGroups
    .map((group) => ({ ...group, items: group.items.filter(({ needs }) => !needs || has[needs]) }))
    .filter(({ items }) => items.length > 0);
}
