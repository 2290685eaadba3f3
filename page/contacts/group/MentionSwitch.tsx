/*
 * Draws a toggle row for the group's `allow_no_mention` setting. What it shows is the local wish
 * if there is one, else the channel info, where anything but 0 counts as on; so a missing info or
 * field shows as on too.
 */
import { useEffect, useState } from 'react';
import { succeeds } from '@/framework/controls/deed';
import { fetchCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { useI18n } from '@/framework/text/I18nProvider';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { Channel } from '@/imClient/records';
import { ChannelSettingToggleRow } from '../channelSettings/rows/settingRows';
import { setGroupAllowNoMention } from '../operations/settingOperations';

/** Whether the group's bots may answer without being mentioned. It shows the wish while that is being saved. */
export function MentionSwitch({ channel }: { channel: Channel }) {
  const { t } = useI18n();
  const { info } = useChannelInfo(channel);
  const [wish, setWish] = useState<boolean>();

  // Asks for the channel info again whenever another channel is drawn. A failed fetch is
  // swallowed, and the row keeps what `useChannelInfo` gives it.
  useEffect(() => {
    fetchCurrentImChannelInfo(channel).catch(() => undefined);
  }, [channel]);

  async function save(allow: boolean) {
    setWish(allow);
    await succeeds(setGroupAllowNoMention(channel, allow), 'base.groupManagement.operationFailed');
    // Undefined hands the row back to the channel info. A wish of false would pass the `??` below
    // and hold the switch off.
    setWish(undefined);
  }

  return (
    <ChannelSettingToggleRow
      settingKey="allow_no_mention"
      title={t('base.module.channelSettings.allowNoMention')}
      subTitle={t('base.groupManagement.allowNoMentionDesc')}
      checked={wish ?? info?.orgData.allow_no_mention !== 0}
      onChange={save}
    />
  );
}
