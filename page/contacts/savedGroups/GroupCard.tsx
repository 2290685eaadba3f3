/*
 * Draws a modal about one group, with its avatar, name, member count and a button that enters its
 * chat. `useFreshGroupInfo` fetches the record for each new group number, and the card fills the
 * gaps in the answer with what the opener passed in. The card has no open state of its own, so
 * entering and dismissing both end in the caller's `onClose`.
 */
import { useEffect, useState } from 'react';
import { Tag } from '@/framework/controls/Tag';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { VZModal } from '@/framework/controls/VZModal';
import { fetchCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { useI18n } from '@/framework/text/I18nProvider';
import { getImChannelDisplayName } from '@/im/channels/channelName';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { Channel, type ChannelInfo } from '@/imClient/records';
import {
  PROFILE_AVATAR_SIZE,
  ProfileDetailFooter,
  ProfileDetailHeader,
  ProfileDetailShell,
} from '../profile/ProfileDetailShell';

interface GroupCardProps {
  groupNo: string;
  /** What the opener knows. It counts where the service says nothing. */
  name?: string;
  memberCount?: number;
  onClose(): void;
  onEnterChat(channel: Channel): void;
}

/** A small dialog about one group, open for as long as it is drawn. */
export function GroupCard({ groupNo, onClose, onEnterChat, ...known }: GroupCardProps) {
  const { t } = useI18n();
  const channel = new Channel(groupNo, CHANNEL_TYPE_GROUP);
  const { info, loading } = useFreshGroupInfo(groupNo);
  const name = getImChannelDisplayName(info) || known.name || groupNo;
  // `Number(undefined)` is NaN, which is falsy like 0, so both give way to the opener's count.
  // Without a `member_count` and with 12 known, this is 12; with neither it is 0 and the subtitle
  // is left out.
  const count = Number(info?.orgData.member_count) || known.memberCount || 0;

  function enter() {
    onEnterChat(channel);
    onClose();
  }

  const action = (
    <VZButton variant="primary" onClick={enter}>
      {t('base.groupCard.enter')}
    </VZButton>
  );
  return (
    <VZModal
      visible
      ariaLabel={name}
      bodyStyle={{ padding: 0 }}
      options={{ mask: false, closable: false }}
      onCancel={onClose}
    >
      <ProfileDetailShell loading={loading} footer={<ProfileDetailFooter action={action} />} onClose={onClose}>
        <ProfileDetailHeader
          avatar={<VZAvatar channel={channel} size={PROFILE_AVATAR_SIZE} />}
          title={name}
          badges={<Tag>{t('base.groupCard.groupTag')}</Tag>}
          subtitle={count > 0 && t('base.groupCard.memberCount', { values: { count } })}
        />
      </ProfileDetailShell>
    </VZModal>
  );
}

/** Asks the service also when the group is cached, because the count ages. After a failure `info` stays absent. */
function useFreshGroupInfo(groupNo: string): { info?: ChannelInfo; loading: boolean } {
  const [answer, setAnswer] = useState<{ groupNo: string; info?: ChannelInfo }>();
  useEffect(() => {
    let live = true;
    // The catch stands before the then, so a failure also stores an answer and ends the loading
    // state.
    void fetchCurrentImChannelInfo(new Channel(groupNo, CHANNEL_TYPE_GROUP))
      .catch(() => undefined)
      .then((info) => live && setAnswer({ groupNo, info }));
    // Drops an answer that arrives after the group has changed or the card is gone.
    return () => {
      live = false;
    };
  }, [groupNo]);
  // Right after a change of group the state still holds the previous answer. Comparing the numbers
  // reports loading instead of showing the old group's data.
  return answer?.groupNo === groupNo ? { info: answer.info, loading: false } : { loading: true };
}
