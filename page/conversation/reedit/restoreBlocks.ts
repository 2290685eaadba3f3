import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { formatFileSize } from '@/framework/format/fileSizes';
import { t } from '@/framework/text/i18n';
import type { MessageWrap } from '@/im/message/messageWrap';
import { canReeditRevokedMessage, MAX_REEDIT_FILE_BYTES, restoreReeditableMessageBlocks } from '@/im/message/reedit';
import { resolveSafeFileUrl } from '@/messages/files/fileUrls';
import { fetchAgain, imageBlockToPasteFile, normalizeMime, safeFileName } from '../composer/editor/pastedImage';
import { standInFor, standInForPicture } from '../composer/parts/standIn';
import type { ChatComposerContext } from '../contracts';
import { SerialQueue } from '../recovery/serialQueue';
import { type FileBlock, getReeditableMessageBlocks, type ReeditableBlock } from './reeditBlocks';

const MAX_FILE_NAME_LENGTH = 160;

type Composer = Pick<
  ChatComposerContext,
  'isLive' | 'insertContent' | 'addAttachment' | 'getAttachmentFiles' | 'focus'
>;

/**
 * The block reader is handed over as a function, so the decision rests on the same blocks that a
 * restore would use.
 */
export function canReedit(message: MessageWrap): boolean {
  return canReeditRevokedMessage(message, ZERuv.loginInfo.uid, getReeditableMessageBlocks);
}

/** Adds the content of an own revoked message to whatever the composer holds. */
export async function reeditRevokedMessage(message: MessageWrap, composer: Composer | undefined): Promise<void> {
  if (!composer || !canReedit(message)) return;
  // Each file is named by a notice of its own.
  const blocks = getReeditableMessageBlocks(message).map((block) => {
    const file = block.type === 'file' ? block.name : undefined;
    return { block, complain: beginDeed('base.revoke.reeditBlockFailed', file) };
  });
  const fetches = new SerialQueue();
  await restoreReeditableMessageBlocks(blocks, {
    // Asked anew for each block, as the composer may have gone since the last one. The remaining
    // blocks are then passed over without a notice.
    restoreBlock: ({ block, complain }) => composer.isLive && restoreBlock(block, composer, fetches, complain),
    onBlockError({ block, complain }, error) {
      console.error(`[revoke] failed to restore ${block.type} block`, error);
      complain();
    },
    onComplete: () => composer.isLive && composer.focus(),
  });
}

/** At once, with a stand-in for what has to be fetched, so that nobody sends half of the message. */
function restoreBlock(block: ReeditableBlock, composer: Composer, fetches: SerialQueue, complain: Complain): void {
  if (block.type === 'content') {
    composer.insertContent(block.content);
    return;
  }
  const isPicture = block.type === 'image';
  // The queue starts a task from a promise callback, never during this call. That is why the task
  // can use standIn, which is declared only below and itself needs this promise.
  const arrival = fetches.enqueue(async () => {
    const file = await (isPicture ? imageBlockToPasteFile(block) : remoteReeditFileToFile(block));
    // Of one that was sent meanwhile, the send tells.
    if (!file && composer.getAttachmentFiles().includes(standIn)) complain(failureOf(block));
    return file;
  });
  const standIn = isPicture ? standInForPicture(block.name, arrival) : standInFor(block.name, arrival, block.mime);
  // Not awaited, so a rejection wouldn't reach onBlockError and has to be caught here.
  composer.addAttachment([standIn], isPicture ? 'paste' : 'upload').catch(() => complain());
}

/**
 * A file's notice names the size limit whatever the cause was, since a missing address, an
 * excessive size and a fetch without result all arrive as undefined.
 */
function failureOf(block: Exclude<ReeditableBlock, { type: 'content' }>): string {
  if (block.type === 'image') return t('base.revoke.reeditAttachmentFailed');
  return t('base.revoke.reeditFileFailed', {
    values: { name: block.name, max: formatFileSize(MAX_REEDIT_FILE_BYTES) },
  });
}

async function remoteReeditFileToFile(block: FileBlock): Promise<File | undefined> {
  const address = resolveSafeFileUrl(block);
  // An unknown size counts as 0 and passes, so the limit is handed to the fetch as well.
  if (!address || (block.size ?? 0) > MAX_REEDIT_FILE_BYTES) return undefined;
  const file = await fetchAgain(address, MAX_REEDIT_FILE_BYTES);
  // The type that came with the fetched file goes first, and the block's mime serves only when
  // that is empty.
  const type = file?.type || normalizeMime(block.mime);
  return file && new File([file], safeFileName(block.name, MAX_FILE_NAME_LENGTH) || 'file', { type });
}
