import { ZERuv } from '@/framework/app/ZERuv';
import type { DriveFile, DriveSource } from '@/framework/registry/slots';
import { CHANNEL_TYPE_PERSON, stripSpacePrefix } from '@/imClient/channelIds';
import type { Message } from '@/imClient/records';
import { resolveCardActionChannelId } from '../cards/cardActions';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** The file of the message that `imDriveTransferSourceKey` names is in the drive now. */
    'vz:drive-transferred-changed': { sourceKey: string; entry: DriveFile };
  }
}

/** How the drive's hooks name a file message. */
export function driveSourceOf({ channel: { channelID, channelType }, fromUID, messageID }: Message): DriveSource {
  const id = channelType === CHANNEL_TYPE_PERSON ? stripSpacePrefix(channelID) : channelID;
  return {
    im_group_no: resolveCardActionChannelId(channelType, id, fromUID, ZERuv.loginInfo.uid),
    im_channel_type: channelType,
    im_msg_id: messageID,
  };
}
