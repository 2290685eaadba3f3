import { t } from '@/framework/text/i18n';
import { textOf } from '@/imClient/contents';
import type { ChannelInfo } from '@/imClient/records';

/** Empty when there is none. A title that only repeats the id is no name. */
export function getImChannelDisplayName(info: ChannelInfo | undefined): string {
  if (!info) return '';
  const title = textOf(info.title).trim();
  const chosen = textOf(info.orgData.remark).trim() || textOf(info.orgData.displayName).trim();
  return chosen || (title === info.channel.channelID ? '' : title);
}

/** The name, or why there is none. */
export function channelNameText({ info, loading }: { info?: ChannelInfo; loading: boolean }): string {
  return getImChannelDisplayName(info) || t(loading ? 'base.chatPage.loadingName' : 'base.chatPage.nameUnavailable');
}
