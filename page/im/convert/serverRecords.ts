/** The service's records as its synchronisation calls return them. A flag is on only when it is exactly 1. */
import type { JsonObject, WireMessage } from '@/imClient/frames';

export interface ServerConversationExtra {
  browse_to?: number;
  keep_message_seq?: number;
  keep_offset_y?: number;
  draft?: string;
  version?: number;
}

export interface ServerConversation {
  channel_id: string;
  channel_type: number;
  unread?: number;
  timestamp?: number;
  recents?: WireMessage[];
  stick?: number;
  category_id?: string | null;
  category_sort?: number;
  space_id?: string;
  my_source_space_id?: string;
  space_unread?: number | null;
  space_last_message?: WireMessage | null;
  extra?: ServerConversationExtra | null;
}

export interface ServerReminder {
  id: number;
  channel_id: string;
  channel_type: number;
  message_id: string;
  message_seq: number;
  reminder_type: number;
  text?: string;
  data?: unknown;
  is_locate?: number;
  version: number;
  done?: number;
}

/** What users and groups have in common. Every further field passes into `orgData`. */
export interface ServerProfile {
  [field: string]: unknown;
  name: string;
  logo?: string;
  remark?: string;
  mute?: number;
  top?: number;
  online?: number;
  last_offline?: number;
  extra?: JsonObject | null;
}

export interface ServerUser extends ServerProfile {
  uid: string;
}

export interface ServerGroup extends ServerProfile {
  group_no: string;
}
