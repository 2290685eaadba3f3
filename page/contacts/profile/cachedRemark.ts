import {
  getCurrentImChannelInfo,
  notifyCurrentImChannelInfoListeners,
  setCurrentImChannelInfoCache,
} from '@/framework/im/currentImChannels';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import type { ChannelInfo } from '@/imClient/records';

export function withRemark(info: ChannelInfo, remark: string): ChannelInfo {
  return { ...info, orgData: { ...info.orgData, remark, displayName: remark || info.title } };
}

/** Shows a saved remark everywhere at once, also when the fetch that should confirm it fails. */
export function cacheRemark(uid: string, remark: string): void {
  const cached = getCurrentImChannelInfo({ channelID: uid, channelType: CHANNEL_TYPE_PERSON });
  if (!cached) return;
  const changed = withRemark(cached, remark);
  setCurrentImChannelInfoCache(changed);
  notifyCurrentImChannelInfoListeners(changed);
}
