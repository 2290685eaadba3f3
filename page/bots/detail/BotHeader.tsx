/*
 * Draws the top of the profile: avatar, name, username, online line and the state of the agent's
 * report. For the creator the avatar is a button that opens a file chooser. The chosen file goes
 * to the view model, whose state then brings up the crop dialog elsewhere in the modal.
 */
import { Camera, CircleAlert, CircleCheck, CircleQuestionMark } from 'lucide-react';
import { useRef } from 'react';
import { PROFILE_AVATAR_SIZE, ProfileDetailHeader } from '@/contacts/profile/ProfileDetailShell';
import { ProfileOnlineStatus } from '@/contacts/profile/ProfileOnlineStatus';
import { AiBadge } from '@/framework/controls/AiBadge';
import { FileChooser } from '@/framework/controls/FileChooser';
import { Spinner } from '@/framework/controls/Spinner';
import { Tag } from '@/framework/controls/Tag';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { BotDetailVM } from './BotDetailVM';
import { type BotProfile, stripBotDetailDisplayName } from './botProfile';

export function BotHeader({ vm, profile }: { vm: BotDetailVM; profile: BotProfile }) {
  // Feeds the online line alone. The name and username come from the profile and don't wait for
  // it.
  const { info } = useChannelInfo(vm.channel);
  // Undefined while the status isn't known, which includes everyone but the creator, and then no
  // chip shows. False is an answer with a chip of its own, hence the comparison with undefined
  // below.
  const { reported } = vm.state;
  return (
    <ProfileDetailHeader
      avatar={vm.isOwner ? <AvatarPicker vm={vm} /> : <VZAvatar channel={vm.channel} size={PROFILE_AVATAR_SIZE} />}
      title={stripBotDetailDisplayName(profile.remark || profile.name)}
      badges={<AiBadge />}
      subtitle={`@${profile.username}`}
      status={
        <>
          <ProfileOnlineStatus channelInfo={info} />
          {reported !== undefined && <ReportChip reported={reported} />}
        </>
      }
    />
  );
}

/**
 * The button isn't disabled during an upload, but a press does nothing then. A file picked
 * meanwhile would be lost, because a finished upload clears `avatarFile`.
 */
function AvatarPicker({ vm }: { vm: BotDetailVM }) {
  const { t } = useI18n();
  const picker = useRef<HTMLInputElement>(null);
  const { uploadingAvatar } = vm.state;
  return (
    <>
      <button
        type="button"
        className="vz-bot-detail__avatar"
        aria-label={t('base.botDetail.changeAvatar')}
        aria-busy={uploadingAvatar}
        onClick={() => !uploadingAvatar && picker.current?.click()}
      >
        <VZAvatar channel={vm.channel} size={PROFILE_AVATAR_SIZE} />
        <span className="vz-bot-detail__camera">{uploadingAvatar ? <Spinner /> : <Camera size={20} />}</span>
      </button>
      <FileChooser ref={picker} accept="image/*" onChoose={vm.pickAvatar} />
    </>
  );
}

/**
 * Only the negative state gets the help button, whose tooltip explains it. The button shows just
 * an icon, so its `aria-label` is what a screen reader announces.
 */
function ReportChip({ reported }: { reported: boolean }) {
  const { t } = useI18n();
  return (
    <div className="vz-bot-detail__report">
      <Tag tone={reported ? 'success' : undefined}>
        {reported ? <CircleCheck size={12} /> : <CircleAlert size={12} />}
        {t(reported ? 'base.botDetail.reported' : 'base.botDetail.notReported')}
      </Tag>
      {!reported && (
        <Tooltip content={t('base.botDetail.reportHelp')} delay={0}>
          <VZButton
            variant="ghost"
            size="sm"
            iconOnly
            icon={<CircleQuestionMark />}
            aria-label={t('base.botDetail.help')}
          />
        </Tooltip>
      )}
    </div>
  );
}
