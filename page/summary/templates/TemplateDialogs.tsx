/*
 * Draws the dialogs for whatever the view model has open: `editor` brings up the form, `doomed`
 * the question about deleting. The two are independent, so the question can come straight from a
 * card or from within the form, and answering no leaves the form as it was. Typing goes to the
 * view model and comes back as props; nothing is held here. While a request runs, `isBusy` locks
 * the controls. Success closes both dialogs, and a failure leaves them open with `vm.error`.
 */
import { Field } from '@/framework/controls/Field';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useKeptForm } from '@/framework/leaving/kept/useKeptForm';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TemplatesVM } from './TemplatesVM';

const WIDTH = 560;

/** The editor, and the question before a template is deleted, which can lie on top of it. */
export function TemplateDialogs({ vm }: { vm: TemplatesVM }) {
  return (
    <>
      {vm.editor && <Editor vm={vm} {...vm.editor} />}
      {vm.doomed && <DeleteQuestion vm={vm} name={vm.doomed.label} />}
    </>
  );
}

/**
 * `label` and `description` are the texts as typed so far, while `template` still holds the stored
 * ones. Without a `template` the form makes a new one.
 */
function Editor({ vm, template, label, description }: { vm: TemplatesVM } & NonNullable<TemplatesVM['editor']>) {
  const { t } = useI18n();
  const { isBusy } = vm;
  // The dialog closes through what the hook returns, not through `vm.closeEditor` directly. The id
  // in `kind` tells the forms of different templates apart; a new template has none and uses
  // "template:undefined".
  const close = useKeptForm(
    {
      kind: `template:${template?.id}`,
      fields: { label, description },
      isChanged: vm.hasTypedText,
      isSaving: isBusy,
      // Goes through `vm.type`, so the length limits hold for these texts as they do for typed
      // ones.
      takeUp(kept) {
        vm.type('label', kept.label);
        vm.type('description', kept.description);
      },
    },
    vm.closeEditor,
  );
  // The same three cases decide the footer: the user's own template can be deleted, a preset can
  // be reset to its own words, and a new one offers neither.
  const title = template ? (template.is_custom ? 'editCustomTitle' : 'editTitle') : 'createTitle';
  return (
    <VZModal
      visible
      className="vz-template-editor"
      width={WIDTH}
      title={t(`summary.templates.custom.${title}`)}
      onCancel={isBusy ? undefined : close}
      footer={
        <>
          {template?.is_custom && (
            <VZButton variant="danger" disabled={isBusy} onClick={() => vm.askToDelete(template)}>
              {t('summary.templates.custom.delete')}
            </VZButton>
          )}
          {template && !template.is_custom && (
            <VZButton disabled={isBusy} onClick={vm.reset}>
              {t('summary.templates.custom.reset')}
            </VZButton>
          )}
          <VZButton className="vz-template-editor__cancel" disabled={isBusy} onClick={close}>
            {t('summary.common.cancel')}
          </VZButton>
          <VZButton variant="primary" loading={isBusy} disabled={!vm.canSave} onClick={vm.save}>
            {t('summary.common.save')}
          </VZButton>
        </>
      }
    >
      <Field label={t('summary.templates.custom.nameLabel')}>
        <VZInput
          autoFocus
          placeholder={t('summary.templates.custom.namePlaceholder')}
          value={label}
          disabled={isBusy}
          onChange={(text) => vm.type('label', text)}
        />
      </Field>
      <Field label={t('summary.templates.custom.descriptionLabel')} hint={t('summary.templates.custom.editHint')}>
        <VZTextArea
          minRows={5}
          maxRows={12}
          placeholder={t('summary.templates.custom.descriptionPlaceholder')}
          value={description}
          disabled={isBusy}
          onChange={(text) => vm.type('description', text)}
        />
      </Field>
      {vm.error && <Notice tone="error">{vm.error}</Notice>}
    </VZModal>
  );
}

/**
 * `name` is the stored label: if "Plan" has been retyped as "Plan B" but not saved, the question
 * still says "Plan". `vm.keep` does nothing while the deletion runs, so the question can't be
 * dismissed halfway.
 */
function DeleteQuestion({ vm, name }: { vm: TemplatesVM; name: string }) {
  const { t } = useI18n();
  return (
    <VZModal
      visible
      className="vz-modal-confirm"
      title={t('summary.templates.custom.deleteConfirmTitle')}
      onCancel={vm.keep}
      footerConfig={{
        okText: t('summary.templates.custom.delete'),
        cancelText: t('summary.common.cancel'),
        onOk: vm.delete,
        isDanger: true,
        isOkLoading: vm.isBusy,
        isCancelDisabled: vm.isBusy,
      }}
    >
      <p className="vz-modal-confirm__text">
        {t('summary.templates.custom.deleteConfirmContent', { values: { name } })}
      </p>
      {vm.error && <Notice tone="error">{vm.error}</Notice>}
    </VZModal>
  );
}
