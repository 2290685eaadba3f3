/**
 * The IM protocol: JSON text frames over a web socket, one object per frame, its kind in `t`.
 * The server is built on this file too, so it imports nothing.
 */

export type JsonObject = Record<string, unknown>;

/** How the server answers a connect or a send. */
export const MessageReasonCode = {
  reasonUnknown: 0,
  reasonSuccess: 1,
  /** The token was refused. This logs the user out, so it never stands for a passing failure. */
  reasonAuthFail: 2,
  reasonSubscriberNotExist: 3,
  reasonInBlacklist: 4,
  reasonChannelNotExist: 5,
  reasonUserNotOnNode: 6,
  reasonSenderOffline: 7,
  reasonMsgKeyError: 8,
  reasonPayloadDecodeError: 9,
  reasonForwardSendPacketError: 10,
  reasonNotAllowSend: 11,
  reasonConnectKick: 12,
  reasonNotInWhitelist: 13,
  /** The token could not be checked; the client tries again. */
  reasonQueryTokenError: 14,
  reasonSystemError: 15,
} as const;

export const DeviceFlag = { browser: 1, desktop: 2 } as const;

/** `pull_mode` of a page request: down is towards older messages, up towards newer ones. */
export const PullMode = { down: 0, up: 1 } as const;
export type PullMode = (typeof PullMode)[keyof typeof PullMode];

export const StreamFlag = { start: 0, running: 1, end: 2 } as const;

/** A server ends the connection over a larger frame, so a client never writes one. */
export const MAX_FRAME_BYTES = 4 * 1024 * 1024;

/** The bit of a message's `setting` byte that asks for read receipts. */
export const SETTING_RECEIPT = 0x80;

/** Who a sender from another space is. Messages and quoted replies carry these under the same names. */
export interface SenderSpaceFields {
  from_is_external?: number;
  from_source_space_name?: string;
  from_home_space_id?: string;
  from_home_space_name?: string;
}

export interface WireMessageExtra {
  message_id_str?: string;
  message_id?: number | string;
  message_seq?: number;
  readed?: number;
  /** Milliseconds. */
  readed_at?: number;
  revoke?: number;
  revoker?: string;
  readed_count?: number;
  unread_count?: number;
  extra_version?: number;
  edited_at?: number;
  content_edit?: JsonObject;
}

export interface WireReaction {
  uid: string;
  emoji: string;
  name?: string;
  seq?: number;
  is_deleted?: number;
  created_at?: string;
}

/** A message as the socket and the REST interface both carry it. */
export interface WireMessage extends SenderSpaceFields {
  message_idstr?: string;
  message_id?: number | string;
  message_seq: number;
  client_seq?: number;
  client_msg_no: string;
  from_uid: string;
  /** In a person chat: the other person, as the receiver sees it. */
  channel_id: string;
  channel_type: number;
  /** Seconds. */
  timestamp: number;
  header?: { red_dot?: number; no_persist?: number };
  setting?: number;
  payload?: JsonObject;
  revoke?: number;
  is_deleted?: number;
  message_extra?: WireMessageExtra;
  reactions?: WireReaction[];
  stream_no?: string;
  stream_seq?: number;
  stream_flag?: number;
}

export interface ConnectFrame {
  t: 'connect';
  uid: string;
  token: string;
  deviceFlag: number;
}

/** The same sender and `clientMsgNo` again is the same message: it is stored once and acknowledged as at first. */
export interface SendFrame {
  t: 'send';
  clientSeq: number;
  clientMsgNo: string;
  channelId: string;
  channelType: number;
  setting: number;
  payload: JsonObject;
}

export interface PingFrame {
  t: 'ping';
}

export type ClientFrame = ConnectFrame | SendFrame | PingFrame;

export interface ConnackFrame {
  t: 'connack';
  reasonCode: number;
}

/** A refusal carries the empty id and sequence 0. */
export interface SendackFrame {
  t: 'sendack';
  clientSeq: number;
  clientMsgNo: string;
  messageId: string;
  messageSeq: number;
  /** Seconds. */
  timestamp: number;
  reasonCode: number;
}

export interface MessageFrame extends WireMessage {
  t: 'message';
}

/** Only the server can send a command; no message payload is ever read as one. */
export interface CommandFrame {
  t: 'command';
  cmd: string;
  param?: JsonObject;
  channel_id?: string;
  channel_type?: number;
  from_uid?: string;
  /** Seconds. */
  timestamp: number;
}

/** The login has ended; the server closes the socket next. */
export interface KickFrame {
  t: 'kick';
  reasonCode: number;
}

export interface PongFrame {
  t: 'pong';
}

export type ServerFrame = ConnackFrame | SendackFrame | MessageFrame | CommandFrame | KickFrame | PongFrame;

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
