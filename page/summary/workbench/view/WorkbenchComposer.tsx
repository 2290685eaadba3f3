/*
 * Draws the input area of the workbench: the chosen context items, the text field, and a bar with
 * a button for each kind of context and one for sending. It is fully controlled, so text and items
 * come from the parent and each change goes back through a callback, to appear here only once the
 * parent passes new props. Enter in the field and the send button lead to the same `onSend`. While
 * the agent is busy, the text can't be edited and items can be neither added nor removed.
 */
import { Clock, FileText, LayoutTemplate, type LucideIcon, MessagesSquare, Send, Users, X } from 'lucide-react';
import type { KeyboardEvent, RefObject } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import type { ContextKind, SummaryWorkbenchContextItem } from '../protocol/records';
import './WorkbenchComposer.css';

type ComposerKind = SummaryWorkbenchContextItem['kind'];

/**
 * Serves both the items and the bar, so a kind has the same icon in the two places.
 */
const KINDS: Record<ComposerKind, { icon: LucideIcon; label: TextKey }> = {
  chat: { icon: MessagesSquare, label: 'summary.workbench.context.chat' },
  document: { icon: FileText, label: 'summary.workbench.context.document' },
  participant: { icon: Users, label: 'summary.workbench.context.participant' },
  time_range: { icon: Clock, label: 'summary.workbench.context.timeRange' },
  template: { icon: LayoutTemplate, label: 'summary.workbench.context.template' },
};

interface WorkbenchComposerProps {
  text: string;
  placeholder: string;
  sendLabel: string;
  /**
   * Enter checks this but not `isBusy`, so it has to be false whenever nothing may be sent, an
   * ongoing answer included.
   */
  canSend: boolean;
  isBusy: boolean;
  /**
   * Owned by the parent, which can thereby reach the textarea, for example to focus it.
   */
  field: RefObject<HTMLTextAreaElement | null>;
  /**
   * An item is identified by kind and id together: a chat and a document may share an id, but two
   * chats may not.
   */
  items: SummaryWorkbenchContextItem[];
  /** Those that can be chosen now. */
  kinds: ComposerKind[];
  /**
   * Blocks only the removal of the template; the other items keep their remove buttons.
   */
  isTemplateFixed: boolean;
  onType(text: string): void;
  onSend(): void;
  onOpen(kind: ContextKind): void;
  onRemove(kind: ContextKind, id: string): void;
}

export function WorkbenchComposer(props: WorkbenchComposerProps) {
  const { text, placeholder, canSend, isBusy, items, onSend } = props;
  const { t } = useI18n();

  // Sends on Enter alone. With Shift or another modifier, during composition, or while `canSend`
  // is false, it returns early and leaves the key to the browser.
  function sendByKey(event: KeyboardEvent) {
    const isPlainEnter = event.key === 'Enter' && !(event.shiftKey || event.ctrlKey || event.metaKey || event.altKey);
    // While an input method composes, Enter picks a candidate.
    if (!isPlainEnter || belongsToInputMethod(event.nativeEvent) || !canSend) return;
    // Without this the browser would also put a line break into the text just sent.
    event.preventDefault();
    onSend();
  }

  return (
    <div className="vz-workbench-composer">
      {items.length > 0 && (
        <ul className="vz-workbench-composer__items">
          {items.map(({ kind, id, label }) => {
            // The capital letter is needed: JSX takes a lowercase name for an HTML tag.
            const { icon: Icon } = KINDS[kind];
            return (
              <li key={`${kind}:${id}`}>
                <Icon size={16} aria-hidden />
                <CutText>{label}</CutText>
                <IconButton
                  size="sm"
                  icon={<X />}
                  tooltip={false}
                  label={t('summary.workbench.context.remove', { values: { label } })}
                  disabled={isBusy || (kind === 'template' && props.isTemplateFixed)}
                  onClick={() => props.onRemove(kind, id)}
                />
              </li>
            );
          })}
        </ul>
      )}
      {/* Read-only rather than disabled, so that it keeps the focus while the agent answers. */}
      <textarea
        ref={props.field}
        rows={2}
        value={text}
        readOnly={isBusy}
        placeholder={placeholder}
        aria-label={placeholder}
        onChange={(event) => props.onType(event.target.value)}
        onKeyDown={sendByKey}
      />
      <div className="vz-workbench-composer__bar">
        {props.kinds.map((kind) => {
          // The button below counts as pressed as soon as one item of its kind is chosen, and
          // still opens the choice then.
          const { icon: Icon, label } = KINDS[kind];
          return (
            <VZButton
              key={kind}
              size="sm"
              variant="ghost"
              icon={<Icon />}
              title={t(label)}
              aria-pressed={items.some((item) => item.kind === kind)}
              disabled={isBusy}
              onClick={() => props.onOpen(kind)}
            >
              {t(label)}
            </VZButton>
          );
        })}
        <VZButton
          className="vz-workbench-composer__send"
          size="sm"
          variant="primary"
          icon={<Send />}
          loading={isBusy}
          disabled={!canSend}
          onClick={onSend}
        >
          {props.sendLabel}
        </VZButton>
      </div>
    </div>
  );
}
