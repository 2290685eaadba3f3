// What the viewer calls a chat or a person. Requests keep the names that the service has given.
import { personName } from '@/im/channels/channelName';
import { type ChatCandidate, SourceType, type SummarySource } from '../service/records';

export function knownChatName({ chat_id, chat_type, name }: ChatCandidate): string {
  return chat_type === 'direct' ? personName(chat_id, name) : name;
}

export function knownSourceName({ source_id, source_type, source_name }: SummarySource): string {
  const name = source_name || source_id;
  return source_type === SourceType.DIRECT_MESSAGE ? personName(source_id, name) : name;
}
