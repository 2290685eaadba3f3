import { MessageCircle } from 'lucide-react';
import { memo } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Notice } from '@/framework/controls/Notice';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { extractErrorMsg, isForbidden } from '@/framework/rest/normalizeApiError';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLasting } from '@/framework/viewModel/useLasting';
import type { RenderItem } from '@/im/conversation/list/renderItems';
import type { ConversationView } from '../ConversationView';
import { FoldCard } from '../folds/FoldCard';
import { lookOf, MessageItem } from './MessageItem';
import { PositionButtons } from './PositionButtons';
import type { Row } from './RowTable';
import { useScroller } from './useScroller';
import './MessageList.css';

/** On a usual line a page comes sooner. */
const LONGEST_SILENCE_MS = 600;

/** The view that owns the model draws this again at each of its notifications. */
export function MessageList({ view }: { view: ConversationView }) {
  const { t } = useI18n();
  const { vm, geometry } = view;
  const isSettled = useLasting(!vm.isOpening, 3000);
  const isLongAwaited = useLasting(vm.isAwaited, LONGEST_SILENCE_MS);
  const isEmpty = vm.renderItems.length === 0;
  // What stands in the composer's place says so already.
  const isRefusalTold = isForbidden(vm.loadFailure) && view.closure !== undefined;

  function retry(): void {
    view.composer.focus();
    void view.load(vm.requestMessagesOfFirstPage());
  }

  return (
    <div className="vz-flow">
      {vm.loadFailed && !isRefusalTold && (
        <Notice
          tone="error"
          action={
            <VZButton size="sm" onClick={retry}>
              {t('base.conversation.retry')}
            </VZButton>
          }
        >
          {extractErrorMsg(vm.loadFailure) || t('base.conversationListWithCategory.loadFailed')}
        </Notice>
      )}
      <div
        id={vm.messageContainerId}
        className="vz-flow__scroller"
        role="log"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it, also when it holds links
        tabIndex={0}
        aria-label={t('base.chatPage.messages')}
        aria-busy={vm.loading}
        // Rows that the opening or scrolling brings into the document are no news.
        aria-live={isSettled && !vm.showScrollToBottomBtn ? 'polite' : 'off'}
        data-conversation-channel-id={vm.channel.channelID}
        data-conversation-channel-type={vm.channel.channelType}
        data-held-at-end={geometry.isHeldAtEnd || undefined}
      >
        <Rows view={view} />
      </div>
      {(isEmpty || vm.isOpening) && !vm.loadFailed && <NoRows loading={vm.loading} isAbove={!isEmpty} />}
      {isLongAwaited && (
        <p className="vz-flow__awaited" role="status">
          {t('base.common.loading')}
        </p>
      )}
      <PositionButtons view={view} />
    </div>
  );
}

/** The drawn rows stand in the normal flow, so one that grows never overlaps the next; margins stand for the others. */
function Rows({ view }: { view: ConversationView }) {
  const { vm, geometry } = view;
  const content = useScroller(vm, geometry, view.onUserScroll);
  const { rows, height } = geometry.plan();

  return (
    <div ref={content} className="vz-flow__rows" style={{ paddingBottom: height - endOf(rows.at(-1)) }}>
      {rows.map(({ key, item, top }, at) => (
        <StillRow
          key={key}
          rowKey={key}
          view={view}
          item={item}
          marginTop={top - endOf(rows[at - 1])}
          look={item.type === 'message' ? lookOf(view, item.message) : `${vm.notifyRevision} ${item.session.revision}`}
        />
      ))}
    </div>
  );
}

interface RowProps {
  rowKey: string;
  view: ConversationView;
  item: RenderItem;
  marginTop: number;
  /** Only there to be compared: what an item holds changes in place. */
  look: unknown;
}

const StillRow = memo(function StillRow({ rowKey, view, item, marginTop }: RowProps) {
  const touch = () => view.geometry.touch(rowKey);
  return (
    <div className="vz-flow__row" style={{ marginTop }} onFocusCapture={touch} onPointerDownCapture={touch}>
      {item.type === 'message' ? (
        <MessageItem view={view} message={item.message} />
      ) : (
        <FoldCard view={view} session={item.session} />
      )}
    </div>
  );
});

function endOf(row: Row | undefined): number {
  return row ? row.top + row.height : 0;
}

/** `isAbove`: the user has written already, and the history will come above that. */
function NoRows({ loading, isAbove }: { loading: boolean; isAbove: boolean }) {
  const { t } = useI18n();
  const className = classNames('vz-flow__placeholder', isAbove && 'vz-flow__placeholder--above');
  if (loading) return <Skeleton className={className} label={t('base.chatPage.messages')} rows={4} face={32} />;
  return (
    <div className="vz-flow__placeholder vz-flow__placeholder--empty">
      <EmptyState
        icon={<MessageCircle />}
        title={t('base.chatPage.noMessages')}
        description={t('base.chatPage.noMessagesHint')}
      />
    </div>
  );
}
