import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { COMPOSER } from '@/framework/focus/writing';
import type { DictationTarget, TextRange } from '@/framework/format/dictatedText';
import { useI18n } from '@/framework/text/I18nProvider';
import type { DictationField } from './placement';
import { useVoiceInput } from './useVoiceInput';
import { VoiceControl } from './VoiceControl';
import type { VoiceControlHost } from './VoiceControlVM';

const PILL_GAP = 12;

interface VoiceInputButtonProps extends Pick<VoiceControlHost, 'getChatContext'> {
  inputRef?: RefObject<HTMLTextAreaElement | HTMLInputElement | null>;
  /** The form merges the text itself, by `withTranscription`. */
  onTranscribed(text: string, target: DictationTarget, range: TextRange): void;
  /** By default the field's value. */
  getCurrentText?(): string;
  /** Offers editing by voice too. */
  showModeMenu?: boolean;
  size?: 'sm' | 'md';
  className?: string;
  onRecordingStart?(): void;
  /** For a button without a field: whether the shortcut is meant for it. */
  isHotkeyActive?(): boolean;
}

/** Dictation into a form's field. As the field's `suffix` it stands in its corner. */
export function VoiceInputButton(props: VoiceInputButtonProps) {
  const { inputRef, getChatContext, showModeMenu = false, size = 'sm', className } = props;
  const { t } = useI18n();
  const vm = useVoiceInput({
    place: 'form',
    field: () => fieldOf(props),
    getChatContext,
    onStarting() {
      props.onRecordingStart?.();
      // The press has left the cursor where it was. In a message, the next words and Enter would go to the chat.
      if (document.activeElement?.matches(COMPOSER)) inputRef?.current?.focus({ preventScroll: true });
    },
  });
  const [lacksField, setLacksField] = useState(false);
  useEffect(() => setLacksField(inputRef?.current === null));

  return (
    <VoiceControl
      vm={vm}
      title={t('base.voiceInput.title.input')}
      size={size}
      hasMenu={showModeMenu}
      disabled={lacksField}
      pillGap={PILL_GAP}
      className={className}
    />
  );
}

function fieldOf({ inputRef, ...props }: VoiceInputButtonProps): DictationField | undefined {
  const input = inputRef?.current;
  if (input === null) return undefined;
  const text = () => props.getCurrentText?.() ?? input?.value ?? '';
  return {
    text,
    hasFocus: () => (input ? document.activeElement === input : props.isHotkeyActive?.() === true),
    selection: () => ({ from: input?.selectionStart ?? 0, to: input?.selectionEnd ?? 0 }),
    textIn: ({ from, to }) => text().slice(from, to),
    find(sought) {
      const from = text().indexOf(sought);
      return from < 0 ? undefined : { from, to: from + sought.length };
    },
    apply(dictated, target, { from, to }) {
      const { length } = text();
      const range = { from: Math.min(from, length), to: Math.min(to, length) };
      const caret = input?.selectionStart ?? 0;
      const start = target === 'all' ? 0 : range.from;
      const end = { insert: range.from, selection: range.to, all: length }[target];
      flushSync(() => props.onTranscribed(dictated, target, range));
      // A new value sends the caret to the end. It belongs behind the words, or where the user types by now.
      const grown = (input?.value.length ?? 0) - length;
      const place = caret < start ? caret : Math.max(caret, end) + grown;
      input?.setSelectionRange(place, place);
    },
  };
}
