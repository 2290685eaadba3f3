// What the base module needs only once somebody is signed in. It is fetched as one piece.
import { registerChatMenus } from './chatMenus';
import { registerUserInfo } from './sections/userInfoSections';
import { keepUnsentMessages } from './unsentMessages';

export { isChannelSearchEnabled as canSearch } from '@/chat/open/channelSearch';
export { onCommand } from './listeners/commands';
export { onChannelInfo, onMessage, onUploadTask } from './listeners/imEvents';

/** Runs once, when the code arrives and before any of it is used. */
export function register(): void {
  keepUnsentMessages();
  registerChatMenus();
  registerUserInfo();
}
