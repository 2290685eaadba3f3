import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { Channel } from '@/imClient/records';
import { getCurrentImChannelInfo } from '../im/currentImChannels';

/** From the cache only: a user who is not known yet counts as no bot. */
export function isBot(uid: string): boolean {
  return getCurrentImChannelInfo(new Channel(uid, CHANNEL_TYPE_PERSON))?.orgData.robot === 1;
}
