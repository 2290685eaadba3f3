/*
 * Shows the dialog that starts a group or adds people to a chat, with its state and requests left
 * to one GroupCreateVM. The name and avatar fields appear just when a group is created, the member
 * picker in either case. Dismissing the modal goes through the close that useKeptForm returns,
 * while the footer's cancel button calls the view model directly. The avatar editor hands its
 * draft to the view model, where it waits for the submission.
 */
import { Pencil } from 'lucide-react';
import { useRef, useState } from 'react';
import { Field } from '@/framework/controls/Field';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZModal } from '@/framework/controls/VZModal';
import { useKeptForm } from '@/framework/leaving/kept/useKeptForm';
import { useChanged } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { ChannelAvatar } from '../groupAvatar/ChannelAvatar';
import { GroupAvatarPreview } from '../groupAvatar/GroupAvatarPreview';
import { VZAvatarUploadPreview } from '../profile/avatar/VZAvatarUploadPreview';
import { type GroupCreateOptions, GroupCreateVM } from './GroupCreateVM';
import { GroupMemberPicker } from './GroupMemberPicker';
import './GroupCreateDialog.css';

/**
 * The counter beside the field shows the string's length in UTF-16 units, so an emoji such as a
 * smiley adds 2 to it.
 */
const MAX_NAME_LENGTH = 50;
const PREVIEW_SIZE = 48;

export function GroupCreateDialog(options: GroupCreateOptions) {
  const { t } = useI18n();
  const vm = useViewModel(() => new GroupCreateVM(options));
  // The kind keeps the forms of different actions and chats apart; without a channel it reads
  // "createGroup:undefined". The picked uids are copied into a new array because `selected` is one
  // map changed in place, so the map itself would look the same after each pick. A form that is
  // being submitted doesn't count as changed.
  const close = useKeptForm(
    {
      kind: `${options.action}:${options.channel?.getChannelKey()}`,
      fields: vm.fields,
      isChanged: useChanged([vm.groupName, vm.avatar, [...vm.selected.keys()]]) && !vm.isSubmitting,
      isSaving: vm.isSubmitting,
      takeUp: vm.takeUp,
    },
    vm.cancel,
  );
  // Besides the title and the fields, this decides whether the modal offers its own way to close
  // and where the focus starts: in the name field when creating, otherwise in the picker's search.
  const creates = options.action === 'createGroup';
  // Adding somebody to a direct chat makes a new group, so the title says that instead of asking
  // for contacts.
  const addTitle = options.channel?.channelType === CHANNEL_TYPE_PERSON ? 'createGroup' : 'selectContacts';
  const nameField = useRef<HTMLInputElement>(null);

  function submit() {
    // This only moves the focus; the complaint about a blank name comes from vm.submit(), which is
    // therefore called regardless. When people are added the name field isn't rendered, and the
    // ref is null.
    if (!vm.groupName.trim()) nameField.current?.focus();
    void vm.submit();
  }

  return (
    <VZModal
      visible
      size="lg"
      className="vz-group-create"
      title={t(creates ? 'contacts.groupCreate.title' : `contacts.groupNew.title.${addTitle}`)}
      options={{ closable: creates && !vm.isSubmitting, maskClosable: false }}
      onCancel={close}
      footerConfig={{
        okText: t('contacts.common.confirm'),
        onOk: submit,
        onCancel: vm.cancel,
        isOkLoading: vm.isSubmitting,
        isCancelDisabled: vm.isSubmitting,
      }}
    >
      {creates && (
        <>
          <div className="vz-group-create__identity">
            <AvatarField vm={vm} />
            <Field className="vz-group-create__required" label={t('contacts.groupCreate.nameLabel')}>
              <VZInput
                ref={nameField}
                value={vm.groupName}
                maxLength={MAX_NAME_LENGTH}
                placeholder={t('contacts.groupCreate.namePlaceholder')}
                suffix={<span className="vz-group-create__count">{`${vm.groupName.length} / ${MAX_NAME_LENGTH}`}</span>}
                required
                autoFocus
                disabled={vm.isSubmitting}
                onChange={vm.setGroupName}
              />
            </Field>
          </div>
          <div className="vz-field__label vz-group-create__required">
            <span>{t('contacts.groupCreate.membersLabel')}</span>
          </div>
        </>
      )}
      <GroupMemberPicker vm={vm} autoFocus={!creates} />
    </VZModal>
  );
}

function AvatarField({ vm }: { vm: GroupCreateVM }) {
  const { t } = useI18n();
  const [isEditing, setEditing] = useState(false);
  const file = vm.avatar.type === 'uploaded' ? vm.avatar.file : undefined;
  // An uploaded draft has neither text nor colour, so the editor then starts with an empty text
  // and no colour next to the picked file.
  const { avatarText = '', colorIndex = undefined } = vm.avatar.type === 'generated' ? vm.avatar : {};

  return (
    <fieldset className="vz-group-create__avatar" aria-label={t('contacts.groupCreate.avatarLabel')}>
      {file ? (
        <VZAvatarUploadPreview file={file} shape="bot" size={PREVIEW_SIZE} />
      ) : (
        <GroupAvatarPreview
          size={PREVIEW_SIZE}
          avatarText={avatarText}
          colorIndex={colorIndex}
          name={vm.groupName}
          nameAsFallback
        />
      )}
      <div className="vz-field">
        <span className="vz-field__label">{t('contacts.groupCreate.avatarLabel')}</span>
        <VZButton icon={<Pencil />} disabled={vm.isSubmitting} onClick={() => setEditing(true)}>
          {t('contacts.groupCreate.editAvatar')}
        </VZButton>
      </div>
      {isEditing && (
        <ChannelAvatar
          values={{
            groupName: vm.groupName,
            isNamedGroup: true,
            initialAvatarText: avatarText,
            initialColorIndex: colorIndex,
            isUploadedAvatar: false,
          }}
          target={{ initialUploadFile: file, onDraftSave: vm.setAvatar }}
          onClose={() => setEditing(false)}
        />
      )}
    </fieldset>
  );
}
