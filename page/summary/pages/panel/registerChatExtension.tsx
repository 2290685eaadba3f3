/*
 * Adds the summaries to chats: a button in the header and the panel beside the conversation. Both
 * views are imported dynamically, so registering them doesn't load their code.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { lateView } from '@/framework/late/lateView';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';

const ChatSummaryStarButton = lateView(
  () => import('./ChatSummaryStarButton').then((code) => code.ChatSummaryStarButton),
  null,
);
const ChatSummaryPanel = lateView(() => import('./ChatSummaryPanel').then((code) => code.ChatSummaryPanel));

/**
 * In a channel of any other type the header item yields false, which renders nothing.
 */
const TYPES_WITH_SUMMARIES = [CHANNEL_TYPE_PERSON, CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD];

export function registerSummaryChatExtension(): void {
  // The button is keyed by channel because ChatSummariesVM takes its channel at construction, so
  // another chat needs a new one.
  ZERuv.endpoints.registerChannelHeaderRightItem(
    'channelheader.summary',
    ({ channel }) =>
      TYPES_WITH_SUMMARIES.includes(channel.channelType) && (
        <ChatSummaryStarButton key={channel.getChannelKey()} channel={channel} />
      ),
    5100,
  );
  ZERuv.endpoints.registerChatSummaryPanel('chatsummarypanel', (param) => <ChatSummaryPanel {...param} />);
}
