// What the base module needs only once somebody is signed in. It is fetched as one piece.
import { ChatContentPage } from '@/chat/ChatContentPage';
import { ZERuv } from '@/framework/app/ZERuv';

export { onCommand } from './listeners/commands';
export { onChannelInfo, onMessage, onUploadTask } from './listeners/imEvents';

export function registerConversationPage(): void {
  ZERuv.endpoints.registerConversationPage({ Page: ChatContentPage, canSearch: () => false });
}
