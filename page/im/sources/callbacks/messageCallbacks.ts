/*
 * Builds the callbacks for message uploads, message extras, reminders and read receipts. Each
 * factory takes just the operations it needs and returns a function that shapes the request and
 * converts the reply where there is something to convert. Failures reach the caller, except those
 * of a rejected receipt.
 */
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import type { MessageTask } from '@/imClient/messageTask';
import type { Channel, ImConversation, Message, MessageExtra, Reminder } from '@/imClient/records';
import { REMINDERS_PER_PAGE } from '@/imClient/reminderManager';
import type { ServerReminder } from '../../convert/serverRecords';
import { channelFields, listOf } from '../sourceRecords';

type Post<Reply = unknown> = (path: string, body: unknown) => Promise<Reply>;

export function createMessageUploadTaskCallback(operations: {
  createMessageUploadTask(message: Message): MessageTask;
}) {
  return (message: Message) => operations.createMessageUploadTask(message);
}

export function createSyncMessageExtraCallback(operations: {
  syncMessageExtras(channel: Channel, version: number, limit: number): Promise<MessageExtra[]>;
}) {
  return (channel: Channel, version: number, limit: number) => operations.syncMessageExtras(channel, version, limit);
}

export function createSyncRemindersCallback(operations: {
  getConversations(): readonly ImConversation[];
  postReminderSync: Post<ServerReminder[] | undefined>;
  toReminder(json: ServerReminder): Reminder;
}) {
  return async (version: number): Promise<Reminder[]> => {
    // Reminders are asked for by group and thread, as the client knows them at the moment of the
    // call. Person chats are left out, and with no group or thread the list goes out empty.
    const channelIds = operations
      .getConversations()
      .filter(({ channel }) => [CHANNEL_TYPE_GROUP, CHANNEL_TYPE_THREAD].includes(channel.channelType))
      .map(({ channel }) => channel.channelID);
    const body = { version, limit: REMINDERS_PER_PAGE, channel_ids: channelIds };
    // One call fetches one page and does not loop. `toReminder` is passed on detached from
    // `operations`, so it must not rely on `this`.
    return listOf(await operations.postReminderSync('message/reminder/sync', body)).map(operations.toReminder);
  };
}

export function createReminderDoneCallback(operations: { postReminderDone: Post }) {
  // The ids are the body itself, not a field of an object.
  return (ids: number[]) => operations.postReminderDone('message/reminder/done', ids);
}

/** A lost receipt is not worth an error. */
export function createMessageReadedCallback(operations: { postMessageReaded: Post }) {
  return (channel: Channel, messages: Message[] = []): Promise<unknown> => {
    const body = { ...channelFields(channel), message_ids: messages.map(({ messageID }) => messageID) };
    // A rejected request resolves to undefined, so callers can't tell it from a reply without
    // content.
    return operations.postMessageReaded('message/readed', body).catch(() => undefined);
  };
}
