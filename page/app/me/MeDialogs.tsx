import { Check } from 'lucide-react';
import { useRef } from 'react';
import { VZAvatarEditor, type VZAvatarEditorHandle } from '@/contacts/profile/avatar/VZAvatarEditor';
import { VZAvatarUploadPreview } from '@/contacts/profile/avatar/VZAvatarUploadPreview';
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
  if ('file' in dialog) return <AvatarDialog edit={edit} file={dialog.file} crops={dialog.kind === 'avatarCrop'} />;
  return dialog.kind === 'sex' ? <SexDialog me={me} edit={edit} /> : <QrDialog onClose={edit.closeDialog} />;
}

function QrDialog({ onClose }: { onClose(): void }) {
  const { t } = useI18n();
  return (
    <VZModal visible width={360} title={t('base.me.qrCode')} onCancel={onClose}>
      <QRCodeMy disableHeader />
    </VZModal>
  );
}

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

function AvatarDialog({ edit, file, crops }: { edit: MeEditVM; file: File; crops: boolean }) {
  const { t } = useI18n();
  const editor = useRef<VZAvatarEditorHandle>(null);
  const { uploadingAvatar } = edit.state;
  const title = t(crops ? 'base.channelAvatar.cropAvatar' : 'base.channelAvatar.previewAvatar');

  function save() {
    const picture = crops ? editor.current?.getImageScaledToCanvas() : file;
    if (picture) void edit.saveAvatar(picture);
  }

  return (
    <VZModal
      visible
      width={460}
      title={title}
      onCancel={edit.closeDialog}
      footerConfig={{
        okText: t('base.common.save'),
        onOk: save,
        isOkLoading: uploadingAvatar,
        isCancelDisabled: uploadingAvatar,
      }}
    >
      {crops ? (
        <VZAvatarEditor ref={editor} file={file} onLoadFailure={edit.refuseAvatar} />
      ) : (
        <VZAvatarUploadPreview file={file} />
      )}
    </VZModal>
  );
}
