import type { Channel, ChannelInfo, Subscriber } from '@/imClient/records';

/** What a profile panel tells the sections that modules contribute to it. */
export interface ProfileRouteData {
  uid: string;
  isSelf: boolean;
  channelInfo?: ChannelInfo;
  /** Where the profile was opened, and the user's member record there. */
  fromChannel?: Channel;
  fromSubscriberOfUser?: Subscriber;
}
