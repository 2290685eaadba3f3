import { generateUUID } from '@/framework/app/deviceIdentity';
import type { MailAttachment, OutgoingAttachment } from '../gateway/records';

const UNKNOWN_TYPE = 'application/octet-stream';

export interface MailComposerAttachment extends OutgoingAttachment {
  /** Tells a file from one that was attached twice, also on the next page. */
  id: string;
  /** In bytes. */
  size: number;
  /** The draft has it, and the page doesn't yet. */
  missing?: MailAttachment;
  /** A page that has ended had it, and only the user can attach it again. */
  isLost?: boolean;
}

/** The files of a mail, beside those that its draft had. */
export interface MailFiles {
  attachments: readonly MailComposerAttachment[];
  initial: readonly MailComposerAttachment[];
}

export function storedAttachment(missing: MailAttachment): MailComposerAttachment {
  const { filename, contentType, size } = missing;
  return { id: generateUUID(), filename, contentType, content: '', size, missing };
}

/** Does to the files that a draft has now what its writer did to the earlier ones. */
export function changeLikewise(
  stored: readonly MailComposerAttachment[],
  { attachments, initial }: MailFiles,
): MailComposerAttachment[] {
  const isAmong = (files: readonly MailComposerAttachment[], { id }: MailComposerAttachment) =>
    files.some((each) => each.id === id);
  const likeIt = ({ filename }: MailComposerAttachment, place: number) =>
    [stored[place], ...stored].find((file) => file?.filename === filename);
  const removed = initial.map((file, place) => (isAmong(attachments, file) ? undefined : likeIt(file, place)));
  return [
    ...stored.filter((file) => !removed.includes(file)),
    ...attachments.filter((file) => !isAmong(initial, file)),
  ];
}

/** Each takes the place of a lost one of its name. */
export function withAdded(
  attachments: readonly MailComposerAttachment[],
  added: readonly MailComposerAttachment[],
): readonly MailComposerAttachment[] {
  return added.reduce((files, file) => {
    const lost = files.find(({ isLost, filename }) => isLost && filename === file.filename);
    return [...files.filter((each) => each !== lost), file];
  }, attachments);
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
  const type = contentType || blob.type || UNKNOWN_TYPE;
  return { id: generateUUID(), filename, contentType: type, content, size: blob.size };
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
