import { VZModal } from '@/framework/controls/VZModal';
import { wholePage } from '@/framework/leaving/places';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { MeInfo } from './MeInfo';

/** The Me panel as the main window shows it. It stays when another chat or menu is opened. */
export function MeInfoModal({ onClose }: { onClose(): void }) {
  const { t } = useI18n();
  return (
    <PlaceContext value={wholePage}>
      <VZModal
        visible
        width={420}
        className="vz-me-modal"
        ariaLabel={t('base.meInfo.title')}
        options={{ mask: false, closable: false }}
        bodyStyle={{ padding: 0 }}
        onCancel={onClose}
      >
        <MeInfo onClose={onClose} />
      </VZModal>
    </PlaceContext>
  );
}

/** The same as part of the settings' account page. It lies here so that both come in one download. */
export function EmbeddedMeInfo() {
  return <MeInfo embedded />;
}
