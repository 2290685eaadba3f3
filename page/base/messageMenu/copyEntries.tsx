/*
 * Offers copying for text and rich text messages, and separately for images. The text item prefers
 * several selected messages, then a selected passage, then the whole message as it is currently
 * shown. The image item resolves the address of the picture and leaves the copying to a helper.
 * Both report failure under the same text key.
 */
import { Copy } from 'lucide-react';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { getEffectiveContent } from '@/im/message/effectiveContent';
import { isMessageAuthorAi } from '@/im/services/messageClasses';
import { PlainTextContent } from '@/imClient/contents';
import type { Message } from '@/imClient/records';
import { copyImageToClipboard } from '@/messages/clipboard/copyImage';
import { copyRichTextToClipboard } from '@/messages/clipboard/copyRichText';
import { withSpelledLinks } from '@/messages/clipboard/writtenLinks';
import { ImageContent } from '@/messages/images/imageContent';
import { RichTextContent } from '@/messages/text/richTextContent';
import type { MenuEntry } from './menuEntry';

const COPY_FAILED = 'base.module.contextMenus.copyFailed';

export const copyEntry: MenuEntry = (message, context) => {
  const { content, messageID, fromUID } = message;
  if (!(content instanceof PlainTextContent || content instanceof RichTextContent)) return undefined;
  // This and the next value are taken while the menu is built, so the click works with the
  // selection as it was then, even if opening or using the menu has changed it.
  const selection = context.getCachedSelectedText();
  const isAmongSelected = context.isAmongSelected();
  return {
    actionKey: 'copy',
    group: 'processing',
    title: t('base.module.contextMenus.copy'),
    icon: <Copy />,
    testid: 'ctx-message-copy',
    async onClick() {
      const is_ai_msg = isMessageAuthorAi(fromUID);
      Zoz.shared.track('message_copied', { object_id: messageID, message_id: messageID, is_ai_msg });
      const complain = beginDeed(COPY_FAILED);
      // Several are copied as by the keyboard. The browser wants that within the click.
      const copied = isAmongSelected
        ? document.execCommand('copy')
        : await (selection ? copyToClipboard(selection) : copyWhole(message));
      // The copying answers only yes or no, so there is no reason to pass on.
      if (!copied) complain(undefined, { tone: 'warning' });
    },
  };
};

/** Copies what is shown: the edited text, or all of a stream. */
async function copyWhole(message: Message): Promise<boolean> {
  // A message "hi" that was edited to "edited" gives "edited", and a stream of "hi" and " there"
  // gives "hi there".
  const content = getEffectiveContent(message);
  if (content instanceof RichTextContent) {
    // Both a rejection and a plain false lead to the second try, which copies the text without its
    // formatting.
    return (await copyRichTextToClipboard(content).catch(() => false)) || copyToClipboard(content.plain);
  }
  // Assistants write Markdown, and it is copied as such.
  const { conversationDigest: text } = content;
  return copyToClipboard(isMessageAuthorAi(message.fromUID) ? text : withSpelledLinks(text));
}

export const copyImageEntry: MenuEntry = ({ content }) => {
  // Yields false for other content and an empty value for an image without an address, and either
  // way there is no item.
  const path = content instanceof ImageContent && (content.url || content.remoteUrl);
  if (!path) return undefined;
  return {
    actionKey: 'copyImage',
    group: 'processing',
    title: t('base.module.contextMenus.copyImage'),
    icon: <Copy />,
    onClick() {
      const complain = beginDeed(COPY_FAILED);
      // The promise is returned so that the caller can wait for the outcome. A thrown value that
      // isn't an Error passes false instead of a reason.
      return copyImageToClipboard(ZERuv.dataSource.commonDataSource.getImageURL(path)).then(
        () => toast.success(t('base.module.contextMenus.copyImageSuccess')),
        (error) => complain(error instanceof Error && error.message, { tone: 'warning' }),
      );
    },
  };
};
