/*
 * Draws the field for an invite code with its submit button and a way back, and keeps no state.
 * Each edit goes out through `onChange` and shows once the caller hands it back as `code`.
 */
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { useI18n } from '@/framework/text/I18nProvider';
import { BackButton } from './JoinCard';

interface InviteCodeFormProps {
  code: string;
  submitLabel: string;
  /**
   * Reaches only the button; Enter in the field calls `onSubmit` regardless.
   */
  busy: boolean;
  onChange: (code: string) => void;
  onSubmit: () => void;
  onBack: () => void;
}

export function InviteCodeForm({ code, submitLabel, busy, onChange, onSubmit, onBack }: InviteCodeFormProps) {
  const { t } = useI18n();
  const prompt = t('app.joinSpace.inputInvitePlaceholder');
  return (
    <>
      <VZInput
        size="lg"
        autoFocus
        autoComplete="off"
        spellCheck={false}
        aria-label={prompt}
        placeholder={prompt}
        value={code}
        onChange={onChange}
        onEnterPress={onSubmit}
      />
      <VZButton variant="primary" size="lg" loading={busy} onClick={onSubmit}>
        {submitLabel}
      </VZButton>
      <BackButton label={t('app.common.back')} onClick={onBack} />
    </>
  );
}
