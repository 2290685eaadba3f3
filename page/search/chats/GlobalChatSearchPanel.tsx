/*
 * Draws the search through all chats as two columns: conversations with their number of hits, and
 * the hits of the selected one. The view model holds both the overview and the pager, so the
 * columns share no state of their own. The query goes from the props into the view model, a click
 * on a conversation selects it there, and the right column then shows its hits. An overview that
 * is loading, failed or empty is reported on the left, while the right column deals with the
 * states of the pager.
 */
import { MessageSquareText } from 'lucide-react';
import { memo, useLayoutEffect } from 'react';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import { t as translate } from '@/framework/text/i18n';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import { EntryLine, EntryRow } from '../classic/EntryRow';
import { MixedResultItem } from '../results/MixedResultItem';
import { type SearchItem, searchItemKey } from '../service/searchRecords';
import { HeldResults } from '../workspace/HeldResults';
import { ResultList } from '../workspace/ResultList';
import { ListFooter, SearchEmpty, SearchFailure, SearchLoading } from '../workspace/SearchStates';
import type { ChatQuery } from './ChatOverview';
import { GlobalChatSearchVM } from './GlobalChatSearchVM';
import type { ConversationSummary } from './mapOverview';
import { useChatQuery } from './useChatQuery';
import './GlobalChatSearchPanel.css';

interface PanelProps extends ChatQuery {
  isActive: boolean;
  /**
   * Compared with the key of a listed conversation, so it must have the same form, as in "2:b" for
   * the channel b of type 2.
   */
  preferredConversationKey?: string;
  onLocateMessage(item: SearchItem): void;
}

/**
 * Stands outside the components because both the heading and the rows use it, so it calls the
 * plain translate function instead of the hook.
 */
const countLabel = ({ matchCount }: ConversationSummary) =>
  translate('base.globalSearch.aggregated.messages', { values: { count: matchCount } });

/** The conversations that hold hits on the left, the hits of the selected one on the right. */
export const GlobalChatSearchPanel = memo(function GlobalChatSearchPanel(props: PanelProps) {
  const { preferredConversationKey, isActive } = props;
  const vm = useViewModel(() => new GlobalChatSearchVM());
  useChatQuery(vm, props, isActive);
  // Runs again when the key changes, not on every render, so a conversation that the user picks
  // later isn't overridden by the old preference. As a layout effect it selects a listed
  // conversation before the browser paints.
  useLayoutEffect(() => vm.prefer(preferredConversationKey), [vm, preferredConversationKey]);
  const { status, conversations } = vm.overview;

  return (
    <HeldResults loading={status === 'loading'} isEmpty={conversations.length === 0}>
      <div className="vz-global-chat-search-layout">
        <div className="vz-global-chat-search-layout__conversations">
          <Conversations vm={vm} />
        </div>
        <div className="vz-global-chat-search-layout__hits">
          {vm.selected ? (
            <>
              <h3 className="vz-global-search__heading">{countLabel(vm.selected)}</h3>
              <Hits key={vm.selected.key} {...props} vm={vm} />
            </>
          ) : (
            (status === 'idle' || status === 'ready') && <SearchEmpty queryStarted={status === 'ready'} />
          )}
        </div>
      </div>
    </HeldResults>
  );
});

function Conversations({ vm }: { vm: GlobalChatSearchVM }) {
  const { t } = useI18n();
  // Taking retry out of the overview works because it is an arrow function bound to its object.
  const { status, conversations, isTruncated, retry } = vm.overview;
  const hint = (text: string) => <p className="vz-global-chat-search-layout__hint">{text}</p>;

  if (status === 'idle') return hint(t('base.globalSearch.aggregated.startHint'));
  // A new search empties the list and shows this, but a recount after a changed message keeps the
  // status, so the rows don't flicker away.
  if (status === 'loading')
    return <Skeleton className="vz-search-loading" face={32} rows={4} label={t('base.channelSearch.loading')} />;
  if (status === 'error') return <SearchFailure text={t('base.globalSearch.searchFailedRetry')} onRetry={retry} />;
  // Must follow the checks above, since the list is empty in those states too.
  if (conversations.length === 0) return hint(t('base.globalSearch.aggregated.emptyHint'));
  // The selected row is found by identity. That holds because the view model selects the object
  // from the newest list whenever the overview reports a change.
  return (
    <>
      <ul aria-label={t('base.globalSearch.tab.chat')}>
        {conversations.map((conversation) => (
          <li key={conversation.key}>
            <EntryRow
              picture={<VZAvatar lazy channel={conversation.pictured} />}
              lead={conversation.subtitle}
              name={<ConversationName conversation={conversation} />}
              title={conversation.name}
              aria-current={conversation === vm.selected}
              onClick={() => vm.select(conversation)}
            >
              <EntryLine quiet>{countLabel(conversation)}</EntryLine>
            </EntryRow>
          </li>
        ))}
      </ul>
      {isTruncated && hint(t('base.globalSearch.aggregated.truncatedHint'))}
    </>
  );
}

export function ConversationName({ conversation }: { conversation: ConversationSummary }) {
  return (
    <>
      {conversation.channelType === CHANNEL_TYPE_THREAD && <MessageSquareText size={14} aria-hidden />}
      {conversation.name}
    </>
  );
}

/**
 * Mounted anew for each conversation through its key, so nothing kept in the list, such as a
 * scroll position, carries over to the next one.
 */
function Hits({ vm, keyword, dataSource, onLocateMessage }: PanelProps & { vm: GlobalChatSearchVM }) {
  const { t } = useI18n();
  const { hits, pager } = vm;
  // Either the text to show or false, so it serves both as the condition and as the message. It
  // covers a failed first page and a failed further one.
  const failure = (pager.failed || pager.paginationFailed) && t('base.globalSearch.searchFailedRetry');

  // While the first page loads or after it failed, the hits are the preview from the overview. So
  // this branch is for a conversation without anything to show, and a failure goes before loading
  // and emptiness.
  if (hits.length === 0 && !pager.hasMore) {
    if (failure) return <SearchFailure text={failure} onRetry={pager.resume} />;
    return pager.loading ? <SearchLoading /> : <SearchEmpty queryStarted />;
  }
  const label = failure ? t('base.workspaceGroup.retry') : t('base.channelSearch.loadMore');
  // The button appears after a failure, where it retries, and when the pager has stopped pulling
  // pages by itself, where it loads more. Both cases resume the pager.
  const footer = (
    <ListFooter
      loading={pager.loadingMore && t('base.channelSearch.loading')}
      failure={failure}
      more={(Boolean(failure) || pager.autoPaginationPaused) && { label, onClick: pager.resume }}
    />
  );
  // Coming near the end pulls the next page, so the button in the footer isn't needed as long as
  // pages load well.
  return (
    <ResultList
      label={t('base.globalSearch.messages')}
      rows={hits}
      keyOf={searchItemKey}
      footer={footer}
      onNearEnd={pager.loadMore}
    >
      {(item) => (
        <MixedResultItem item={item} keyword={keyword} getSender={dataSource.getSender} onLocate={onLocateMessage} />
      )}
    </ResultList>
  );
}
