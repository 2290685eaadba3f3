import { DeviceFlag } from './frames';
import type { MessageTask } from './messageTask';
import type {
  Channel,
  ChannelInfo,
  ConversationExtra,
  ImConversation,
  Message,
  MessageExtra,
  Reminder,
  Subscriber,
} from './records';

export interface SpaceMembership {
  channel_id: string;
  space_id?: string;
  my_source_space_id?: string;
}

/** The two records ride on the array itself, so a copy of the array loses them. */
export type SyncedConversations = ImConversation[] & {
  spaceMemberships?: SpaceMembership[];
  spaceUnreads?: Record<string, number>;
};

/** How the client asks the application for everything that doesn't come over the socket. Read anew at each use. */
export interface ImProvider {
  /** Asked before each attempt. A promise that settles without a delivery ends the attempt. */
  connectAddrCallback?: (deliver: (address: string) => void) => unknown;
  /** `insist`: the user has asked for another try, so a remembered failure is no answer. */
  channelInfoCallback?: (channel: Channel, insist?: boolean) => Promise<ChannelInfo | undefined>;
  syncSubscribersCallback?: (channel: Channel, version: number) => Promise<Subscriber[]>;
  messageUploadTaskCallback?: (message: Message) => MessageTask;
  /** For the application to call: the client never syncs conversations by itself. */
  syncConversationsCallback?: (filter?: { canCommit?: () => boolean }) => Promise<SyncedConversations>;
  syncConversationExtrasCallback?: (version: number) => Promise<ConversationExtra[]>;
  syncMessageExtraCallback?: (channel: Channel, extraVersion: number, limit: number) => Promise<MessageExtra[]>;
  syncRemindersCallback?: (version: number) => Promise<Reminder[]>;
  reminderDoneCallback?: (ids: number[]) => Promise<unknown>;
  messageReadedCallback?: (channel: Channel, messages: Message[]) => Promise<unknown>;
  inCurrentSpaceCallback?: (message: Message) => boolean;
}

export class ImConfig {
  uid = '';
  token = '';
  deviceFlag: number = DeviceFlag.browser;
  /** The service's id of this device; it goes into new client message numbers once it is known. */
  clientMsgDeviceId?: number | string;
  readonly provider: ImProvider = {};
}
