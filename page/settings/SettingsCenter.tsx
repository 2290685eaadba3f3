import { LogOut } from 'lucide-react';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { AboutSettings } from './AboutSettings';
import { GeneralSettings } from './GeneralSettings';
import './settings.css';

interface SettingsCenterProps {
  visible: boolean;
  onClose(): void;
  onLogout(): void;
  onOpenOnboarding(): void;
}

export function SettingsCenter({ visible, onClose, onLogout, onOpenOnboarding }: SettingsCenterProps) {
  const { t } = useI18n();
  return (
    <VZModal
      visible={visible}
      className="vz-settings-center-modal"
      title={t('base.navRail.settingsCenter.title')}
      width={560}
      onCancel={onClose}
      footer={
        <VZButton className="vz-settings__logout" variant="ghost" icon={<LogOut />} onClick={onLogout}>
          {t('base.navRail.settingsPanel.logout')}
        </VZButton>
      }
    >
      <GeneralSettings />
      <AboutSettings onOpenOnboarding={onOpenOnboarding} />
    </VZModal>
  );
}
