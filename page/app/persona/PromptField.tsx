/*
 * Draws the prompt's text area with a voice button at its end. Typed and dictated text leave by
 * the same `onChange`, and the value itself stays with the parent.
 */
import { useRef } from 'react';
import { Field } from '@/framework/controls/Field';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { withTranscription } from '@/framework/format/dictatedText';
import { useI18n } from '@/framework/text/I18nProvider';
import { VoiceInputButton } from '@/voice/controls/VoiceInputButton';

interface PromptFieldProps {
  label: string;
  value: string;
  onChange(prompt: string): void;
}

/** Where the user describes how a persona replies. */
export function PromptField({ label, value, onChange }: PromptFieldProps) {
  const { t } = useI18n();
  // Shared with the voice button, which needs the element itself to know where dictated text
  // belongs. `withTranscription` then merges that text into the current value.
  const area = useRef<HTMLTextAreaElement>(null);
  return (
    <Field label={label}>
      <VZTextArea
        ref={area}
        minRows={4}
        value={value}
        placeholder={t('base.persona.edit.promptPlaceholder')}
        onChange={onChange}
        suffix={
          <VoiceInputButton
            inputRef={area}
            showModeMenu
            onTranscribed={(text, target, range) => onChange(withTranscription(value, text, target, range))}
          />
        }
      />
    </Field>
  );
}
