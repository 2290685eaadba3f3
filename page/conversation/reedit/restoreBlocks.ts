import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { formatFileSize } from '@/framework/format/files';
import { t } from '@/framework/text/i18n';
import type { MessageWrap } from '@/im/message/messageWrap';
import { canReeditRevokedMessage, MAX_REEDIT_FILE_BYTES, restoreReeditableMessageBlocks } from '@/im/message/reedit';
import { resolveSafeFileUrl } from '@/messages/files/fileUrls';
import { RichTextImagePlaceholder } from '@/messages/text/richTextContent';
import { imageBlockToPasteFile, normalizeMime, readCapped, safeFileName } from '../composer/editor/pastedImage';
import type { ChatComposerContext } from '../contracts';
import { type FileBlock, getReeditableMessageBlocks, type ReeditableBlock } from './reeditBlocks';

const MAX_FILE_NAME_LENGTH = 160;

type Composer = Pick<ChatComposerContext, 'isLive' | 'insertContent' | 'addAttachment' | 'focus'>;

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
  await restoreReeditableMessageBlocks(blocks, {
    restoreBlock: ({ block, complain }) => composer.isLive && restoreBlock(block, composer, complain),
    onBlockError({ block, complain }, error) {
      console.error(`[revoke] failed to restore ${block.type} block`, error);
      complain();
    },
    onComplete: () => composer.isLive && composer.focus(),
  });
}

async function restoreBlock(block: ReeditableBlock, composer: Composer, complain: Complain): Promise<void> {
  if (block.type === 'content') return composer.insertContent(block.content);
  const file = await (block.type === 'image' ? imageBlockToPasteFile(block) : remoteReeditFileToFile(block));
  if (!composer.isLive) return;
  if (file) {
    await composer.addAttachment([file], block.type === 'image' ? 'paste' : 'upload');
  } else if (block.type === 'image') {
    composer.insertContent(RichTextImagePlaceholder);
    complain(t('base.revoke.reeditAttachmentFailed'));
  } else {
    const values = { name: block.name, max: formatFileSize(MAX_REEDIT_FILE_BYTES) };
    complain(t('base.revoke.reeditFileFailed', { values }));
  }
}

async function remoteReeditFileToFile(block: FileBlock): Promise<File | undefined> {
  const address = resolveSafeFileUrl(block);
  if (!address || (block.size ?? 0) > MAX_REEDIT_FILE_BYTES) return undefined;
  try {
    const response = await fetch(address, { mode: 'cors', credentials: 'omit' });
    const chunks = response.ok ? await readCapped(response, MAX_REEDIT_FILE_BYTES) : undefined;
    const type = normalizeMime(response.headers.get('Content-Type') || block.mime);
    return chunks && new File(chunks, safeFileName(block.name, MAX_FILE_NAME_LENGTH) || 'file', { type });
  } catch {
    return undefined;
  }
}
