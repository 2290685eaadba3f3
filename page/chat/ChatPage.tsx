import { CircleAlert, MessageCircle } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { VZButton } from '@/framework/controls/VZButton';
import { NavSignalBadge } from '@/framework/im/ConnectionStatus';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener, useViewModel } from '@/framework/viewModel/useViewModel';
import { ChatVM } from './ChatVM';
import { ConversationList, ConversationListSkeleton } from './list/ConversationList';

/** The chat menu's page: the column of conversations. */
export function ChatPage() {
  const { t } = useI18n();
  const vm = useViewModel(() => new ChatVM());
  useListener(ZERuv.shared);
  return (
    <MenuColumn title={t('base.chatPage.title')} trailing={<NavSignalBadge />}>
      <ListArea vm={vm} />
    </MenuColumn>
  );
}

function ListArea({ vm }: { vm: ChatVM }) {
  const { t } = useI18n();
  if (vm.loadFailed) {
    return (
      <EmptyState
        error
        icon={<CircleAlert />}
        title={t('base.chatPage.conversationLoadFailed')}
        description={t('base.chatPage.conversationLoadFailedHint')}
        action={<VZButton onClick={vm.retryConversationLoad}>{t('base.chatPage.conversationRetry')}</VZButton>}
      />
    );
  }
  if (vm.loading) return <ConversationListSkeleton />;

  const { conversations } = vm;
  if (conversations.length === 0) {
    return (
      <EmptyState
        icon={<MessageCircle />}
        title={t('base.chatPage.emptyTitle')}
        description={t('base.chatPage.emptyDescription')}
      />
    );
  }
  return <ConversationList conversations={conversations} select={ZERuv.shared.openChannel} onOpen={vm.open} />;
}
