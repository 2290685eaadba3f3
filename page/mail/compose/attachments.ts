import type { OutgoingAttachment } from '../gateway/records';

const UNKNOWN_TYPE = 'application/octet-stream';

let lastId = 0;

export interface MailComposerAttachment extends OutgoingAttachment {
  /** Tells a file from one that was attached twice. */
  id: number;
  /** In bytes. */
  size: number;
}

export function fileToAttachment(file: File): Promise<MailComposerAttachment> {
  return blobToAttachment(file, file.name, file.type);
}

export async function blobToAttachment(
  blob: Blob,
  filename: string,
  contentType: string,
): Promise<MailComposerAttachment> {
  const content = await readBase64(blob);
  return { id: ++lastId, filename, contentType: contentType || blob.type || UNKNOWN_TYPE, content, size: blob.size };
}

/** The browser encodes a file beside the page's own thread, but gives it as a data address only. */
function readBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => {
      const address = String(reader.result);
      // That of an empty file may end before the comma.
      const comma = address.indexOf(',');
      resolve(comma < 0 ? '' : address.slice(comma + 1));
    };
    reader.onerror = () => reject(reader.error ?? new Error('File read failed'));
    reader.readAsDataURL(blob);
  });
}
