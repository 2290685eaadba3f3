import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD, stripSpacePrefix } from '@/imClient/channelIds';

/** Whether a file message of such a channel can be saved to the drive. */
export function isDriveTransferSupportedChannel(channelType: number): boolean {
  return [CHANNEL_TYPE_PERSON, CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD].includes(channelType);
}

/** Matches the notice that a file was saved to the drive with the message it came from. */
export function imDriveTransferSourceKey(channelType: number, channelId: string, messageId: string): string {
  const id = (channelType === CHANNEL_TYPE_PERSON && stripSpacePrefix(channelId)) || channelId;
  return `${channelType}#${id}#${messageId}`;
}
