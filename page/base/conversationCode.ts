// An open conversation with its cells, menus and editor. It is one piece, so that no chat shows without its field.
import { cardRenderer } from '@/bots/cards/CardMount';
import { ThreadPanel } from '@/chat/threads/lateThreadPanel';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { multipart } from '@/im/upload/mediaUploadTask';
import { cellOf } from './cells';
import { registerChannelHeaderRightItems, registerChatToolbars } from './chatControls';
import { registerMessageContextMenus } from './messageMenu/registerMessageMenu';

export { ChatContentPage } from '@/chat/ChatContentPage';

/** Runs once, when the code arrives and before any of it is used. */
export function register(): void {
  ZERuv.messageManager.registerMessageFactor(cellOf);
  registerMessageContextMenus();
  registerChatToolbars();
  registerChannelHeaderRightItems();
  // Otherwise the first chat with cards would show their words, and then jump.
  const { conversations } = currentImRuntime().conversationManager;
  const endsWithCard = conversations.some(
    ({ lastMessage }) => lastMessage?.contentType === MessageContentTypeConst.interactiveCard,
  );
  if (endsWithCard) cardRenderer.fetchAhead();
  // A file that a later release has replaced is gone, and a message can't ask for a reload.
  multipart.fetchAhead();
  // Whoever opens a thread types on at once.
  ThreadPanel.code.fetchAhead();
}
