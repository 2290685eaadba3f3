/*
 * Shows the dialog that creates a secret or edits a stored one; the presence of a secret in the
 * props decides which. The field values and the saving live in SecretEditVM, while the dialog
 * itself keeps only whether the key is readable. Each input sends its change to the view model,
 * which notifies and so renders the dialog anew with fresh checks for completeness and duplicates.
 * Closing by hand goes through the guard for unfinished forms, whereas a successful save calls the
 * host's onClose directly.
 */
import { Eye, EyeOff, KeyRound, Lock } from 'lucide-react';
import { useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { Field } from '@/framework/controls/Field';
import { IconButton } from '@/framework/controls/IconButton';
import { Segments } from '@/framework/controls/Segments';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useChanged, useUnfinishedForm } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { type SecretEditHost, SecretEditVM } from './SecretEditVM';
import type { SecretKind } from './secretRules';

/**
 * Hidden from screen readers, because the inputs announce the same through aria-required.
 */
const REQUIRED = (
  <span className="vz-secret-form__required" aria-hidden>
    *
  </span>
);

export function SecretEditModal(host: SecretEditHost) {
  const { t } = useI18n();
  // The view model is made once but needs the props of later renders too, such as a newer list or
  // callback, so it gets a function that reads them instead of the props themselves.
  const latestHost = useLatest(host);
  const vm = useViewModel(() => new SecretEditVM(latestHost));
  const [isRevealed, setIsRevealed] = useState(false);
  const { secret } = host;
  // Worked out on each render from the current list, so the error also appears when the list
  // arrives after the name was typed.
  const isDuplicate = vm.isDuplicateIn(host.existing);
  const save = () => void vm.save();
  const close = useUnfinishedForm(useChanged(vm.fields), host.onClose);
  // Does nothing while a save is running; otherwise the dialog could vanish before a failure is
  // shown in it. The footer button and the modal's own cancel both come through here.
  const cancel = () => vm.isSaving || close();
  // A pasted key stands nowhere else. Whoever cancels gives it up, but whatever takes the settings away asks.
  useUnfinishedForm(Boolean(host.prefillValue));

  // The disabled state guards only the button. Enter in an input calls save as well, which is why
  // the view model checks the same conditions again.
  const footer = (
    <>
      <VZButton disabled={vm.isSaving} onClick={cancel}>
        {t('base.common.cancel')}
      </VZButton>
      <VZButton variant="primary" disabled={!vm.isComplete || isDuplicate} loading={vm.isSaving} onClick={save}>
        {t('base.common.save')}
      </VZButton>
    </>
  );

  // A click on the mask does not close the dialog, so a stray one can't discard a typed key. When
  // editing, the key starts empty and is not marked as required: the hint shows the last four
  // characters of the stored value, and leaving the field empty keeps that value.
  return (
    <VZModal
      visible
      width={480}
      title={t(secret ? 'base.secrets.edit.title' : 'base.secrets.create.title')}
      footer={footer}
      options={{ maskClosable: false }}
      onCancel={cancel}
    >
      <div className="vz-secret-form">
        <Field
          label={
            <>
              {t('base.secrets.field.name')}
              {REQUIRED}
            </>
          }
          error={isDuplicate && t('base.secrets.error.duplicate')}
        >
          <VZInput
            autoFocus
            aria-required
            autoComplete="off"
            value={vm.fields.display_name}
            placeholder={t('base.secrets.field.namePlaceholder')}
            onChange={(display_name) => vm.edit({ display_name })}
            onEnterPress={save}
          />
        </Field>
        <Field className="vz-secret-form__kind" label={t('base.secrets.field.kind')}>
          <Segments<SecretKind>
            ariaLabel={t('base.secrets.field.kind')}
            options={[
              {
                value: 'llm',
                label: (
                  <>
                    <KeyRound size={14} />
                    {t('base.secrets.kind.llm')}
                  </>
                ),
              },
              { value: 'external', label: t('base.secrets.kind.external') },
            ]}
            value={vm.fields.kind}
            onChange={(kind) => vm.edit({ kind })}
          />
        </Field>
        <Field
          label={
            <>
              {t('base.secrets.field.value')}
              {!secret && REQUIRED}
            </>
          }
          hint={secret && t('base.secrets.edit.valueSet', { values: { last4: secret.last4 } })}
        >
          {/* Hidden by its style: a password field would have the browser offer to save the key as a login. */}
          <VZInput
            className={classNames(!isRevealed && 'vz-secret-form__hidden')}
            aria-required={!secret}
            autoComplete="off"
            autoCapitalize="off"
            spellCheck={false}
            value={vm.fields.key}
            placeholder={t(secret ? 'base.secrets.field.valuePlaceholderEdit' : 'base.secrets.field.valuePlaceholder')}
            suffix={
              <IconButton
                size="sm"
                tooltip={false}
                icon={isRevealed ? <EyeOff /> : <Eye />}
                label={t(isRevealed ? 'base.secrets.field.hideValue' : 'base.secrets.field.showValue')}
                onClick={() => setIsRevealed(!isRevealed)}
              />
            }
            onChange={(key) => vm.edit({ key })}
            onEnterPress={save}
          />
        </Field>
        <p className="vz-secret-form__note">
          <Lock size={14} />
          {t('base.secrets.security.note')}
        </p>
      </div>
    </VZModal>
  );
}
