/*
 * Draws what lies below the messages: the composer with its toolbar and reply bar, a notice, and
 * the selection bar in multi-select mode. The view's `closure` removes the composer altogether,
 * while the host's `inputNotice` only appears above it. Closing a reply and leaving multi-select
 * both give the focus back through `view.composer`.
 */
import { Fragment, memo, useEffect, useMemo, useRef } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Notice } from '@/framework/controls/Notice';
import { useI18n } from '@/framework/text/I18nProvider';
import { ReplyBar } from './actions/ReplyBar';
import { cancelReply } from './actions/reply';
import { SelectionBar } from './actions/SelectionBar';
import type { ConversationView } from './ConversationView';
import { ChatComposer } from './composer/ChatComposer';
import { HandlerType } from './contracts';
import { latestRecordOf } from './sending/sendTarget';

interface FooterProps {
  view: ConversationView;
  onExpandChange(isExpanded: boolean): void;
}

/** A message that arrives is nothing to the composer. */
const StillComposer = memo(ChatComposer);

/** The composer, or what stands in its place. In multi-select mode it is only hidden, and keeps what it holds. */
export function ConversationFooter({ view, onExpandChange }: FooterProps) {
  // The notice is worded while it is drawn.
  useI18n();
  const { vm, props } = view;
  const { editOn } = vm;
  const { closure } = view;
  // Kept for as long as the view is the same, because a new element on each draw would defeat the
  // memo of `StillComposer`. `Toolbars` still follows the language by its own hook.
  const toolbar = useMemo(() => <Toolbars view={view} />, [view]);
  const notice = closure ?? props.inputNotice;

  useEffect(() => {
    // `Conversation` hides the messages while the composer is expanded. When the closure takes the
    // composer away, this brings them back.
    if (closure) onExpandChange(false);
  }, [closure, onExpandChange]);

  // Holds the mode of the previous run, so the focus moves only on the change out of multi-select
  // and not when the footer first appears.
  const wasSelecting = useRef(false);
  useEffect(() => {
    if (wasSelecting.current && !editOn) view.composer.focus();
    wasSelecting.current = editOn;
  }, [editOn, view]);

  function closeReply(): void {
    cancelReply(vm, view.composer);
    view.composer.focus();
  }
  const replyBar = vm.currentReplyMessage && (
    <ReplyBar
      message={latestRecordOf(vm, vm.currentReplyMessage)}
      isEdit={vm.currentHandlerType === HandlerType.edit}
      onClose={closeReply}
    />
  );

  return (
    <>
      {editOn && <SelectionBar vm={vm} />}
      <div className="vz-conversation-view__footer" hidden={editOn}>
        {notice && <Notice className="vz-conversation-view__notice">{notice}</Notice>}
        {!closure && (
          <StillComposer
            conversation={vm}
            channelKey={view.key}
            host={view.draft}
            topView={replyBar}
            toolbar={toolbar}
            onContext={view.connectComposer}
            onExpandChange={onExpandChange}
          />
        )}
      </div>
    </>
  );
}

function Toolbars({ view }: { view: ConversationView }) {
  // The entries are made anew in another language.
  useI18n();
  return ZERuv.endpoints.chatToolbarsWithKey(view).map(({ sid, node }) => <Fragment key={sid}>{node}</Fragment>);
}
