import { useRef } from 'react';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { VZAvatarEditor, type VZAvatarEditorHandle } from './VZAvatarEditor';
import { VZAvatarUploadPreview } from './VZAvatarUploadPreview';

interface AvatarCropDialogProps {
  file: File;
  /** Otherwise the file is shown, and handed back, as it is. */
  crops?: boolean;
  /** The outline of an uncropped file. */
  shape?: 'circle' | 'bot';
  /** The dialog can't be closed meanwhile. */
  isSaving?: boolean;
  onSave(picture: File | HTMLCanvasElement): void;
  onCancel(): void;
  /** The file is no picture that the browser can read. */
  onLoadFailure(): void;
}

/** The step between picking a picture and making it an avatar. It brings the cropping library along. */
export function AvatarCropDialog({
  file,
  crops = true,
  shape,
  isSaving,
  onSave,
  onCancel,
  onLoadFailure,
}: AvatarCropDialogProps) {
  const { t } = useI18n();
  const editor = useRef<VZAvatarEditorHandle>(null);

  function save() {
    const picture = crops ? editor.current?.getImageScaledToCanvas() : file;
    if (picture) onSave(picture);
  }

  return (
    <VZModal
      visible
      width={460}
      title={t(crops ? 'base.channelAvatar.cropAvatar' : 'base.channelAvatar.previewAvatar')}
      onCancel={isSaving ? undefined : onCancel}
      footerConfig={{ okText: t('base.common.save'), onOk: save, isOkLoading: isSaving, isCancelDisabled: isSaving }}
    >
      {crops ? (
        <VZAvatarEditor ref={editor} file={file} onLoadFailure={onLoadFailure} />
      ) : (
        <VZAvatarUploadPreview file={file} shape={shape} />
      )}
    </VZModal>
  );
}
