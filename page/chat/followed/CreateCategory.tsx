/*
 * Asks for the name of a new category in a modal dialog and hands the trimmed name to `onConfirm`,
 * with a `save` through which the request has to be sent. `state` steers the rest: 'busy' locks
 * the field and the OK button, 'failed' shows an error and allows another try. The dialog doesn't
 * close itself after a success, so the owner has to stop rendering it.
 */
import { useState } from 'react';
import { Field } from '@/framework/controls/Field';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Save } from './FollowVM';

interface Props {
  existingNames: readonly string[];
  /** A rejection keeps the dialog open for another try. */
  onConfirm(name: string, save: Save): Promise<void>;
  onCancel(): void;
}

export function CreateCategory({ existingNames, onConfirm, onCancel }: Props) {
  const { t } = useI18n();
  const [stored, setStored] = useState('');
  const [text, setText, leave, untilSaved] = useKeptText('new-category', stored);
  const [state, setState] = useState<'busy' | 'failed'>();
  // With 'Work' in the list, ' Work ' is a duplicate, since it is compared trimmed; 'work' is not,
  // since case counts.
  const name = text.trim();
  const busy = state === 'busy';
  // The new category may be listed before the dialog has closed.
  const isDuplicate = !busy && existingNames.includes(name);
  const canConfirm = name !== '' && !isDuplicate && !busy;

  function confirm() {
    // Enter in the field comes here too, past the button's `disabled`.
    if (!canConfirm) return;
    setState('busy');
    // The dialog stays until the list has the category, and nobody is asked about a name that is stored.
    const save: Save = async (send) => {
      const reply = await untilSaved(send);
      setStored(text);
      return reply;
    };
    // After a success the state stays 'busy', so the same name can't be sent twice before the
    // owner removes the dialog.
    onConfirm(name, save).catch(() => setState('failed'));
  }

  const footer = (
    <>
      <VZButton onClick={onCancel}>{t('base.common.cancel')}</VZButton>
      <VZButton variant="primary" keepFocus disabled={!canConfirm} loading={busy} onClick={confirm}>
        {t('base.common.ok')}
      </VZButton>
    </>
  );
  const failure = state === 'failed' && t('base.createCategory.error.createFailed');
  return (
    <VZModal visible title={t('base.createCategory.title')} footer={footer} onCancel={() => leave(onCancel)}>
      <Field
        label={t('base.createCategory.name')}
        hint={t('base.createCategory.help')}
        error={isDuplicate ? t('base.createCategory.error.duplicate') : failure}
      >
        <VZInput
          autoFocus
          value={text}
          readOnly={busy}
          placeholder={t('base.createCategory.placeholder')}
          onEnterPress={confirm}
          onChange={(typed) => {
            setText(typed);
            // Takes the failure message away. While busy this would unlock the button, which
            // `readOnly` on the field prevents.
            setState(undefined);
          }}
        />
      </Field>
    </VZModal>
  );
}
