/*
 * Releases each distinct preview URL once, skipping attachments that have none.
 */
import type { Attachment } from '../contracts';

export function revokePreviews(attachments: Iterable<Pick<Attachment, 'previewUrl'>>): void {
  for (const url of new Set(Array.from(attachments, ({ previewUrl }) => previewUrl))) {
    if (url) URL.revokeObjectURL(url);
  }
}
