/*
 * Renders the notification settings: the scope of the quick mute, the switch for notifications,
 * and the state of the system permission. The mute scope comes from a subscribed store. The switch
 * mirrors a shared flag in local state, and the permission is read through an adapter chosen from
 * the environment's capabilities. The environment's target also picks the description texts and
 * decides whether a way into the system settings is offered.
 */
import { useState, useSyncExternalStore } from 'react';
import type { QuickMuteScope } from '@/base/quickMute/quickMuteState';
import { quickMuteStore } from '@/base/quickMute/quickMuteStore';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { Select } from '@/framework/controls/Select';
import { Switch } from '@/framework/controls/Switch';
import { VZButton } from '@/framework/controls/VZButton';
import { openSystemSettings } from '../desktop/shellAdapters';
import type { EnvironmentProps } from '../environment';
import {
  SettingsPageFrame,
  SettingsRow,
  SettingsSection,
  SettingsStatusTag,
  type StatusTone,
} from '../SettingsSection';
import { beginSaving, type SettingsKey, useSettingsT } from '../settingsTexts';
import { createNotificationAdapter, type NotificationAccess } from './notificationAdapters';

/**
 * Maps each access state to the text key and tone of its tag. The Record type makes the compiler
 * ask for an entry whenever NotificationAccess gains a value.
 */
const TAGS: Record<NotificationAccess, [SettingsKey, StatusTone]> = {
  unsupported: ['value.unsupported', 'neutral'],
  managed: ['value.systemManaged', 'neutral'],
  denied: ['value.denied', 'danger'],
  granted: ['value.granted', 'success'],
  default: ['value.unauthorized', 'attention'],
};

export function NotificationsSettingsPage({ environment }: EnvironmentProps) {
  const text = useSettingsT();
  const { scope } = useSyncExternalStore(quickMuteStore.subscribe, quickMuteStore.getSnapshot);
  // The shared flag is stored in the negative, so it is turned round here and again in toggle.
  // Only the first render's value is used; later changes come through setIsOn.
  const [isOn, setIsOn] = useState(!ZERuv.shared.notificationIsClose);
  // Becomes the middle of a text key: "desktop" leads to
  // row.notificationOptionsDesktopDescription, and any other target to
  // row.notificationOptionsWebDescription.
  const target = environment.target === 'desktop' ? 'Desktop' : 'Web';

  // Both writes are needed: the shared flag is what outlives this page, and the local state is
  // what makes the switch render again.
  function toggle(enabled: boolean) {
    ZERuv.shared.notificationIsClose = !enabled;
    setIsOn(enabled);
    Zoz.shared.track('settings_notification_toggled', { enabled });
  }

  return (
    <SettingsPageFrame title={text('page.notifications.title')}>
      <SettingsSection title={text('section.quickMute')}>
        <SettingsRow title={text('row.muteScope')} description={text('row.muteScopeDescription')}>
          <Select<QuickMuteScope>
            aria-label={text('row.muteScope')}
            options={[
              { value: 'sound', label: text('value.soundOnly') },
              { value: 'sound-and-popup', label: text('value.soundAndPopup') },
            ]}
            value={scope}
            onChange={(chosen) => quickMuteStore.setScope(chosen)}
          />
        </SettingsRow>
      </SettingsSection>
      <SettingsSection title={text('section.desktopSystemNotifications')}>
        <SettingsRow
          title={text('row.notificationOptions')}
          description={text(`row.notificationOptions${target}Description`)}
        >
          <Switch aria-label={text('row.notificationOptions')} checked={isOn} onChange={toggle} />
        </SettingsRow>
        <SettingsRow
          title={text('row.systemPermission')}
          description={text(`row.systemPermission${target}Description`)}
        >
          <Permission environment={environment} />
        </SettingsRow>
      </SettingsSection>
    </SettingsPageFrame>
  );
}

function Permission({ environment }: EnvironmentProps) {
  const text = useSettingsT();
  // Made anew on each render, which loses nothing, since the adapters hold no state that changes;
  // the current access is kept in the state below.
  const adapter = createNotificationAdapter(environment);
  // Passed without a call, so React runs it for the first render only. It works detached from its
  // adapter because the adapters' functions don't use "this".
  const [access, setAccess] = useState(adapter.getPermission);
  const [label, tone] = TAGS[access];
  // Only "default" offers to ask for permission. The answer goes into the state, so "granted"
  // changes the tag and takes the button away, while a rejection goes to the callback from
  // beginSaving. "Managed" and "denied" can't be changed from here, so on the desktop they lead to
  // the system settings instead; on other targets they show the tag alone.
  return (
    <>
      <SettingsStatusTag tone={tone} label={text(label)} />
      {access === 'default' && (
        <VZButton onClick={() => void adapter.requestPermission().then(setAccess, beginSaving())}>
          {text('action.authorize')}
        </VZButton>
      )}
      {environment.target === 'desktop' && (access === 'managed' || access === 'denied') && (
        <VZButton onClick={() => void openSystemSettings('notifications', 'row.systemPermissionDesktopDescription')}>
          {text('action.openSystemSettings')}
        </VZButton>
      )}
    </>
  );
}
