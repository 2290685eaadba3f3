import { clickDownloadLink } from '@/framework/download/download';
import type { Bytes } from '@/framework/rest/readBounded';
import { isFileTooLarge } from '../../sizeRules';
import { type Attachment, HtmlAttachmentError, hasCode, sanitizeAttachmentFileName } from './attachment';
import { fetchHtmlAttachment, requestSignedDownloadUrl } from './fetchAttachment';
import { assertAttachmentSession, underSession } from './sessionGuard';

const BLOB_LIFE_MS = 60_000;

/** Saves the bytes, given or fetched. A file that can't be had that way is left to the browser, by a signed link. */
export function downloadHtmlAttachment(attachment: Attachment, caller?: AbortSignal, known?: Bytes): Promise<void> {
  const name = sanitizeAttachmentFileName(attachment.name);
  return underSession(caller, async (session, signal) => {
    const bytes =
      known ??
      (await fetchHtmlAttachment(attachment, session, signal).catch((error: unknown) => {
        if (hasCode(error, 'expired', 'downloadFailed')) throw error;
      }));
    signal.throwIfAborted();
    assertAttachmentSession(session);
    if (bytes && !isFileTooLarge(bytes.length)) return saveBytesAsDownload(bytes, name);

    if (!session) throw new HtmlAttachmentError('downloadFailed');
    const link = await requestSignedDownloadUrl(attachment, session, signal);
    signal.throwIfAborted();
    clickDownloadLink(link, name, true);
  });
}

/** Never as HTML: opened, such a blob would run with the page's origin. */
function saveBytesAsDownload(bytes: Bytes, name: string): void {
  const address = URL.createObjectURL(new Blob([bytes], { type: 'application/octet-stream' }));
  const timer = setTimeout(revoke, BLOB_LIFE_MS);
  window.addEventListener('pagehide', revoke);

  function revoke() {
    clearTimeout(timer);
    window.removeEventListener('pagehide', revoke);
    URL.revokeObjectURL(address);
  }

  try {
    clickDownloadLink(address, name, false);
  } catch (error) {
    revoke();
    throw error;
  }
}
