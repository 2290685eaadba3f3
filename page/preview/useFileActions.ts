import { beginDeed } from '@/framework/controls/deed';
import { downloadFile } from '@/framework/download/download';
import { isSafeUrl } from '@/framework/format/security';
import type { Bytes } from '@/framework/rest/readBounded';
import type { PreviewFile } from '@/messages/files/previewFile';
import { useHtmlAttachmentActions } from './html/runtime/useHtmlAttachment';

export interface FileActions {
  /** A download is being prepared. */
  pending: boolean;
  download(): Promise<void>;
  /** In a new tab; from the shell, in the system's browser. */
  open(): void;
}

/** `bytes` spare an HTML attachment its second download. */
export function useFileActions(file: PreviewFile, bytes?: Bytes): FileActions {
  const attachment = useHtmlAttachmentActions(file, bytes, () => beginDeed('base.htmlAttachment.downloadFailed'));
  if (attachment.enabled) return attachment;
  return {
    pending: false,
    download: () => downloadFile(file.url, file.name || 'file'),
    open() {
      if (isSafeUrl(file.url)) window.open(file.url, '_blank', 'noopener,noreferrer');
    },
  };
}
