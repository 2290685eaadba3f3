/*
 * Puts together the profile dialog of one bot and the dialogs that open from it. One view model
 * feeds all sections, and its `dialog` and `avatarFile` decide what is on screen. The settings
 * take the profile's place, since the profile's modal is hidden while `dialog` is 'manage',
 * whereas the agent's information and the avatar crop come up beside it. The sections wait for the
 * loaded profile; the footer is there from the start.
 */
import { useRef } from 'react';
import { AvatarCropDialog } from '@/contacts/profile/avatar/AvatarCropDialog';
import { isGifImageFile } from '@/contacts/profile/avatar/avatarFile';
import { ProfileDetailShell } from '@/contacts/profile/ProfileDetailShell';
import { VZModal } from '@/framework/controls/VZModal';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { Channel } from '@/imClient/records';
import { ClawInfoModal } from '../agent/ClawInfoModal';
import { BotManageModal } from '../manage/BotManageModal';
import { BotDescription } from './BotDescription';
import { BotDetailVM } from './BotDetailVM';
import { BotFooter } from './BotFooter';
import { BotHeader } from './BotHeader';
import { CreatorAndCommands, OwnerEntries, Remark } from './botSections';
import './BotDetailModal.css';

interface BotDetailModalProps {
  /** Another bot needs another dialog. */
  uid: string;
  onClose(): void;
  onChat(channel: Channel): void;
}

/** A bot's profile, open for as long as it is mounted. Its creator reaches the bot's settings and agent from here. */
export function BotDetailModal({ uid, onClose, onChat }: BotDetailModalProps) {
  const { t } = useI18n();
  // The channel and the kept inputs are derived from this uid in the constructor and are never
  // changed afterwards.
  const vm = useViewModel(() => new BotDetailVM(uid));
  const { profile, dialog, avatarFile } = vm.state;
  // Handed down to the settings button in `OwnerEntries`, so that the focus can return there.
  const manageEntry = useRef<HTMLButtonElement>(null);

  // For a friend, the footer runs this through its place's `leave` instead of calling it directly.
  function chat() {
    onChat(vm.channel);
    onClose();
  }

  function leaveManage() {
    // Has to be read before `showDialog`, which forgets whether a chat was opened.
    if (vm.goesWithSettings) onClose();
    // The profile is drawn anew, so the browser doesn't know where the focus was.
    else vm.showDialog(undefined, () => manageEntry.current?.focus());
  }

  return (
    <>
      <VZModal
        visible={dialog !== 'manage'}
        ariaLabel={t('base.vzBase.profile')}
        bodyStyle={{ padding: 0 }}
        options={{ closable: false }}
        onCancel={onClose}
      >
        <ProfileDetailShell loading={!profile} footer={<BotFooter vm={vm} onChat={chat} />} onClose={onClose}>
          {profile && (
            <>
              <BotHeader vm={vm} profile={profile} />
              <Remark vm={vm} profile={profile} />
              <BotDescription vm={vm} profile={profile} />
              <CreatorAndCommands profile={profile} />
              {vm.isOwner && <OwnerEntries vm={vm} manageEntry={manageEntry} />}
            </>
          )}
        </ProfileDetailShell>
      </VZModal>
      {vm.isOwner && <BotManageModal robotId={uid} visible={dialog === 'manage'} onClose={leaveManage} />}
      {dialog === 'agent' && (
        <ClawInfoModal botId={uid} botName={profile?.name ?? ''} onClose={() => vm.showDialog(undefined)} />
      )}
      {avatarFile && (
        <AvatarCropDialog
          file={avatarFile}
          crops={!isGifImageFile(avatarFile)}
          shape="bot"
          isSaving={vm.state.uploadingAvatar}
          onSave={(picture) => void vm.saveAvatar(picture)}
          onCancel={() => vm.pickAvatar(undefined)}
          onLoadFailure={vm.refuseAvatar}
        />
      )}
    </>
  );
}
