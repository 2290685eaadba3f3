// What the base module needs only once somebody is signed in. It is fetched as one piece.
import { registerBotDetail } from '@/bots/detail/registerBotDetail';
import { registerWebhooks } from '@/bots/webhooks/registerWebhooks';
import { registerChannelSettings } from '@/contacts/channelSettings/registerChannelSettings';
import { registerGroupCreate } from '@/contacts/groupCreate/registerGroupCreate';
import { registerContacts } from '@/contacts/registerContacts';
import { registerPreview } from '@/preview/registerPreview';
import { registerSearch } from '@/search/registerSearch';
import { alertAfterOutages } from './alerts/afterOutage';
import { registerChatMenus } from './chatMenus';
import { registerUserInfo } from './sections/userInfoSections';
import { keepUnsentMessages } from './unsentMessages';

export { isChannelSearchEnabled as canSearch } from '@/search/channel/channelSearch';
export { onCommand } from './listeners/commands';
export { onChannelInfo, onMessage, onUploadTask } from './listeners/imEvents';

/** Runs once, when the code arrives and before any of it is used. */
export function register(): void {
  keepUnsentMessages();
  alertAfterOutages();
  registerChatMenus();
  registerUserInfo();
  registerContacts();
  registerChannelSettings();
  registerWebhooks();
  registerPreview();
  registerSearch();
  registerBotDetail();
  registerGroupCreate();
}
