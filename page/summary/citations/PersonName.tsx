import { personName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';

/** As the viewer knows them. What goes to the service or to others keeps the recorded name. */
export function usePersonName(uid: string | undefined, recorded = ''): string {
  useChannelInfo(uid ? { channelID: uid, channelType: CHANNEL_TYPE_PERSON } : undefined);
  return uid ? personName(uid, recorded) : recorded;
}

export function PersonName({ uid, recorded }: { uid?: string; recorded: string }) {
  return usePersonName(uid, recorded);
}
