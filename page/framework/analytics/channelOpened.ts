import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, type ChannelRef } from '@/imClient/channelIds';

/** The properties of the event "channel_opened". Nothing for a thread, which has an event of its own. */
export function channelOpenedTrackPayload({ channelID, channelType }: ChannelRef, isAi: boolean) {
  if (channelType === CHANNEL_TYPE_THREAD) return undefined;
  if (channelType === CHANNEL_TYPE_PERSON) return { object_id: channelID, channel_type: 'person', is_ai: isAi };
  return { object_id: channelID, channel_type: channelType === CHANNEL_TYPE_GROUP ? 'group' : 'other' };
}
