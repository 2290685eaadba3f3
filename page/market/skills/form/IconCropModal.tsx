import { useEffect, useRef } from 'react';
import { VZAvatarEditor, type VZAvatarEditorHandle } from '@/contacts/profile/avatar/VZAvatarEditor';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';

/** A picture fills the icon, for a smaller one would leave bare edges. */
const ICON_FRAME = { size: 200, border: 40, radius: 16, minScale: 1 };

interface IconCropModalProps {
  file: File;
  /** Gets a square PNG. */
  onConfirm(image: Blob): void;
  onClose(): void;
}

/** Cuts a chosen picture to an icon. It brings the cropping library along. */
export function IconCropModal({ file, onConfirm, onClose }: IconCropModalProps) {
  const { t } = useI18n();
  const editor = useRef<VZAvatarEditorHandle>(null);
  const complain = useRef<Complain>(undefined);
  useEffect(() => {
    complain.current = beginDeed('mcp.create.iconTypeError');
  }, []);

  function confirm() {
    editor.current?.getImageScaledToCanvas()?.toBlob((image) => {
      if (!image) return;
      onConfirm(image);
      onClose();
    }, 'image/png');
  }

  function reject() {
    complain.current?.();
    onClose();
  }

  return (
    <VZModal
      visible
      width={460}
      title={t('skillMarket.crop.title')}
      onCancel={onClose}
      footerConfig={{
        onOk: confirm,
        okText: t('skillMarket.common.confirm'),
        cancelText: t('skillMarket.common.cancel'),
      }}
    >
      <VZAvatarEditor ref={editor} file={file} frame={ICON_FRAME} onLoadFailure={reject} />
    </VZModal>
  );
}
