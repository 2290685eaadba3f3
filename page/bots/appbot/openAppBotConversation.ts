import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import {
  fetchCurrentImChannelInfo,
  getCurrentImChannelInfo,
  setCurrentImChannelInfoCache,
} from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import { Channel } from '@/imClient/records';
import type { AppBot } from './appBotService';

/** Shows the app's chat beside the list. `onShown` isn't called when the user keeps the chat that was open. */
export function openAppBotConversation(bot: AppBot, onShown: () => void): void {
  const channel = new Channel(bot.uid, CHANNEL_TYPE_PERSON);
  trackAppOpened(bot);
  seedChannelInfo(channel, bot.displayName);
  currentImRuntime().conversationManager.createEmptyConversation(channel);
  ZERuv.endpoints.showConversation(channel, { underCurrentMenu: true, onCommitted: onShown });
}

function trackAppOpened({ uid, displayName, scope }: AppBot): void {
  if (ZERuv.remoteConfig.zunoAssistantUids.includes(uid)) {
    Zoz.shared.track('zuno_assistant_opened', { source: 'app_bot_list' });
  } else {
    Zoz.shared.track('app_opened', { app_name: displayName, app_category: scope });
  }
}

/** The chat has its name, and is a bot's, from the first frame. */
function seedChannelInfo(channel: Channel, name: string): void {
  const known = getCurrentImChannelInfo(channel);
  const displayName = textOf(known?.orgData.remark).trim() || name;
  const orgData = { ...known?.orgData, robot: 1, name, displayName };
  setCurrentImChannelInfoCache({ ...known, channel, title: name, orgData });
  // Nobody else asks for a record that is there, and this one lacks the commands and the user's settings.
  if (!known) fetchCurrentImChannelInfo(channel).catch(() => {});
}
