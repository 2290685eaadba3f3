import { useEffect, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { ConversationWindow } from '@/conversation/ConversationWindow';
import { ZERuv } from '@/framework/app/ZERuv';
import { rightPane } from '@/framework/leaving/places';
import type { ConversationPageProps } from '@/framework/navigation/conversationOpener';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { channelNameText } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { ChatContentVM } from './open/ChatContentVM';
import { HeaderActions, HeaderAvatar, HeaderTitle } from './open/ConversationHeader';
import { getLegacyChatRuntime } from './open/chatRuntime';
import { PanelsVM } from './open/PanelsVM';
import { SidePanels } from './open/SidePanels';
import './ChatContentPage.css';

/** The open conversation with at most one panel, in the right pane. Another conversation gets another page. */
export function ChatContentPage({
  channel,
  initLocateMessageSeq,
  initialShowChannelSearch,
  ref,
}: ConversationPageProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ChatContentVM(channel));
  const panels = useViewModel(() => new PanelsVM(channel));
  const page = useRef<HTMLDivElement>(null);
  const named = useChannelInfo(vm.channel, { untilNamed: true });
  const name = channelNameText(named);
  const { editOn, checkedCount: count } = vm.selection;

  // Not a passive effect: a page that is being replaced must not hear what is meant for its successor.
  useLayoutEffect(() => (page.current ? panels.attach(page.current) : undefined), [panels]);
  useEffect(() => {
    if (initialShowChannelSearch) panels.openSearch();
  }, [panels, initialShowChannelSearch]);
  useImperativeHandle(
    ref,
    () => ({
      // The conversation was opened once more. An embedding has nothing to show here, so it is shown at once.
      updateWorkspaceEmbedding(_embedding, onShown) {
        onShown?.();
        panels.uncover();
        // After the panel that this may close, which gives its focus back.
        panels.notifyListener(() => vm.view?.focusComposer());
      },
      locateMessage(messageSeq) {
        panels.uncover();
        void vm.view?.locateMessage(messageSeq);
        // A search beside it keeps the focus for its next hit. Whatever has closed gives it back to its button, which
        // would take the answer that is typed now.
        panels.notifyListener(() => document.activeElement?.closest('.vz-chat-panel') || vm.view?.focusComposer());
      },
    }),
    [panels, vm],
  );

  return (
    <div
      ref={page}
      className="vz-chat-content"
      data-chat-panel-layout={panels.hasColumn ? panels.layout : undefined}
      data-chat-parent-hidden={panels.coversConversation || undefined}
    >
      <section className="vz-chat-content__conversation" aria-label={name}>
        <ConversationWindow
          {...getLegacyChatRuntime()}
          channel={vm.channel}
          inactive={panels.coversConversation || panels.state.showChannelSetting}
          errorModuleName={t('base.chatPage.chatModuleName')}
          header={{
            onBack: () => rightPane.leave(() => ZERuv.routeRight.pop()),
            avatar: <HeaderAvatar channel={vm.channel} info={named.info} />,
            title: <HeaderTitle channel={vm.channel} name={name} loading={named.loading} />,
            actions: <HeaderActions panels={panels} />,
          }}
          selection={{
            active: editOn,
            label: t('base.chatPage.selectionCount', { values: { count } }),
            cancelLabel: t('base.common.cancel'),
            onCancel: vm.cancelSelection,
          }}
          conversationProps={{
            initLocateMessageSeq,
            activePreviewMessageId: panels.state.previewFile?.messageId,
            inputNotice: vm.isArchivedThread ? t('base.chatPage.archivedThreadNotice') : undefined,
            onContext: vm.onContext,
            onSelectionStateChange: vm.onSelectionStateChange,
            onMessageSent: vm.onMessageSent,
            onOpenThreadPanel: panels.openThread,
            onOpenWebhookPreview: panels.openWebhookPreview,
          }}
        />
      </section>
      <SidePanels panels={panels} view={vm.view} />
    </div>
  );
}
