/*
 * Picks the dialog to render from the dialog entry of the edit state alone, so two can't be open
 * at once. What is chosen in a dialog goes back to the edit view model, which sends the request
 * and clears the entry once it has succeeded.
 */
import { Check } from 'lucide-react';
import { AvatarCropDialog } from '@/contacts/profile/avatar/AvatarCropDialog';
import { QRCodeMy } from '@/contacts/profile/QRCodeMy';
import { MenuItem } from '@/framework/controls/Menu';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import type { MeEditVM } from './MeEditVM';
import { type MeInfoVM, Sex } from './MeInfoVM';

interface MeDialogsProps {
  me: MeInfoVM;
  edit: MeEditVM;
}

/** The dialog that is open above the Me panel, if any. */
export function MeDialogs({ me, edit }: MeDialogsProps) {
  const { dialog } = edit.state;
  if (!dialog) return null;
  // Only the avatar kinds carry a file, so this check also narrows the type. A GIF arrives as
  // avatarPreview, for which crops is false.
  if ('file' in dialog) {
    return (
      <AvatarCropDialog
        file={dialog.file}
        crops={dialog.kind === 'avatarCrop'}
        isSaving={edit.state.uploadingAvatar}
        onSave={(picture) => void edit.saveAvatar(picture)}
        onCancel={edit.closeDialog}
        onLoadFailure={edit.refuseAvatar}
      />
    );
  }
  return dialog.kind === 'sex' ? <SexDialog me={me} edit={edit} /> : <QrDialog onClose={edit.closeDialog} />;
}

function QrDialog({ onClose }: { onClose(): void }) {
  const { t } = useI18n();
  return (
    <VZModal visible width={360} title={t('base.me.qrCode')} onCancel={onClose}>
      <QRCodeMy />
    </VZModal>
  );
}

/**
 * A click on an option doesn't close the dialog by itself. chooseSex closes it at once when the
 * gender is already set, and otherwise after the service has taken the new one; until then the
 * options are disabled.
 */
function SexDialog({ me, edit }: MeDialogsProps) {
  const { t } = useI18n();
  return (
    <VZModal visible width={320} title={t('base.me.selectGender')} onCancel={edit.closeDialog}>
      <div className="vz-me-choices">
        {(['male', 'female'] as const).map((option) => (
          <MenuItem
            key={option}
            role="button"
            aria-pressed={me.sex === Sex[option]}
            disabled={edit.state.savingSex}
            trailing={me.sex === Sex[option] && <Check />}
            onClick={() => void edit.chooseSex(Sex[option])}
          >
            {t(`base.sexSelect.${option}`)}
          </MenuItem>
        ))}
      </div>
    </VZModal>
  );
}
