// An open conversation with its cells, menus and editor. It is one piece, so that no chat shows without its field.
import { ZERuv } from '@/framework/app/ZERuv';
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
}
