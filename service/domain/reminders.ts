/*
 * Records who was mentioned in groups and threads, and lets clients catch up by version.
 * `remindMentioned` creates open reminders, the finishing functions mark them done, and
 * `syncReminders` returns what changed after a given version. Creating and finishing both take the
 * next `reminderVersion`, so a finished reminder reaches clients that already had it as open. The
 * command sent afterwards carries no reminders.
 */
import { isJsonObject } from '@/imClient/frames';
import type { Service } from '../service';
import type { Payload, StoredMessage } from '../store/MessageLog';
import { nextNumber, table } from '../store/table';
import { command } from './commands';
import { type Channel, channelFields, peopleIn, type Room } from './rooms';
import { users } from './users';

interface Reminder {
  id: number;
  uid: string;
  channel: Channel;
  messageId: string;
  messageSeq: number;
  done: boolean;
  version: number;
}

const MENTION_ME = 1;

const reminders = table<Reminder>('reminders');

/** Leaves a reminder for each person whom a message in a group or thread mentions. */
export function remindMentioned(service: Service, room: Room, message: StoredMessage): void {
  const mentions = mentionTest(message.payload);
  if (!mentions || room.kind === 'direct') return;
  // Starting from the people in the room drops mentioned uids that don't belong to it. The sender
  // and bots get no reminder, even when everybody is mentioned.
  const mentioned = peopleIn(room).filter(
    (uid) => uid !== message.fromUid && mentions(uid) && !users(service).get(uid)?.robot,
  );
  for (const uid of mentioned) {
    const { channel_id, channel_type } = channelFields(room, uid);
    const id = nextNumber(service, 'reminder');
    reminders(service).set(String(id), {
      id,
      uid,
      channel: { id: channel_id, type: channel_type },
      messageId: message.id,
      messageSeq: message.seq,
      done: false,
      version: nextNumber(service, 'reminderVersion'),
    });
  }
  service.store.saveSoon();
  command(service, mentioned, 'syncReminders');
}

/** Whom a payload mentions: a text does so in `mention`, the caption of an image or file in `mention_uids`. */
function mentionTest({ mention, mention_uids }: Payload): ((uid: string) => boolean) | undefined {
  // `mention_uids` is only the default: a `mention` object with its own `uids` wins over it.
  const { all, humans, uids = mention_uids }: Payload = isJsonObject(mention) ? mention : {};
  if (all === 1 || humans === 1) return () => true;
  return Array.isArray(uids) ? (uid) => uids.includes(uid) : undefined;
}

export function syncReminders(service: Service, uid: string, sinceVersion: number, limit: number) {
  // Sorting has to come before the cut. With versions 5, 9 and 7 and a limit of 2, the client gets
  // 5 and 7 and can ask again from 7; cut first, it would get 5 and 9 and miss 7.
  return [...reminders(service).values()]
    .filter((reminder) => reminder.uid === uid && reminder.version > sinceVersion)
    .sort((a, b) => a.version - b.version)
    .slice(0, limit)
    .map((reminder) => ({
      id: reminder.id,
      channel_id: reminder.channel.id,
      channel_type: reminder.channel.type,
      message_id: reminder.messageId,
      message_seq: reminder.messageSeq,
      reminder_type: MENTION_ME,
      text: '[有人@我]',
      data: {},
      is_locate: 1,
      version: reminder.version,
      done: Number(reminder.done),
    }));
}

/** Ids of other people's reminders are passed over. */
export function finishOwnReminders(service: Service, uid: string, ids: number[]): void {
  finishReminders(service, (reminder) => reminder.uid === uid && ids.includes(reminder.id));
}

export function finishReminders(service: Service, matches: (reminder: Reminder) => boolean): void {
  // Reminders already done are left out, so finishing them again doesn't raise their version.
  const open = [...reminders(service).values()].filter((reminder) => !reminder.done && matches(reminder));
  for (const reminder of open) {
    reminder.done = true;
    reminder.version = nextNumber(service, 'reminderVersion');
  }
  command(
    service,
    open.map((reminder) => reminder.uid),
    'syncReminders',
  );
}
