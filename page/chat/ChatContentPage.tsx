import { useCallback, useEffect, useImperativeHandle, useRef } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { addCurrentImChannelInfoListener } from '@/framework/im/currentImChannels';
import type { ConversationPageProps } from '@/framework/navigation/conversationOpener';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { channelNameText, getImChannelDisplayName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { parentGroupOf } from '@/im/model/quietChannels';
import type { Channel } from '@/imClient/records';
import { chatPageTitleController } from './chatPageTitleController';
import { MessageField } from './content/MessageField';
import { MessageList } from './content/MessageList';
import { PacedConversationVM } from './content/PacedConversationVM';
import './ChatContentPage.css';

/** The open conversation, in the right pane. */
export function ChatContentPage({ channel, initLocateMessageSeq, ref }: ConversationPageProps) {
  const { t } = useI18n();
  const named = useChannelInfo(channel);
  const parentName = getImChannelDisplayName(useChannelInfo(parentGroupOf(channel)).info);
  const name = channelNameText(named);
  // An embedding has nothing to show here, so it is shown at once.
  useImperativeHandle(ref, () => ({ updateWorkspaceEmbedding: (_embedding, onShown) => onShown?.() }), []);
  useWindowTitle(channel);

  return (
    <section className="vz-sheet" aria-label={name}>
      <header className="vz-sheet__head" data-desktop-chrome="header">
        <div className="vz-sheet__title">
          <h2 className="vz-sheet__name" title={name}>
            {name}
          </h2>
          {parentName && <p className="vz-sheet__meta">{parentName}</p>}
        </div>
        {named.info?.orgData.robot === 1 && <AiBadge />}
      </header>
      <ErrorBoundary moduleName={t('base.chatPage.chatModuleName')}>
        <Conversation channel={channel} locateSeq={initLocateMessageSeq} name={getImChannelDisplayName(named.info)} />
      </ErrorBoundary>
    </section>
  );
}

function Conversation({ channel, locateSeq, name }: { channel: Channel; locateSeq: number; name: string }) {
  const vm = useViewModel(() => new PacedConversationVM(channel, locateSeq));
  const field = useRef<HTMLTextAreaElement>(null);
  const focusField = useCallback(() => field.current?.focus({ preventScroll: true }), []);
  useEffect(() => () => vm.markUnread(), [vm]);
  return (
    <>
      <MessageList vm={vm} passFocus={focusField} />
      <MessageField ref={field} channel={vm.channel} name={name} onSend={(content) => vm.sendMessage(content)} />
    </>
  );
}

function useWindowTitle(channel: Channel): void {
  useEffect(() => {
    const page = {};
    chatPageTitleController.activate(channel, page);
    const stop = addCurrentImChannelInfoListener((info) => chatPageTitleController.handleChannelInfoChanged(info));
    return () => {
      stop();
      chatPageTitleController.deactivate(page);
    };
  }, [channel]);
}
