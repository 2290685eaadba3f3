/*
 * Gathers the account settings: a link to the login provider's account pages, the profile and the
 * access to secrets. The profile arrives as finished content and managing secrets is left to a
 * callback, so the page holds no state of its own.
 */
import type { ReactNode } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { useRemoteConfig } from '@/framework/config/useRemoteConfig';
import { VZButton } from '@/framework/controls/VZButton';
import { OutsideLink, SettingsPageFrame, SettingsRow, SettingsSection } from '../SettingsSection';
import { useSettingsT } from '../settingsTexts';
import './pages.css';

export function AccountSettingsPage({ profile, onSecrets }: { profile: ReactNode; onSecrets(): void }) {
  const text = useSettingsT();
  // Picks the provider that the user logged in with. If none has that id, or it names no account
  // address, the result is undefined and the whole security section is left out, not shown with a
  // dead link.
  const accountCenterUrl = useRemoteConfig(
    ({ oidcProviders }) => oidcProviders.find(({ id }) => id === ZERuv.loginInfo.loginProvider)?.accountUrl,
  );

  return (
    <SettingsPageFrame title={text('page.account.title')}>
      {accountCenterUrl && (
        <SettingsSection title={text('section.accountSecurity')}>
          <SettingsRow title={text('row.accountCenter')} description={text('row.accountCenterDescription')}>
            <OutsideLink href={accountCenterUrl} aria-label={text('row.accountCenter')}>
              {text('action.open')}
            </OutsideLink>
          </SettingsRow>
        </SettingsSection>
      )}
      <SettingsSection title={text('section.profile')}>
        <div className="vz-settings-profile">{profile}</div>
      </SettingsSection>
      <SettingsSection title={text('section.secrets')}>
        <SettingsRow title={text('row.manageSecrets')} description={text('row.manageSecretsDescription')}>
          <VZButton aria-description={text('row.manageSecrets')} onClick={onSecrets}>
            {text('action.manage')}
          </VZButton>
        </SettingsRow>
        <SettingsRow title={text('row.referenceSecrets')} description={text('row.referenceSecretsDescription')} />
      </SettingsSection>
    </SettingsPageFrame>
  );
}
