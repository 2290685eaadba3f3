import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { personalRemarkDisplayName } from '@/framework/people/displayName';
import { t } from '@/framework/text/i18n';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { ChannelInfo } from '@/imClient/records';

/** Empty when there is none. A title that only repeats the id is no name. */
export function getImChannelDisplayName(info: ChannelInfo | undefined): string {
  if (!info) return '';
  const title = textOf(info.title).trim();
  const chosen = textOf(info.orgData.remark).trim() || textOf(info.orgData.displayName).trim();
  return chosen || (title === info.channel.channelID ? '' : title);
}

/** As the viewer knows them, by a remark above all. What a record calls them counts for strangers alone. */
export function personName(uid: string, recorded = ''): string {
  const info = getCurrentImChannelInfo({ channelID: uid, channelType: CHANNEL_TYPE_PERSON });
  return getImChannelDisplayName(info) || recorded;
}

/** The viewer's remark for somebody, or else the name that is given, which may be their nickname in a group. */
export function remarkOr(uid: string, name = ''): string {
  return (
    personalRemarkDisplayName(getCurrentImChannelInfo({ channelID: uid, channelType: CHANNEL_TYPE_PERSON })) || name
  );
}

/** The name, or why there is none. */
export function channelNameText({ info, loading }: { info?: ChannelInfo; loading: boolean }): string {
  return getImChannelDisplayName(info) || t(loading ? 'base.chatPage.loadingName' : 'base.chatPage.nameUnavailable');
}
