import { beginDeed } from '@/framework/controls/deed';
import { downloadFile } from '@/framework/download/download';
import { isSafeUrl } from '@/framework/format/security';
import type { Bytes } from '@/framework/rest/readBounded';
import { t } from '@/framework/text/i18n';
import type { PreviewFile } from '@/messages/files/previewFile';
import { useHtmlAttachmentActions } from './html/runtime/useHtmlAttachment';
import { isOtherPage } from './useFileContent';

const LONGEST_LOOK_MS = 5000;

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
    async download() {
      const complain = beginDeed('base.download.failed', file.name);
      if (await leadsToPortal(file)) complain(t('base.download.failed', { values: { filename: file.name } }));
      else await downloadFile(file.url, file.name || 'file');
    },
    open() {
      if (isSafeUrl(file.url)) window.open(file.url, '_blank', 'noopener,noreferrer');
    },
  };
}

/** The browser would save the portal's page under the file's name. An answer that can't be read tells nothing. */
async function leadsToPortal(file: PreviewFile): Promise<boolean> {
  const looking = new AbortController();
  const signal = AbortSignal.any([looking.signal, AbortSignal.timeout(LONGEST_LOOK_MS)]);
  const isHeld = await fetch(file.url, { signal })
    .then(async (response) => isOtherPage(response, file) && (await response.blob()).size !== file.size)
    .catch(() => false);
  looking.abort();
  return isHeld;
}
