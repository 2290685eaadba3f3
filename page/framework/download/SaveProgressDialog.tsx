/*
 * Draws the dialog shown while a file is being saved. It keeps no state: the caller passes new
 * props as the save advances, and a click on the button goes back through onCancel. The other ways
 * to close a modal are switched off, so that button is the user's one way out. As the modal is
 * permanently visible, the caller has to unmount it.
 */
import { ProgressBar } from '../controls/ProgressBar';
import { Spinner } from '../controls/Spinner';
import { VZButton } from '../controls/VZButton';
import { VZModal } from '../controls/VZModal';
import { useI18n } from '../text/I18nProvider';
import './SaveProgressDialog.css';

interface SaveProgressDialogProps {
  filename: string;
  /** None while the size is unknown. */
  percent: number | undefined;
  /**
   * Disables the cancel button, but does not close the dialog or stop the spinner.
   */
  finished: boolean;
  onCancel: () => void;
}

/**
 * The status text compares percent with undefined, so 0 is shown as a percentage and not as an
 * unknown size.
 */
export function SaveProgressDialog({ filename, percent, finished, onCancel }: SaveProgressDialogProps) {
  const { t } = useI18n();
  return (
    <VZModal
      visible
      className="vz-save-progress-modal"
      title={t('base.download.saveModalTitle')}
      options={{ closable: false, maskClosable: false, closeOnEsc: false }}
      footer={
        <VZButton disabled={finished} onClick={onCancel}>
          {t('base.download.cancel')}
        </VZButton>
      }
    >
      <p className="vz-save-progress-modal__target">
        {t('base.download.savingTo')}:
        <b className="vz-save-progress-modal__name" title={filename}>
          {filename}
        </b>
      </p>
      <p className="vz-save-progress-modal__status">
        <Spinner size="sm" />
        {percent === undefined ? t('base.download.saving') : t('base.download.savingPercent', { values: { percent } })}
      </p>
      <ProgressBar label="save-progress" percent={percent} />
    </VZModal>
  );
}
