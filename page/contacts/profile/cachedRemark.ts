import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { displayName } from '@/framework/people/displayName';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel, type ChannelInfo } from '@/imClient/records';
import { patchSavedChannelInfo } from '../operations/savedChannelInfo';

export function withRemark(info: ChannelInfo, remark: string): ChannelInfo {
  const { orgData, title } = info;
  return { ...info, orgData: { ...orgData, remark, displayName: displayName({ ...orgData, remark, name: title }) } };
}

/**
 * Shows a saved remark everywhere at once, also when the fetch that should confirm it fails. `isCurrent` says whether
 * the session that it was saved in still holds.
 */
export function cacheRemark(uid: string, remark: string, isCurrent: () => boolean): void {
  const channel = new Channel(uid, CHANNEL_TYPE_PERSON);
  const cached = getCurrentImChannelInfo(channel);
  if (!cached) return;
  const { displayName } = withRemark(cached, remark).orgData;
  patchSavedChannelInfo(channel, { orgData: { remark, displayName } }, isCurrent);
}
