import { MessageSquareOff } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { ConversationHandle } from '@/conversation/ConversationHandle';
import { ConversationSurface } from '@/conversation/ConversationSurface';
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { ThreadStatus } from '@/im/model/threads';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { threadChannel } from '@/im/threads/archiveState';
import { isParentGroupManager } from '@/im/threads/threadRights';
import { buildThreadChannelId, CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { Pane } from '../layout/Pane';
import { Supplied } from '../layout/Supplied';
import { getLegacyChatRuntime } from '../open/chatRuntime';
import { PanelHeader } from './PanelHeader';
import type { ThreadListVM } from './ThreadListVM';
import { ThreadMenu } from './ThreadMenu';
import { ThreadPanelVM } from './ThreadPanelVM';
import { ThreadsFailure } from './ThreadsFailure';
import type { GroupRights } from './useGroupRights';

/** What the page that holds the panel gives to the shown thread. */
export interface ThreadDetailHost {
  activePreviewMessageId?: string;
  bindConversationContext(view: ConversationHandle): () => void;
  onThreadDeleted(thread: ThreadRecord): void;
  onClose(): void;
}

interface ThreadDetailProps extends ThreadDetailHost {
  list: ThreadListVM;
  shortId: string;
  rights: GroupRights;
  back: { label: string; onClick(): void };
}

/**
 * One thread's conversation, in which one can write before the thread's record has come. Its message-push page lies on top,
 * so that what waits in the composer stays.
 */
export function ThreadDetail({ list, shortId, rights, back, ...host }: ThreadDetailProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ThreadPanelVM(list, shortId));
  const [showsWebhooks, setShowsWebhooks] = useState(false);
  const { groupNo } = list;
  const group = useMemo(() => new Channel(groupNo, CHANNEL_TYPE_GROUP), [groupNo]);
  const channel = useMemo(() => threadChannel(buildThreadChannelId(groupNo, shortId)), [groupNo, shortId]);
  const { thread } = vm;
  const name = thread?.name || t('base.module.thread.fallbackName');

  const drawWebhooks = () =>
    ZERuv.endpoints.channelWebhookPanel({
      channel: group,
      isManager: isParentGroupManager(groupNo),
      threadShortId: shortId,
    });

  const menu = (
    <ThreadMenu
      shown={vm}
      rights={rights}
      onOpenWebhooks={() => setShowsWebhooks(true)}
      onDeleted={host.onThreadDeleted}
    />
  );

  return (
    <>
      <Pane covered={showsWebhooks}>
        <PanelHeader title={name} back={back} actions={menu} onClose={host.onClose} />
        {vm.failure && !thread ? (
          <MissingThread vm={vm} failure={vm.failure} />
        ) : (
          <ConversationSurface
            mode="auxiliary"
            client={getLegacyChatRuntime().client}
            channel={channel}
            errorModuleName={t('base.threadPanel.messagesModuleName')}
            bindConversationContext={host.bindConversationContext}
            conversationProps={{
              activePreviewMessageId: host.activePreviewMessageId,
              inputNotice:
                thread?.status === ThreadStatus.Archived ? t('base.threadPanel.archivedInputNotice') : undefined,
              onMessageSent: vm.onMessageSent,
            }}
          />
        )}
      </Pane>
      {showsWebhooks && (
        <Pane>
          <PanelHeader
            title={t('base.threadPanel.webhookTitle', { values: { name } })}
            back={{ label: t('base.threadPanel.backToThread'), onClick: () => setShowsWebhooks(false) }}
            onClose={host.onClose}
          />
          <div className="vz-threads__webhooks">
            <ErrorBoundary>
              <Supplied draw={drawWebhooks} />
            </ErrorBoundary>
          </div>
        </Pane>
      )}
    </>
  );
}

function MissingThread({ vm, failure }: { vm: ThreadPanelVM; failure: NonNullable<ThreadPanelVM['failure']> }) {
  const { t } = useI18n();
  if (!failure.notFound) {
    const title = t('base.threadPanel.openFailedRetry');
    return <ThreadsFailure title={title} reason={failure.reason} onRetry={() => void vm.load()} />;
  }
  return (
    <EmptyState className="vz-threads__state" icon={<MessageSquareOff />} title={t('base.threadPanel.notFound')} />
  );
}
