import { ZERuv } from '@/framework/app/ZERuv';
import { SettingsCenter } from './SettingsCenter';
import { UpdateDialog, type UpdateDialogProps } from './UpdateDialog';

export interface NavSettingsPanelProps extends UpdateDialogProps {
  /** The settings are open. */
  settingSelected: boolean;
  onToggleSetting(): void;
  onOpenOnboarding(): void;
}

/** The dialogs behind the rail's settings button. */
export function NavSettingsPanel({
  settingSelected,
  onToggleSetting,
  onOpenOnboarding,
  ...update
}: NavSettingsPanelProps) {
  const afterClosing = (action: () => unknown) => () => {
    onToggleSetting();
    action();
  };

  return (
    <>
      <SettingsCenter
        visible={settingSelected}
        onClose={onToggleSetting}
        onLogout={afterClosing(() => ZERuv.shared.logoutUserInitiated())}
        onOpenOnboarding={afterClosing(onOpenOnboarding)}
      />
      <UpdateDialog {...update} />
    </>
  );
}
