/*
 * Draws the loaded messages as rows, with a notice, a placeholder or a button to the latest
 * message around them. A MessageListController is tied to the scrolling element and the model.
 * After each draw it first restores the scroll place and then follows up on what that position
 * means, such as loading a further page or marking messages as read. Requests started by buttons
 * here report their failures through the notice or a toast.
 */
import { ArrowDown, MessageCircle } from 'lucide-react';
import { useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { toast } from '@/framework/controls/toast';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import { messageKeyOf } from '@/im/conversation/list/messageOrder';
import type { MessageWrap } from '@/im/message/messageWrap';
import type { Message } from '@/imClient/records';
import { isSaidBySender } from '@/messages/digest/messageDigest';
import { MessageListController } from './MessageListController';
import { MessageRow } from './MessageRow';
import './MessageList.css';

const SKELETON_ROWS = ['a', 'b', 'c', 'd'];

interface Props {
  vm: ConversationVM;
  /** Takes the focus from a button that disappears by being used. */
  passFocus(): void;
}

/** Draws every loaded row. The view that owns the model draws this again at each of its notifications. */
export function MessageList({ vm, passFocus }: Props) {
  const { t } = useI18n();
  const controller = useRef<MessageListController>(undefined);
  // React runs the returned function when the element goes or this callback changes. It therefore
  // depends on vm alone: an inline function would stop and restart the controller at every draw,
  // and a new model gets a new controller.
  const attach = useCallback(
    (scroller: HTMLDivElement) => {
      controller.current = new MessageListController(scroller, vm);
      return controller.current.start();
    },
    [vm],
  );
  // Has no dependency list on purpose, since any draw can add rows or change heights. As a layout
  // effect it runs before the browser paints, so the rows do not visibly jump. The ref of the
  // inner element is attached by then, so the controller exists at the first draw too.
  useLayoutEffect(() => controller.current?.geometry.restorePlace());
  // Runs after the place is restored. Measured earlier, the distances to both ends could ask for a
  // page that the user is not near.
  useEffect(() => controller.current?.follow());

  // Keeps its identity between draws, so the rows are not handed a new onResend each time.
  const resend = useCallback(
    (failed: Message) => {
      passFocus();
      vm.resendMessage(failed).catch(() => toast.error(t('base.conversation.message.sendFailed')));
    },
    [vm, t, passFocus],
  );
  // The request is already running when it arrives here. The focus is passed on without waiting
  // for its result, as the pressed button may vanish meanwhile. If the failure sets loadFailed,
  // the notice tells of it and no toast is added; other failures, such as one on the way to the
  // latest message, get the toast.
  function load(request: Promise<void>): void {
    passFocus();
    request.catch(() => vm.loadFailed || toast.error(t('base.conversationListWithCategory.loadFailed')));
  }
  const retry = (
    <VZButton size="sm" onClick={() => load(vm.requestMessagesOfFirstPage())}>
      {t('base.conversation.retry')}
    </VZButton>
  );

  // The wheel also calls onScroll, because at an edge, or in a list too short to scroll, it causes
  // no scroll event. Without that the user could not ask again for a page that failed. After a
  // failed load NoRows stays away, so that an empty list is not taken for a chat without messages.
  return (
    <div className="vz-flow">
      {vm.loadFailed && (
        <Notice tone="error" action={retry}>
          {t('base.conversationListWithCategory.loadFailed')}
        </Notice>
      )}
      <div
        ref={attach}
        id={vm.messageContainerId}
        className="vz-flow__rows"
        role="log"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it, also when it holds links
        tabIndex={0}
        aria-label={t('base.chatPage.messages')}
        aria-busy={vm.loading}
        data-conversation-channel-id={vm.channel.channelID}
        data-conversation-channel-type={vm.channel.channelType}
        onScroll={() => controller.current?.onScroll()}
        onWheel={() => controller.current?.onScroll()}
      >
        {vm.messages.map((message) => (
          <MessageRow
            key={rowKeyOf(message)}
            message={message}
            revision={message.revision}
            continues={continuesRun(message)}
            onResend={resend}
          />
        ))}
      </div>
      {vm.messages.length === 0 && !vm.loadFailed && <NoRows loading={vm.loading} />}
      {vm.showScrollToBottomBtn && (
        <div className="vz-flow__latest">
          <IconButton icon={<ArrowDown />} label={t('base.chatPage.toLatest')} onClick={() => load(vm.onDownArrow())} />
        </div>
      )}
    </div>
  );
}

/** Lies over the list, whose children are its rows and nothing else. */
function NoRows({ loading }: { loading: boolean }) {
  const { t } = useI18n();
  // An empty list that is still loading must not claim that there are no messages.
  if (loading) {
    return (
      <div className="vz-flow__placeholder">
        {SKELETON_ROWS.map((key) => (
          <div key={key} className="vz-message vz-message--loading" />
        ))}
      </div>
    );
  }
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

/** The client's own rows have negative types, and numbers that a message could have too. */
function rowKeyOf(message: MessageWrap): string {
  // Types of zero and above all become 0, so a message of type 1 gets "0 " and its key, while a
  // row of type -3 with the same key gets "-3 " and stays distinct.
  return `${Math.min(message.contentType, 0)} ${messageKeyOf(message)}`;
}

function continuesRun({ isContinueFromPrevious, preMessage }: MessageWrap): boolean {
  // The flag alone is not enough: if the row before is missing or does not count as said by its
  // sender, this message starts a new run.
  return isContinueFromPrevious && preMessage !== undefined && isSaidBySender(preMessage.message);
}
