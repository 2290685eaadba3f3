/*
 * Draws the dialog for a group's avatar on top of a `ChannelAvatarVM`, which holds the edit, the
 * crop step and the saving. A chosen file goes to `pickFile`, appears as `cropFile` in the crop
 * dialog and comes back through `acceptCrop` as the edit's file, which the preview then shows.
 * Text and colour go through `changeForm`. Leaving by the dialog's own cancel passes the check for
 * unfinished work first.
 */
import { Camera } from 'lucide-react';
import { useRef } from 'react';
import { FileChooser } from '@/framework/controls/FileChooser';
import { IconButton } from '@/framework/controls/IconButton';
import { Notice } from '@/framework/controls/Notice';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZModal } from '@/framework/controls/VZModal';
import { useUnfinishedForm } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { AvatarCropDialog } from '../profile/avatar/AvatarCropDialog';
import { VZAvatarUploadPreview } from '../profile/avatar/VZAvatarUploadPreview';
import type { GroupAvatarValues } from './avatarDraft';
import { type AvatarTarget, ChannelAvatarVM } from './ChannelAvatarVM';
import { GroupAvatarEditForm } from './GroupAvatarEditForm';
import { GroupAvatarPreview } from './GroupAvatarPreview';
import './ChannelAvatar.css';

const PREVIEW_SIZE = 136;

interface ChannelAvatarProps {
  values: GroupAvatarValues;
  target: AvatarTarget;
  /** Only the owner may put a generated avatar in the place of an uploaded one. */
  canClearUploadedAvatar?: boolean;
  onClose(): void;
}

/** The editor of a group's avatar, open for as long as it is drawn. */
export function ChannelAvatar({ values, target, canClearUploadedAvatar, onClose }: ChannelAvatarProps) {
  const { t } = useI18n();
  const vm = useViewModel(() => new ChannelAvatarVM(values, target, onClose));
  // Unfinished means a changed design or a file other than the one the editor began with. While
  // the view model is busy the form doesn't count as unfinished, but `vm.cancel` does nothing
  // then, so it can't close the editor in the middle of a save.
  const close = useUnfinishedForm(!vm.busy && (vm.hasNewDesign || vm.hasNewFile), vm.cancel);
  const fileInput = useRef<HTMLInputElement>(null);
  // Undefined for a group that doesn't exist yet. The preview then has neither a stored avatar to
  // show nor a seed for the colour.
  const channel = 'channel' in target ? target.channel : undefined;
  // Locks the text and the colour, not the camera button, so somebody who isn't the owner can
  // still put another picture in the place of the uploaded one. A missing `canClearUploadedAvatar`
  // counts as no.
  const isLocked = values.isUploadedAvatar && !canClearUploadedAvatar;
  // True while a picture is converted as well as during a save; the save button shows its loading
  // state for the save alone.
  const isBusy = vm.busy !== undefined;

  // The first match wins: a file chosen in this edit, then the stored avatar as long as the design
  // is untouched, then a drawing made from the edit's text and colour. Without a channel the
  // second step never applies, so a new group without a file shows the drawing at once.
  function preview() {
    if (vm.edit.file) return <VZAvatarUploadPreview file={vm.edit.file} shape="bot" size={PREVIEW_SIZE} />;
    if (channel && !vm.hasNewDesign) return <VZAvatar channel={channel} size={PREVIEW_SIZE} />;
    return (
      <GroupAvatarPreview
        size={PREVIEW_SIZE}
        avatarText={vm.edit.text}
        colorIndex={vm.edit.colorIndex}
        colorSeed={channel?.channelID}
        name={values.groupName}
        nameAsFallback={values.isNamedGroup}
      />
    );
  }

  return (
    <VZModal
      visible
      width={600}
      title={t('base.module.channelSettings.groupAvatar')}
      onCancel={close}
      footerConfig={{
        okText: t('base.common.save'),
        // The promise can be dropped here: the view model reports a failed request itself and
        // shows its progress through `busy`.
        onOk: () => void vm.save(),
        isOkLoading: vm.busy === 'saving',
        isCancelDisabled: isBusy,
      }}
    >
      <div className="vz-group-avatar">
        <div className="vz-group-avatar__preview">
          {preview()}
          <IconButton
            className="vz-group-avatar__camera"
            icon={<Camera />}
            label={t('base.channelAvatar.changeAvatar')}
            data-testid="change-avatar-image"
            disabled={isBusy}
            onClick={() => fileInput.current?.click()}
          />
          <FileChooser ref={fileInput} accept="image/*" onChoose={(file) => vm.pickFile(file)} />
        </div>
        <div className="vz-group-avatar__form">
          <h3>{t('base.channelAvatar.changeTextColorAvatar')}</h3>
          {isLocked && <Notice>{t('base.channelAvatar.generatedAvatarOwnerOnly')}</Notice>}
          <GroupAvatarEditForm edit={vm.edit} disabled={isBusy || isLocked} onChange={vm.changeForm} />
        </div>
      </div>
      {vm.cropFile && (
        <AvatarCropDialog
          file={vm.cropFile}
          isSaving={isBusy}
          onSave={(picture) => void vm.acceptCrop(picture)}
          onCancel={vm.cancelCrop}
          onLoadFailure={vm.refuseFile}
        />
      )}
    </VZModal>
  );
}
