/*
 * A plain text field that sends on Enter and keeps its unsent text as the channel's draft. Each
 * edit goes to the state and to keepDraft at once, while saveDraft waits for a pause in typing.
 * Sending empties the field before the answer is there, and a refusal puts the text back.
 */
import { type KeyboardEvent, type RefObject, useEffect, useMemo, useState } from 'react';
import { toast } from '@/framework/controls/toast';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { useI18n } from '@/framework/text/I18nProvider';
import { debounce } from '@/framework/timing/debounce';
import { isConversationDisbanded } from '@/imClient/cache/groupDisband';
import { PlainTextContent } from '@/imClient/contents';
import type { Channel } from '@/imClient/records';
import { keepDraft, readDraft, saveDraft } from './drafts';
import './MessageField.css';

const SAVE_AFTER_PAUSE_MS = 1000;

interface Props {
  ref: RefObject<HTMLTextAreaElement | null>;
  channel: Channel;
  /** Empty while it is not known. */
  name: string;
  onSend(content: PlainTextContent): Promise<unknown>;
}

/** Enter sends, Shift+Enter breaks the line. */
export function MessageField({ ref: field, channel, name, onSend }: Props) {
  const { t } = useI18n();
  // Kept over all draws, because a new debounce per draw would leave the cleanup cancelling a
  // timer other than the running one.
  const saveAfterPause = useMemo(() => debounce(saveDraft, SAVE_AFTER_PAUSE_MS), []);
  const [text, setText] = useState(() => readDraft(channel));
  const disbanded = isConversationDisbanded(currentImRuntime(), channel);
  const label = t(`base.messageInput.placeholder.${name ? 'directWithName' : 'direct'}`, { values: { name } });

  useEffect(() => {
    field.current?.focus({ preventScroll: true });
    // Puts the caret behind a restored draft, so typing goes on where it ended.
    field.current?.setSelectionRange(field.current.textLength, field.current.textLength);
    return () => {
      // The pause may not be over on leaving, so the timer is dropped and the draft saved now.
      saveAfterPause.cancel();
      saveDraft(channel);
    };
  }, [channel, field, saveAfterPause]);

  function change(next: string): void {
    setText(next);
    keepDraft(channel, next);
    saveAfterPause(channel);
  }

  function sendOnEnter(event: KeyboardEvent): void {
    // While an input method composes, Enter confirms its suggestion and must not send.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    // Comes before the test for blank text, so Enter in a blank field adds no line break either.
    event.preventDefault();
    if (!text.trim()) return;
    change('');
    saveDraft(channel);
    // Leading spaces stay and trailing ones go: "  a " is sent as "  a".
    onSend(new PlainTextContent(text.trimEnd())).catch(() => {
      // Here text is still what was sent, and the draft holds what was typed since: "one" refused
      // after " two" was typed gives "one two".
      change(text + readDraft(channel));
      toast.error(t('base.conversation.message.sendFailed'));
    });
  }

  return (
    <textarea
      ref={field}
      className="vz-composer"
      rows={1}
      value={text}
      disabled={disbanded}
      aria-label={label}
      placeholder={disbanded ? t('base.conversation.disband.inputNotice') : label}
      onChange={(event) => change(event.target.value)}
      onKeyDown={sendOnEnter}
    />
  );
}
