import { Field } from '@/framework/controls/Field';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useI18n } from '@/framework/text/I18nProvider';

interface PromptFieldProps {
  label: string;
  value: string;
  onChange(prompt: string): void;
}

/** Where the user describes how a persona replies. */
export function PromptField({ label, value, onChange }: PromptFieldProps) {
  const { t } = useI18n();
  return (
    <Field label={label}>
      <VZTextArea
        minRows={4}
        value={value}
        placeholder={t('base.persona.edit.promptPlaceholder')}
        onChange={onChange}
      />
    </Field>
  );
}
