/*
 * Draws the sidebar column of conversations from one ChatVM. Changes come by two routes: the page
 * redraws when the view model or ZERuv.shared notifies, while the tabs, the list area and the
 * category dialog also listen to vm.lists, which notifies after each recomputation of rows and
 * counts. A new message therefore redraws those small components and leaves the header and the
 * search entry alone. Clicks go back through the view model's arrow functions, which can be passed
 * on without binding.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { EmptyState } from '@/framework/controls/EmptyState';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { Skeleton } from '@/framework/controls/Skeleton';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import { VZButton } from '@/framework/controls/VZButton';
import { NavSignalBadge } from '@/framework/im/ConnectionStatus';
import { lateView } from '@/framework/late/lateView';
import { useLateCode } from '@/framework/late/useLateCode';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener, useViewModel } from '@/framework/viewModel/useViewModel';
import { ChatVM } from './ChatVM';
import { CreateCategory } from './followed/CreateCategory';
import { ConversationList } from './list/ConversationList';
import { recentRowMenu } from './list/rowMenu';
import { AddMenu } from './sidebar/AddMenu';
import { GlobalSearchEntry } from './sidebar/GlobalSearchEntry';
import { NoConversations } from './sidebar/NoConversations';
import { SidebarTabs } from './sidebar/SidebarTabs';
import './ChatPage.css';

/** It brings the code for dragging along. */
const FollowedList = lateView(() => import('./followed/FollowedList').then((code) => code.FollowedList));

/** The chat menu's page: the column of conversations. */
export function ChatPage() {
  const { t } = useI18n();
  const vm = useViewModel(() => new ChatVM());
  const { follow, activeTab } = vm;
  // The offers of an empty list go when it fills, and its rows when it empties.
  const list = useFocusRescue('[data-arrow-stop], .vz-state button');
  // ListArea reads openChannel as a plain property and does not listen to ZERuv.shared itself, so
  // the selected row follows because this page draws again and takes ListArea along.
  useListener(ZERuv.shared);
  // Beside the requests for the lists, not after them.
  useLateCode(FollowedList.code, activeTab === 'follow');

  // On "Recent" the menu gets undefined in place of a handler, because a new category belongs to
  // "Following".
  const actions = (
    <div className="vz-chat-sidebar__actions">
      <NavSignalBadge />
      <AddMenu onCreateCategory={activeTab === 'follow' ? () => follow.askForCategory() : undefined} />
    </div>
  );
  // An unknown space name is an empty string and not undefined, so the title needs || to fall back
  // to the app's name.
  return (
    <MenuColumn label={t('base.chatPage.title')} title={vm.spaceName || ZERuv.config.appName} trailing={actions}>
      <ListTabs vm={vm} />
      {ZERuv.endpoints.isFilled('globalSearch') && (
        <GlobalSearchEntry open={vm.showGlobalSearch} onOpenChange={vm.setShowGlobalSearch} />
      )}
      <div ref={list} className="vz-chat-sidebar__list" tabIndex={-1}>
        <ErrorBoundary moduleName={t('base.chatPage.conversationListModuleName')}>
          <ListArea vm={vm} />
        </ErrorBoundary>
      </div>
      <CategoryDialog vm={vm} />
    </MenuColumn>
  );
}

function ListTabs({ vm }: { vm: ChatVM }) {
  useListener(vm.lists);
  return <SidebarTabs activeTab={vm.activeTab} onSelect={vm.selectTab} {...vm.unread} />;
}

function CategoryDialog({ vm: { lists, follow } }: { vm: ChatVM }) {
  // FollowVM reports its changes through onChange, which ends in vm.lists and not in the view
  // model's own notification. Without this listener the dialog would miss that creation was set or
  // cleared.
  useListener(lists);
  if (!follow.creation) return null;
  return (
    <CreateCategory
      existingNames={follow.categories.data.map(({ name }) => name)}
      onConfirm={follow.createCategory}
      onCancel={follow.cancelCreation}
    />
  );
}

function ListArea({ vm }: { vm: ChatVM }) {
  const { t } = useI18n();
  useListener(vm.lists);
  const select = ZERuv.shared.openChannel;
  // Failure is tested before loading, so the retry button shows even when both flags are set. It
  // covers both tabs, since each is built from the same conversation store.
  if (vm.loadFailed) {
    return (
      <EmptyState
        error
        title={t('base.chatPage.conversationLoadFailed')}
        description={t('base.chatPage.conversationLoadFailedHint')}
        action={
          <VZButton variant="primary" size="sm" onClick={vm.retryConversationLoad}>
            {t('base.chatPage.conversationRetry')}
          </VZButton>
        }
      />
    );
  }
  if (vm.loading) return <Skeleton label={t('base.chatPage.conversationLoadingHint')} rows={5} />;
  if (vm.activeTab === 'follow') {
    const { follow, sections, hasGroups } = vm;
    return <FollowedList vm={follow} sections={sections} hasGroups={hasGroups} select={select} onOpen={vm.open} />;
  }
  if (vm.recent.length === 0) return <NoConversations />;
  return (
    <ConversationList
      conversations={vm.recent}
      standIn={vm.standIn}
      select={select}
      scrollRequest={vm.scrollRequest}
      onScrolled={vm.endScrollRequest}
      onOpen={vm.open}
      menuOf={(conversation) => recentRowMenu(conversation, vm.follow, vm.hide)}
    />
  );
}
