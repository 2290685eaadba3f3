/*
 * Picks the settings page for an id and hands it the inputs it needs. The settings centre loads
 * this module late and owns the navigation; the pages here report back through callbacks. The
 * types describe what passes between the two, including a request to open the secrets with fields
 * filled in.
 */
import type { ReactNode } from 'react';
import type { BusEvents } from '@/framework/app/bus';
import { useI18n } from '@/framework/text/I18nProvider';
import { AboutSettingsPage, type AboutSettingsProps } from './about/AboutSettingsPage';
import { DesktopBehaviorSettingsPage } from './desktop/DesktopBehaviorSettingsPage';
import { DownloadsSettingsPage } from './desktop/DownloadsSettingsPage';
import { TrustedDomainsSettingsPage } from './desktop/TrustedDomainsSettingsPage';
import type { EnvironmentProps } from './environment';
import { AccountSettingsPage } from './pages/AccountSettingsPage';
import { DevicesSettingsPage } from './pages/DevicesSettingsPage';
import { GeneralSettingsPage } from './pages/GeneralSettingsPage';
import { NotificationsSettingsPage } from './pages/NotificationsSettingsPage';
import { SettingsBackButton } from './SettingsSection';
import { SecretsSettingsPanel } from './secrets/SecretsSettingsPanel';
import type { SettingsPageId } from './settingsGroups';
import { ShortcutsSettingsPage } from './voice/ShortcutsSettingsPage';
import { VoiceInputSettingsPage } from './voice/VoiceInputSettingsPage';

/** The number tells two requests with the same fields apart. */
export type SecretsOpenRequest = BusEvents['vz:open-secrets'] & { sequence: number };

/** What the pages need from outside the centre. */
export interface SettingsPageInputs extends AboutSettingsProps {
  /**
   * Made by the caller and passed through to the account page untouched.
   */
  profile: ReactNode;
  /**
   * Absent when the user finds the way to the secrets alone.
   */
  openSecretsRequest?: SecretsOpenRequest;
}

/**
 * The secrets are added to the ids by hand because they are a page without an entry in the side
 * list. `onSecrets` leads there from the account page, `onLeaveSecrets` back.
 */
interface SettingsPageProps extends SettingsPageInputs, EnvironmentProps {
  page: SettingsPageId | 'secrets';
  onSecrets(): void;
  onLeaveSecrets(): void;
}

export function SettingsPage(props: SettingsPageProps) {
  const { t } = useI18n();
  const { environment, openSecretsRequest: request } = props;
  // There is no default, so an id added to the list needs its case here; without one the column
  // would stay empty.
  switch (props.page) {
    case 'general':
      return <GeneralSettingsPage />;
    case 'account':
      return <AccountSettingsPage profile={props.profile} onSecrets={props.onSecrets} />;
    case 'notifications':
      return <NotificationsSettingsPage environment={environment} />;
    case 'voice':
      return <VoiceInputSettingsPage environment={environment} />;
    case 'desktop-behavior':
      return <DesktopBehaviorSettingsPage environment={environment} />;
    case 'downloads':
      return <DownloadsSettingsPage environment={environment} />;
    case 'trusted-domains':
      return <TrustedDomainsSettingsPage environment={environment} />;
    case 'shortcuts':
      return <ShortcutsSettingsPage environment={environment} />;
    case 'devices':
      return <DevicesSettingsPage />;
    case 'about':
      // Gets the whole props, since its own are part of `SettingsPageInputs` and reach it
      // unchanged.
      return <AboutSettingsPage {...props} />;
    // Without a request the three values are undefined and nothing is filled in. A further request
    // arrives in a fresh panel, because the centre keys the column by the request's number.
    case 'secrets':
      return (
        <>
          <SettingsBackButton label={t('base.common.back')} onClick={props.onLeaveSecrets} />
          <SecretsSettingsPanel
            initialCreate={request?.create}
            prefillName={request?.name}
            prefillValue={request?.value}
          />
        </>
      );
  }
}
