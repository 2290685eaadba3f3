/*
 * Shows one modal with two faces, chosen by whether the view model holds an invite link: the form
 * before creation, the link after it. Inputs write into the view model through `edit`, `create`
 * sends the form, and a reply with a link switches the face. Closing clears link and form together
 * and then tells the host. Components keep only two flags of their own: whether a kept draft was
 * taken up, and whether the link was copied.
 */
import { useRef, useState } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { Field } from '@/framework/controls/Field';
import { InputEdit } from '@/framework/controls/InputEdit';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useKeptForm } from '@/framework/leaving/kept/useKeptForm';
import { useChanged, useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { SpaceJoinMode } from '@/im/spaces/spaceRecords';
import { CopyField } from '../CopyField';
import { copyInvite } from '../inviteSharing';
import { MAX_SPACE_DESCRIPTION_LENGTH, MAX_SPACE_NAME_LENGTH } from '../spaceLimits';
import { type SpaceCreateHost, SpaceCreateVM } from './SpaceCreateVM';
import '../forms.css';

/** Creates a space and then shows its invite link. Whether creating is allowed is the host's question. */
export function SpaceCreate({ visible, ...host }: SpaceCreateHost & { visible: boolean }) {
  const { t } = useI18n();
  // `host` is a new object on each render. The view model gets a way to ask for the latest one,
  // since holding the first would leave it calling outdated callbacks after a long request.
  const latestHost = useLatest(host);
  const vm = useViewModel(() => new SpaceCreateVM(latestHost));
  const footer = {
    onOk: () => void vm.create(),
    okText: t('base.spaceCreate.create'),
    isOkLoading: vm.busy,
    isCancelDisabled: vm.busy,
  };
  // While a creation runs, every way out is shut: no closing, no cancel handler, a disabled
  // Cancel. The invite view has no footer, as there is nothing left to submit.
  return (
    <VZModal
      visible={visible}
      title={t(vm.inviteUrl ? 'base.spaceCreate.inviteMembers' : 'base.spaceCreate.createSpace')}
      options={{ closable: !vm.busy }}
      footerConfig={vm.inviteUrl ? undefined : footer}
      onCancel={vm.busy ? undefined : () => vm.close()}
    >
      {vm.inviteUrl ? <InviteView link={vm.inviteUrl} /> : <FormView vm={vm} />}
    </VZModal>
  );
}

function FormView({ vm }: { vm: SpaceCreateVM }) {
  const { t } = useI18n();
  const { form } = vm;
  // Serves as the key of the description input, which reads its text only as a default value.
  // Changing the key from "false" to "true" mounts a fresh input that picks up the restored
  // description.
  const [isResumed, setResumed] = useState(false);
  // During a request the form counts as saving and not as changed, so the two states never hold at
  // once.
  useKeptForm({
    kind: 'new-space',
    fields: form,
    isChanged: useChanged(form) && !vm.busy,
    isSaving: vm.busy,
    // The view model must hold the restored fields by the time the new key renders, or the fresh
    // input would start from the old description.
    takeUp(fields) {
      vm.edit(fields);
      setResumed(true);
    },
  });
  return (
    <div className="vz-space-form">
      <Field label={t('base.spaceCreate.name')}>
        <VZInput
          autoFocus
          autoComplete="off"
          maxLength={MAX_SPACE_NAME_LENGTH}
          placeholder={t('base.spaceCreate.namePlaceholder')}
          value={form.name}
          onChange={(name) => vm.edit({ name })}
          onEnterPress={() => void vm.create()}
        />
      </Field>
      <Field label={t('base.spaceCreate.description')}>
        <InputEdit
          key={String(isResumed)}
          maxCount={MAX_SPACE_DESCRIPTION_LENGTH}
          placeholder={t('base.spaceCreate.descriptionPlaceholder')}
          defaultValue={form.description}
          onChange={(description) => vm.edit({ description })}
        />
      </Field>
      <Checkbox
        checked={form.joinMode === SpaceJoinMode.needsApproval}
        onChange={(checked) => vm.edit({ joinMode: checked ? SpaceJoinMode.needsApproval : SpaceJoinMode.open })}
      >
        {t('base.spaceCreate.approvalRequired')}
      </Checkbox>
    </div>
  );
}

function InviteView({ link }: { link: string }) {
  const { t } = useI18n();
  // A ref is enough: nothing drawn depends on it, and the check below reads its value at the
  // moment it is asked.
  const isCopied = useRef(false);
  const noteCopy = () => {
    isCopied.current = true;
  };
  useUnfinishedWork({ name: 'base.leaving.inviteLink', isUnfinished: () => !isCopied.current });
  // Two ways of copying count. A copy event from inside, such as a keyboard copy of the selected
  // link, bubbles up to this element; the button counts only if its copy succeeded. After a failed
  // copy, leaving still asks.
  return (
    <div className="vz-space-form" onCopy={noteCopy}>
      <p className="vz-space-form__lead">{t('base.spaceCreate.successInviteTip')}</p>
      <CopyField
        autoFocus
        aria-label={t('base.spaceCreate.inviteMembers')}
        value={link}
        copyLabel={t('base.spaceCreate.copyLink')}
        onCopy={() => void copyInvite(link, 'base.spaceCreate.inviteCopied').then((done) => done && noteCopy())}
      />
    </div>
  );
}
