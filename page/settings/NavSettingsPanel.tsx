import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { type BusEvents, subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { wholePage } from '@/framework/leaving/places';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { useAboutUpdate } from './about/useAboutUpdate';
import { LateSettingsPage, SettingsCenter } from './SettingsCenter';
import type { SecretsOpenRequest } from './SettingsPage';
import { UpdateDialog, type UpdateDialogProps } from './UpdateDialog';

export interface NavSettingsPanelProps extends UpdateDialogProps {
  /** The settings are open. */
  settingSelected: boolean;
  onToggleSetting(): void;
  onOpenOnboarding(): void;
}

/** The dialogs behind the rail's settings button. `profile` is the user's own, for the account page. */
export function NavSettingsPanel({
  settingSelected,
  onToggleSetting,
  onOpenOnboarding,
  profile,
  ...update
}: NavSettingsPanelProps & { profile: ReactNode }) {
  const about = useAboutUpdate();
  // It may hold a pasted key, so it lasts no longer than the secrets page.
  const [secretsRequest, setSecretsRequest] = useState<SecretsOpenRequest>();

  const handleOpenSecrets = useEffectEvent((request: BusEvents['vz:open-secrets']) => {
    setSecretsRequest((before) => ({ ...request, sequence: (before?.sequence ?? 0) + 1 }));
    if (!settingSelected) onToggleSetting();
  });
  useEffect(() => subscribeBus('vz:open-secrets', (request) => handleOpenSecrets(request)), []);
  useEffect(() => LateSettingsPage.code.fetchAhead(), []);

  function closeSettings() {
    setSecretsRequest(undefined);
    onToggleSetting();
  }

  return (
    // The settings lie over whatever stands in the window, and stay when that changes.
    <PlaceContext value={wholePage}>
      {settingSelected && (
        <SettingsCenter
          {...about}
          profile={profile}
          openSecretsRequest={secretsRequest}
          onSecretsClosed={() => setSecretsRequest(undefined)}
          onClose={closeSettings}
          onLogout={() => void ZERuv.shared.logoutUserInitiated(closeSettings)}
          onOpenOnboarding={() => {
            closeSettings();
            onOpenOnboarding();
          }}
        />
      )}
      <UpdateDialog {...update} />
    </PlaceContext>
  );
}
