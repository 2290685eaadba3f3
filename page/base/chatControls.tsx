// The buttons that the composer and a conversation's header get from this module.
import { AtSign, Search } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { IconButton } from '@/framework/controls/IconButton';
import { IconClick } from '@/framework/controls/IconClick';
import { useI18n } from '@/framework/text/I18nProvider';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import type { MessageConversationContext } from '@/messages/contracts';
import { EmojiToolbar } from '@/messages/emoji/EmojiToolbar';
import { FileToolbar } from '@/messages/files/FileToolbar';
import { isChannelSearchEnabled } from '@/search/channel/channelSearch';

/**
 * Each toolbar is registered as a function of the conversation's context, so one registration
 * serves all conversations.
 */
export function registerChatToolbars(): void {
  const { endpoints } = ZERuv;
  endpoints.registerChatToolbar('chattoolbar.emoji', (context) => <EmojiToolbar conversationContext={context} />);
  // In a chat with one person the condition gives false, which React draws as nothing.
  endpoints.registerChatToolbar(
    'chattoolbar.mention',
    (context) => context.channel().channelType !== CHANNEL_TYPE_PERSON && <MentionButton context={context} />,
  );
  endpoints.registerChatToolbar('chattoolbar.file', (context) => <FileToolbar conversationContext={context} />);
}

/**
 * The condition runs whenever the header's items are asked for. Search can thus be switched on or
 * off later without registering the button again.
 */
export function registerChannelHeaderRightItems(): void {
  ZERuv.endpoints.registerChannelHeaderRightItem(
    'channelheader.search',
    ({ channel }) => isChannelSearchEnabled(channel) && <ChatSearchEntryButton channel={channel} />,
    4900,
  );
}

/**
 * A component of its own, since useI18n is a hook and the registered function is a plain callback.
 * The input is looked up at the click, and without one nothing is inserted.
 */
function MentionButton({ context }: { context: MessageConversationContext }) {
  const { t } = useI18n();
  return (
    <IconClick
      icon={<AtSign />}
      title={t('base.module.chatToolbars.mention')}
      onClick={() => context.messageInputContext()?.insertText('@')}
    />
  );
}

/**
 * Opens nothing itself: it emits the channel's id and type on the bus, and a listener has to show
 * the search. The event spells the id channelId, unlike the channel's own channelID.
 */
function ChatSearchEntryButton({ channel: { channelID, channelType } }: { channel: Channel }) {
  const { t } = useI18n();
  return (
    <IconButton
      icon={<Search />}
      label={t('base.module.channelSettings.messageHistory')}
      data-testid="channel-search-entry"
      onClick={() => ZERuv.mittBus.emit('vz:open-channel-search', { channelId: channelID, channelType })}
    />
  );
}
