/*
 * Draws the agent chat from one AgentChatVM: the quoted summary on top, the messages in the
 * middle, the composer below, plus a picker and a save dialog. The components keep no state of
 * their own beyond refs and ids; every action calls the view model, whose new values come back
 * through the props. AgentChat owns the ref of the text field and lends it to Composer, because
 * starting a new session must focus the field from outside.
 */
import { Paperclip, SquarePen, X } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useEffect, useId, useLayoutEffect, useRef } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { Tag } from '@/framework/controls/Tag';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton } from '@/framework/controls/VZButton';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { beginWriting } from '@/framework/focus/writing';
import { useI18n } from '@/framework/text/I18nProvider';
import { SummaryReferencePicker } from '../references/SummaryReferencePicker';
import { SummaryReferenceSidePanel } from '../references/SummaryReferenceSidePanel';
import { SaveTitleDialog } from '../SaveTitleDialog';
import type { AgentChatVM } from './AgentChatVM';
import { GenerationProcess } from './GenerationProcess';
import './AgentChat.css';

export function AgentChat({ vm }: { vm: AgentChatVM }) {
  const { t } = useI18n();
  // Links the button in Reference to the side panel for assistive technology. The id must be
  // created here, as the two are rendered in different branches.
  const panelId = useId();
  const { reference, showsReference } = vm;
  const field = useRef<HTMLTextAreaElement>(null);
  // Composer is always rendered, so the ref is set by the time this runs, once after mounting.
  // Whatever beginWriting returns becomes the cleanup of the effect, so the arrow must keep
  // returning it.
  useEffect(() => beginWriting(field.current), []);

  // The view model keeps typed text across a new session, so the focus goes to the field, where
  // writing can continue.
  function startNewSession() {
    vm.startNewSession();
    field.current?.focus();
  }

  // The side panel needs a task id, so it is mounted only while a reference exists and is switched
  // on. The picker and the save dialog stay mounted and follow their props.
  return (
    <div className="vz-agent-chat" data-writing-place>
      <div className="vz-agent-chat__head">
        <Reference vm={vm} panelId={panelId} />
        <VZButton
          variant="ghost"
          size="sm"
          icon={<SquarePen />}
          data-testid="summary-agent-new-session-btn"
          disabled={vm.isAnswering}
          onClick={startNewSession}
        >
          {t('summary.create.newSession')}
        </VZButton>
      </div>
      <div className="vz-agent-chat__body">
        <Messages vm={vm} />
        {showsReference && reference && (
          <div className="vz-agent-chat__quoted">
            <SummaryReferenceSidePanel id={panelId} taskId={reference.task_id} onClose={vm.toggleReference} />
          </div>
        )}
      </div>
      <Composer vm={vm} field={field} />
      <SummaryReferencePicker
        visible={vm.isPickingReference}
        selectedTaskId={reference?.task_id}
        onSelect={vm.chooseReference}
        onCancel={() => vm.pickReference(false)}
      />
      <SaveTitleDialog
        title={vm.saveTitle}
        isSaving={vm.isSaving}
        onChange={vm.changeSaveTitle}
        onSave={vm.save}
        onCancel={() => vm.changeSaveTitle(undefined)}
      />
    </div>
  );
}

function Reference({ vm, panelId }: { vm: AgentChatVM; panelId: string }) {
  const { t } = useI18n();
  const { reference, showsReference } = vm;
  if (!reference) {
    return (
      <Tooltip content={t('summary.chatReference.buttonTip')}>
        <VZButton variant="ghost" size="sm" icon={<Paperclip />} onClick={() => vm.pickReference(true)}>
          {t('summary.chatReference.button')}
        </VZButton>
      </Tooltip>
    );
  }
  // aria-controls is set only while the panel is open, since its id isn't on the page otherwise. A
  // reference may have an empty title: task 4 without one is shown as "task_id=4".
  return (
    <div className="vz-agent-chat__reference">
      <Tooltip content={t('summary.chatReference.previewTitle')}>
        <VZButton
          size="sm"
          aria-expanded={showsReference}
          aria-controls={showsReference ? panelId : undefined}
          onClick={vm.toggleReference}
        >
          <Tag>{t('summary.chatReference.badge')}</Tag> {reference.title || `task_id=${reference.task_id}`}
        </VZButton>
      </Tooltip>
      <IconButton size="sm" icon={<X />} label={t('summary.chatReference.remove')} onClick={vm.removeReference} />
    </div>
  );
}

function Messages({ vm }: { vm: AgentChatVM }) {
  const { t } = useI18n();
  const scroller = useRef<HTMLDivElement>(null);
  const { messages, process, isAnswering } = vm;
  // One element with two possible places. While an answer is awaited, the last message is the
  // user's, so the steps stand in a block of their own at the end; once the reply is there, they
  // move into it.
  const shownProcess = process && <GenerationProcess {...process} onToggle={vm.toggleProcess} />;
  // With no messages this is -1, which matches no index.
  const last = messages.length - 1;

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these adds something at the end
  useLayoutEffect(() => {
    // A layout effect scrolls before the browser paints, so the old position doesn't flash. A
    // repeated phase replaces the last step and leaves the length as it was: a count going from 10
    // to 25 doesn't scroll.
    scroller.current?.scrollTo({ top: scroller.current.scrollHeight });
  }, [messages.length, isAnswering, process?.steps.length]);

  return (
    <div ref={scroller} className="vz-agent-chat__messages" role="log" aria-label={t('summary.create.agentStart')}>
      <p className="vz-agent-chat__message">{t('summary.create.agentChatWelcome')}</p>
      {messages.map(({ role, content }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: messages are only added
        <div key={index} className="vz-agent-chat__message" data-role={role}>
          {role === 'assistant' && index === last && shownProcess}
          <p>{content}</p>
        </div>
      ))}
      {isAnswering && <div className="vz-agent-chat__message">{shownProcess}</div>}
    </div>
  );
}

function Composer({ vm, field }: { vm: AgentChatVM; field: RefObject<HTMLTextAreaElement | null> }) {
  const { t } = useI18n();

  function sendByKey(event: KeyboardEvent) {
    // While an input method composes, Enter picks a candidate.
    if (event.key !== 'Enter' || event.shiftKey || belongsToInputMethod(event.nativeEvent)) return;
    // Keeps Enter from adding a line break, even when send then declines because the text is blank
    // or a reply is still awaited.
    event.preventDefault();
    // Needs no check here: send tests canSend itself, the same condition that disables the button.
    vm.send();
  }

  // Saving starts with an empty title, whereas cancelling in AgentChat sets undefined. The two
  // must stay distinct: the first means that a title is being asked for, the second that none is.
  return (
    <div className="vz-agent-chat__composer">
      <VZTextArea
        ref={field}
        minRows={1}
        aria-label={t('summary.create.agentChatPlaceholder')}
        placeholder={t('summary.create.agentChatPlaceholder')}
        value={vm.text}
        // Not disabled, so that it keeps the focus.
        readOnly={vm.isAnswering}
        onChange={vm.type}
        onKeyDown={sendByKey}
      />
      <VZButton variant="primary" loading={vm.isAnswering} disabled={!vm.canSend} onClick={vm.send}>
        {t('summary.create.send')}
      </VZButton>
      {vm.canSave && (
        <VZButton loading={vm.isSaving} onClick={() => vm.changeSaveTitle('')}>
          {t('summary.create.saveAsSummary')}
        </VZButton>
      )}
    </div>
  );
}
