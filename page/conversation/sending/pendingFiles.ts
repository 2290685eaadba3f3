/*
 * Checks chosen files against blocked extensions and size limits before they join the composer's
 * attachments. The first refusal found is returned as words for the user, and then no file is
 * added.
 */
import { formatFileSize } from '@/framework/format/fileSizes';
import { t } from '@/framework/text/i18n';
import { ConversationVM } from '@/im/conversation/ConversationVM';
import type { AttachmentSource, ChatComposerContext } from '../contracts';

const BLOCKED_EXTENSIONS = new Set('exe bat sh cmd msi dll php jsp apk com scr pif vbs js wsf ps1'.split(' '));

/** Adds all of the files, or none and answers why. */
export async function addPendingAttachments(
  composer: Pick<ChatComposerContext, 'getAttachmentFiles' | 'addAttachment'>,
  files: readonly File[],
  source: AttachmentSource = 'upload',
): Promise<string | undefined> {
  const refusal = refusalOf(files, composer.getAttachmentFiles());
  if (!refusal) await composer.addAttachment(files, source);
  return refusal;
}

function refusalOf(files: readonly File[], held: readonly File[]): string | undefined {
  // Only what follows the last dot counts, in lower case: "setup.EXE" gives "exe". Without a dot,
  // lastIndexOf gives -1 and the whole name is compared.
  const extensions = files.map(({ name }) => name.slice(name.lastIndexOf('.') + 1).toLowerCase());
  const extension = extensions.find((candidate) => BLOCKED_EXTENSIONS.has(candidate));
  if (extension) return t('base.conversation.upload.blockedExtension', { values: { extension } });

  const limit = ConversationVM.MAX_TOTAL_SIZE;
  const max = formatFileSize(limit);
  const tooLarge = files.find(({ size }) => size > limit);
  if (tooLarge) return t('base.conversation.upload.fileTooLarge', { values: { name: tooLarge.name, max } });
  // Files already held count too, and a total of exactly the limit still passes. Single files are
  // checked earlier, so that their notice can name the culprit.
  const total = [...held, ...files].reduce((sum, { size }) => sum + size, 0);
  return total > limit ? t('base.conversation.upload.totalTooLarge', { values: { max } }) : undefined;
}
