/*
 * Draws a settings row whose click refreshes the channel's info and then mounts the avatar editor
 * on values built from it. The editor exists just while `values` is set: setting them opens it and
 * its onClose clears them. A refresh that fails is logged, and the editor then opens on the info
 * already at hand.
 */
import { type ReactNode, useRef, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { beginDeed } from '@/framework/controls/deed';
import { Spinner } from '@/framework/controls/Spinner';
import { fetchCurrentImChannelInfo, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { lateDialog } from '@/framework/late/lateDialog';
import { useI18n } from '@/framework/text/I18nProvider';
import type { Channel } from '@/imClient/records';
import { ChannelSettingIconRow } from '../channelSettings/rows/settingRows';
import { type GroupAvatarValues, groupAvatarEditorValuesFromInfo } from './avatarDraft';

const ChannelAvatar = lateDialog(() => import('./ChannelAvatar').then((m) => m.ChannelAvatar));

interface GroupAvatarSettingRowProps {
  channel: Channel;
  title: string;
  icon: ReactNode;
  canEdit: boolean;
  canClearUploadedAvatar: boolean;
}

/** Opens the editor on what is stored at the time of the click. */
export function GroupAvatarSettingRow({
  channel,
  title,
  icon,
  canEdit,
  canClearUploadedAvatar,
}: GroupAvatarSettingRowProps) {
  const { t } = useI18n();
  // Gives open() a node to look at after its await. Once the row has unmounted the ref is null,
  // the test passes, and setting state no longer has an effect.
  const frame = useRef<HTMLDivElement>(null);
  const [values, setValues] = useState<GroupAvatarValues>();
  const [isOpening, setOpening] = useState(false);

  async function open() {
    if (!canEdit)
      return beginDeed('base.module.channelSettings.groupAvatarOnlyManager')(undefined, { tone: 'warning' });
    // A click during a refresh is dropped, so it is neither tracked nor fetched twice.
    if (isOpening) return;
    setOpening(true);
    Zoz.shared.track('group_avatar_edit_opened');
    // The catch lets the steps below run after a failure too; without it the spinner would stay
    // and the editor wouldn't open.
    await fetchCurrentImChannelInfo(channel).catch((error) => console.warn('Refresh group avatar info failed:', error));
    setOpening(false);
    // The user may have closed the settings by now, or gone to another page of them.
    if (!frame.current?.closest('[inert]'))
      setValues(groupAvatarEditorValuesFromInfo(getCurrentImChannelInfo(channel)));
  }

  return (
    <div ref={frame}>
      <ChannelSettingIconRow
        title={title}
        icon={isOpening ? <Spinner size="sm" label={t('base.common.loading')} /> : icon}
        onClick={() => void open()}
      />
      {values && (
        <ChannelAvatar
          values={values}
          target={{ channel }}
          canClearUploadedAvatar={canClearUploadedAvatar}
          onClose={() => setValues(undefined)}
        />
      )}
    </div>
  );
}
