/*
 * Shows a modal with one text field for a title and keeps no state itself. The caller owns the
 * title and the saving state: typing and clearing go out through onChange, and the dialog closes
 * only when the caller sets the title to undefined.
 */
import { X } from 'lucide-react';
import { Field } from '@/framework/controls/Field';
import { IconButton } from '@/framework/controls/IconButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { SUMMARY_TITLE_MAX_LENGTH } from '../service/requestTexts';

interface SaveTitleDialogProps {
  /** The dialog is open while there is one, also an empty one. */
  title: string | undefined;
  /**
   * Makes the input read-only and shows the OK button as loading.
   */
  isSaving: boolean;
  error?: string;
  /**
   * The clear button calls it with '', which leaves the dialog open and hides that button.
   */
  onChange(title: string): void;
  /**
   * Called by the OK button and by Enter in the input. The title isn't looked at here, so what
   * happens with an empty one is up to the caller.
   */
  onSave(): void;
  onCancel(): void;
}

/** Asks for the title under which the agent's text becomes a summary. */
export function SaveTitleDialog({ title, isSaving, error, onChange, onSave, onCancel }: SaveTitleDialogProps) {
  const { t } = useI18n();
  return (
    <VZModal
      visible={title !== undefined}
      title={t('summary.create.saveDialogTitle')}
      onCancel={onCancel}
      footerConfig={{
        onOk: onSave,
        okText: t('summary.common.confirm'),
        cancelText: t('summary.common.cancel'),
        isOkLoading: isSaving,
      }}
    >
      <Field label={t('summary.create.titlePlaceholder')} error={error}>
        <VZInput
          autoFocus
          maxLength={SUMMARY_TITLE_MAX_LENGTH}
          value={title ?? ''}
          readOnly={isSaving}
          suffix={
            title && (
              <IconButton
                size="sm"
                icon={<X />}
                label={t('base.channelSearch.filter.clear')}
                onClick={() => onChange('')}
              />
            )
          }
          onChange={onChange}
          onEnterPress={onSave}
        />
      </Field>
    </VZModal>
  );
}
