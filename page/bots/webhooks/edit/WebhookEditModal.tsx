/*
 * The dialog in which a webhook is created or edited. `WebhookEditorVM` holds the fields and does
 * the saving; the inputs show its `form` and report each change to it, so no field has state here.
 * Leaving goes through `useKeptForm`, which is told the fields, whether they have changed and
 * whether a save is running, and which can put kept fields back into the model.
 */
import { useId } from 'react';
import { Field } from '@/framework/controls/Field';
import { Notice } from '@/framework/controls/Notice';
import { Switch } from '@/framework/controls/Switch';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useKeptForm } from '@/framework/leaving/kept/useKeptForm';
import { useChanged } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { MentionPicker } from './MentionPicker';
import { type WebhookEditing, WebhookEditorVM } from './WebhookEditorVM';
import './WebhookEditModal.css';

const NAME_MAX_LENGTH = 64;
const AVATAR_MAX_LENGTH = 255;

/**
 * Without a `webhook` it makes a new one. Only a manager sees the avatar field, though
 * `form.avatar` exists for the others too.
 */
export function WebhookEditModal(editing: WebhookEditing) {
  const { t } = useI18n();
  // The model outlives single renders, while the parent passes new callbacks with each of its own.
  // Through `latest` the model reaches the current ones instead of those from its creation.
  const latest = useLatest(editing);
  const vm = useViewModel(() => new WebhookEditorVM(latest));
  const { scope, webhook, onClose } = editing;
  const { form } = vm;
  // `kind` tells the forms apart by group, thread and webhook; a new webhook of group g1 has
  // `webhook:g1:undefined:undefined`. The uids are compared in sorted order, so that removing a
  // member and adding them again doesn't count as a change; `toSorted` copies and leaves the order
  // of the chips alone. Cancel and the modal both have to use `close`, since a direct `onClose`
  // would bypass all this.
  const close = useKeptForm(
    {
      kind: `webhook:${scope.channel.channelID}:${scope.threadShortId}:${webhook?.webhook_id}`,
      fields: form,
      isChanged: useChanged({ ...form, mentionUids: form.mentionUids.toSorted() }),
      isSaving: vm.saving,
      takeUp: (fields) => vm.change(fields),
    },
    onClose,
  );

  // Cancel rests during a save, but the modal's own `onCancel` doesn't, which is why `isSaving` is
  // passed on above.
  const footer = (
    <>
      <VZButton disabled={vm.saving} onClick={close}>
        {t('base.common.cancel')}
      </VZButton>
      <VZButton variant="primary" loading={vm.saving} onClick={vm.save}>
        {t('base.common.save')}
      </VZButton>
    </>
  );

  return (
    <VZModal
      visible
      size="lg"
      className="vz-webhook-dialog"
      title={t(webhook ? 'base.channelWebhook.form.editTitle' : 'base.channelWebhook.form.createTitle')}
      footer={footer}
      onCancel={close}
    >
      <div className="vz-webhook-form">
        <div className="vz-webhook-form__pair">
          <Field label={t('base.channelWebhook.form.name')}>
            <VZInput
              autoFocus
              maxLength={NAME_MAX_LENGTH}
              placeholder={t('base.channelWebhook.form.namePlaceholder')}
              value={form.name}
              onChange={(name) => vm.change({ name })}
              onEnterPress={vm.save}
            />
          </Field>
          {scope.isManager && (
            <Field
              label={t('base.channelWebhook.form.avatar') + t('base.channelWebhook.form.optional')}
              hint={t('base.channelWebhook.form.avatarHint')}
            >
              <VZInput
                maxLength={AVATAR_MAX_LENGTH}
                placeholder={t('base.channelWebhook.form.avatarPlaceholder')}
                value={form.avatar}
                onChange={(avatar) => vm.change({ avatar })}
              />
            </Field>
          )}
        </div>
        <MentionPicker options={vm.options} chosen={form.mentionUids} onToggle={vm.toggleMentionUid} />
        <Notice tone="warning">{t('base.channelWebhook.form.broadcastNoiseHint')}</Notice>
        <div className="vz-webhook-form__pair">
          <BroadcastSwitch vm={vm} field="mentionBots" />
          <BroadcastSwitch vm={vm} field="mentionAll" />
        </div>
      </div>
    </VZModal>
  );
}

/**
 * `field` picks the value in the form and both texts: `mentionAll` reads `vm.form.mentionAll` and
 * the keys ending in `mentionAll` and `mentionAllHint`.
 */
function BroadcastSwitch({ vm, field }: { vm: WebhookEditorVM; field: 'mentionBots' | 'mentionAll' }) {
  const { t } = useI18n();
  // Both switches stand in one dialog, so each needs an id of its own for its hint.
  const hintId = useId();
  return (
    <div className="vz-webhook-form__broadcast">
      <Switch aria-describedby={hintId} checked={vm.form[field]} onChange={(on) => vm.change({ [field]: on })}>
        {t(`base.channelWebhook.form.${field}`)}
      </Switch>
      <p id={hintId} className="vz-field__hint">
        {t(`base.channelWebhook.form.${field}Hint`)}
      </p>
    </div>
  );
}
