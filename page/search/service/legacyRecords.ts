// The classic search of everything, which answers with people, groups and messages at once, in the service's words.
import type { JsonObject } from '@/imClient/frames';

export interface LegacyGlobalSearchQuery {
  keyword?: string;
  /** From 1. */
  page: number;
  limit: number;
  contentTypes: number[];
  channelId?: string;
  channelType?: number;
  onlyMessage?: boolean;
  spaceId?: string;
}

export interface LegacyChannelHit {
  channel_id: string;
  channel_type: number;
  /** May hold `<mark>` tags. */
  channel_name: string;
  channel_remark?: string;
}

export interface LegacyFriendHit extends LegacyChannelHit {
  home_space_id?: string;
  home_space_name?: string;
  is_external?: number;
  source_space_name?: string;
}

export interface LegacyMessageHit {
  channel: LegacyChannelHit;
  from_uid: string;
  /** Seconds. */
  timestamp: number;
  message_idstr: string;
  message_seq: number;
  payload?: JsonObject;
}

export interface LegacyGlobalSearchResult {
  friends: LegacyFriendHit[];
  groups: LegacyChannelHit[];
  messages: LegacyMessageHit[];
}
