/*
 * Puts a conversation into a managed window of the chat client that the host supplies. The
 * window's render function picks between the conversation and an error state, whose button calls
 * the window's own `retry`. Errors thrown while the conversation is drawn take another path and
 * end in the error boundary around it.
 */
import type { CSSProperties } from 'react';
import { ChatProvider } from '@/framework/chatClient/ChatProvider';
import type { ChatHostCapabilities } from '@/framework/chatClient/chatContext';
import { ManagedConversationWindow } from '@/framework/chatClient/ManagedConversationWindow';
import type { ManagedChatClient } from '@/framework/chatClient/managedChatClient';
import { classNames } from '@/framework/controls/classNames';
import { EmptyState } from '@/framework/controls/EmptyState';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Channel } from '@/imClient/records';
import { type BindConversation, Conversation } from './Conversation';
import type { ConversationProps } from './conversationProps';

export interface ConversationSurfaceProps {
  client: ManagedChatClient;
  channel: Channel;
  hostCapabilities?: ChatHostCapabilities;
  /** An auxiliary surface stands beside the primary one and takes no lease. */
  mode?: 'primary' | 'auxiliary';
  className?: string;
  style?: CSSProperties;
  /** Names what failed when the view can't be drawn. */
  errorModuleName?: string;
  /** What it answers is called when that view goes, also by an error. */
  bindConversationContext?: BindConversation;
  /**
   * The two that are left out are set here from `channel` and `mode`, so the conversation can't
   * differ from the channel that the window was given.
   */
  conversationProps?: Omit<ConversationProps, 'channel' | 'isAuxiliary'>;
}

/** A conversation without a header. It fills a flex column. */
export function ConversationSurface(props: ConversationSurfaceProps) {
  const { client, channel, hostCapabilities, mode = 'primary', className, style } = props;
  const { t } = useI18n();

  // The key joins mode and channel, so a change of either mounts everything below it anew.
  // `Conversation` creates its view once, for the channel it starts with, and would otherwise go
  // on with the old one. A caught error also ends with its channel.
  const conversation = (
    <ErrorBoundary key={`${mode} ${channel.getChannelKey()}`} moduleName={props.errorModuleName}>
      <Conversation
        {...props.conversationProps}
        channel={channel}
        isAuxiliary={mode === 'auxiliary'}
        bind={props.bindConversationContext}
      />
    </ErrorBoundary>
  );
  const failure = (retry: () => void) => (
    <EmptyState
      error
      title={t('base.conversation.openFailed')}
      action={<VZButton onClick={retry}>{t('base.conversation.retry')}</VZButton>}
    />
  );

  return (
    <ChatProvider client={client} host={hostCapabilities}>
      <ManagedConversationWindow
        channel={{ channelId: channel.channelID, channelType: channel.channelType }}
        activate={mode === 'primary'}
        className={classNames('vz-chat-conversation-surface', className)}
        style={style}
      >
        {({ error, retry }) => (error ? failure(retry) : conversation)}
      </ManagedConversationWindow>
    </ChatProvider>
  );
}
