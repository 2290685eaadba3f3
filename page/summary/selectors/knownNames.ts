// What the viewer calls a chat or a person. Requests keep the names that the service has given.
import { getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { personalRemarkDisplayName } from '@/framework/people/displayName';
import { personName } from '@/im/channels/channelName';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { type ChatCandidate, SourceType, type SummarySource } from '../service/records';

export function knownChatName({ chat_id, chat_type, name }: ChatCandidate): string {
  return chat_type === 'direct' ? personName(chat_id, name) : name;
}

export function knownSourceName({ source_id, source_type, source_name }: SummarySource): string {
  const name = source_name || source_id;
  return source_type === SourceType.DIRECT_MESSAGE ? personName(source_id, name) : name;
}

/** The name may be a nickname in a group, so only a remark comes before it. */
export function knownMemberName(uid: string, name: string): string {
  return (
    personalRemarkDisplayName(getCurrentImChannelInfo({ channelID: uid, channelType: CHANNEL_TYPE_PERSON })) || name
  );
}
