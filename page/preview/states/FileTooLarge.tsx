/*
 * Replaces the preview of a file that is too large with a notice and a download button. The button
 * can be used on its own too, and takes its pending state and its action from useFileActions.
 */
import { Download, FileExclamationPoint } from 'lucide-react';
import { VZButton, type VZButtonProps } from '@/framework/controls/VZButton';
import { formatFileSize } from '@/framework/format/fileSizes';
import type { Bytes } from '@/framework/rest/readBounded';
import { useI18n } from '@/framework/text/I18nProvider';
import type { PreviewFile } from '@/messages/files/previewFile';
import { useFileActions } from '../useFileActions';
import { RendererState } from './RendererState';

/**
 * A size left out falls back to the file's own, then to 0, which drops the description.
 */
export function FileTooLarge({ file, size = file.size ?? 0 }: { file: PreviewFile; size?: number }) {
  const { t } = useI18n();
  return (
    <RendererState
      type="empty"
      icon={<FileExclamationPoint />}
      message={t('base.filePreview.largeFileTitle')}
      description={size > 0 && t('base.filePreview.largeFileMessage', { values: { size: formatFileSize(size) } })}
    >
      <DownloadFileButton file={file} variant="primary" />
    </RendererState>
  );
}

/**
 * The caller's props are spread last, so an onClick or loading among them replaces the default.
 */
export function DownloadFileButton({ file, bytes, ...button }: { file: PreviewFile; bytes?: Bytes } & VZButtonProps) {
  const { t } = useI18n();
  const { pending, download } = useFileActions(file, bytes);
  return (
    <VZButton icon={<Download />} loading={pending} onClick={download} {...button}>
      {t('base.filePreview.downloadFile')}
    </VZButton>
  );
}
