/*
 * Applies what users do to messages that are already stored: recalling, editing, reading, hiding
 * and reacting. Recalls, edits and reactions check the user's right first; then the stored message
 * changes, and a room command tells the room. Recalls, edits and read receipts share the message's
 * extra and the room's extra version, while reactions count with a sequence of their own. Hiding
 * concerns one user and sends no command.
 */
import { MessageReasonCode } from '@/imClient/frames';
import { ContentType, isNoticeType, numberOf } from '../im/protocol';
import type { Service } from '../service';
import type { MessageExtra, Payload, StoredMessage } from '../store/MessageLog';
import { appConfig } from './appConfig';
import { roomCommand } from './commands';
import { findMember, rankOf } from './groups';
import { reactionRecord } from './messageRecords';
import { forbidden, invalid, notFound, Refusal } from './Refusal';
import { finishReminders } from './reminders';
import { channelFields, peopleIn, type Room } from './rooms';
import { checkRightToWrite, mayWrite } from './sending';
import { isoTime, nowInSeconds } from './time';
import { users } from './users';

/**
 * An id from another room counts as unknown, so having access to one room doesn't help to reach a
 * message in another.
 */
export function findMessage(service: Service, room: Room, id: string): StoredMessage | undefined {
  const message = service.store.messages.find(id);
  return message?.roomKey === room.key ? message : undefined;
}

export function getMessage(service: Service, room: Room, id: string): StoredMessage {
  const message = findMessage(service, room, id);
  if (!message) throw notFound('message');
  return message;
}

/**
 * Merges at the top level only, so a caller that changes readBy must pass the whole list. The
 * version is written last and can't be set through the change; with the room at 7 it becomes 8.
 */
function changeExtra(service: Service, message: StoredMessage, change: Partial<MessageExtra>): void {
  const { messages } = service.store;
  message.extra = { ...message.extra, ...change, version: messages.room(message.roomKey).extraVersion + 1 };
  messages.update(message);
}

export function revokeMessage(service: Service, room: Room, message: StoredMessage, uid: string): void {
  checkRightToRevoke(service, room, message, uid);
  // A repeat by somebody with the right ends quietly: the first revoker stays, and no second
  // version or command follows.
  if (message.extra?.revoker) return;
  changeExtra(service, message, { revoker: uid });
  roomCommand(service, room, 'messageRevoke', { from: uid, param: { message_id: message.id } });
  finishReminders(service, (reminder) => reminder.messageId === message.id);
}

/** One's own for a short while; who runs a group, at any time, and also those of lower ranks; those of one's bots always. */
function checkRightToRevoke(service: Service, room: Room, message: StoredMessage, uid: string): void {
  const rank = (member: string) => (room.kind === 'direct' ? 0 : rankOf(findMember(room.group, member)));
  if (isNoticeType(message.payload.type)) throw forbidden();
  // The creator of a bot leaves here, before ranks and the time limit are looked at.
  if (users(service).get(message.fromUid)?.creatorUid === uid) return;
  // Ranks must differ: 1 against 1 is refused, 2 against 1 passes. In a direct chat both are 0, so
  // the other side's messages are out of reach unless the line above let a bot's creator through.
  if (message.fromUid !== uid && rank(uid) <= rank(message.fromUid)) throw forbidden();

  const seconds = numberOf(appConfig(service).revoke_second);
  // With a setting of 120, a message 120 seconds old can still be recalled and one of 121 can't. A
  // setting of 0 lifts the limit.
  if (rank(uid) === 0 && seconds > 0 && nowInSeconds() - message.timestamp > seconds) {
    throw new Refusal(
      400,
      'err.server.message.revoke_timeout',
      '已超过可撤回时间',
      'It is too late to recall this message.',
    );
  }
}

export function editMessage(service: Service, room: Room, message: StoredMessage, uid: string, payload: Payload): void {
  // An agent reports its progress by editing its card.
  const isEditable = message.payload.type === ContentType.text || message.payload.type === ContentType.interactiveCard;
  if (message.fromUid !== uid || message.extra?.revoker || !isEditable) throw forbidden();
  if (!mayWrite(service, room, uid)) throw forbidden();
  if (payload.type !== message.payload.type) throw invalid('content_edit');
  // The original payload stays in the message beside the edit, and a later edit replaces the
  // earlier one.
  changeExtra(service, message, { edit: { payload, at: nowInSeconds() } });
  roomCommand(service, room, 'syncMessageExtra', { from: uid });
}

export function addReadReceipts(service: Service, room: Room, uid: string, ids: string[]): void {
  let changed = false;
  for (const id of ids) {
    const message = findMessage(service, room, id);
    const readBy = message?.extra?.readBy ?? [];
    // Skipping known readers keeps one receipt per user, which matters because extraRecord takes
    // the length of this list as the read count.
    if (!message || message.fromUid === uid || readBy.some((receipt) => receipt.uid === uid)) continue;
    changeExtra(service, message, { readBy: [...readBy, { uid, at: Date.now() }] });
    changed = true;
  }
  if (changed) roomCommand(service, room, 'syncMessageExtra', { from: uid });
}

/** Only from this user's own view of the history. */
export function deleteMessage(service: Service, message: StoredMessage, uid: string): void {
  message.deletedFor = [...new Set([...(message.deletedFor ?? []), uid])];
  service.store.messages.update(message);
}

export function toggleReaction(service: Service, room: Room, messageId: string, uid: string, emoji: string) {
  checkRightToReact(service, room, uid);
  const message = getMessage(service, room, messageId);
  checkReactable(room, message);
  const { messages } = service.store;
  const reactions = message.reactions ?? [];
  const earlier = reactions.find((reaction) => reaction.uid === uid && reaction.emoji === emoji);
  const seq = messages.room(room.key).reactionSeq + 1;
  // No earlier reaction gives false, an active one gives true, a withdrawn one gives false again.
  // The entry is replaced under a new seq and not just removed, so that the withdrawal itself can
  // be reported.
  const reaction = { uid, emoji, seq, withdrawn: earlier?.withdrawn === false, createdAt: isoTime() };

  message.reactions = [...reactions.filter((other) => other !== earlier), reaction];
  messages.update(message);
  roomCommand(service, room, 'syncMessageReaction', { from: uid, param: { seq } });
  return { message_id: message.id, ...channelFields(room, uid), ...reactionRecord(service, reaction) };
}

/** A muted member may still react. */
function checkRightToReact(service: Service, room: Room, uid: string): void {
  // Of the possible reason codes, the blacklist alone bars a reaction; the others pass.
  if (peopleIn(room).includes(uid) && checkRightToWrite(service, room, uid) !== MessageReasonCode.reasonInBlacklist)
    return;
  throw new Refusal(
    403,
    'err.server.message.channel_access_denied',
    '无权访问该会话',
    'You have no access to this chat.',
  );
}

function checkReactable(room: Room, message: StoredMessage): void {
  if (room.kind !== 'direct' && room.group.disbanded) {
    throw new Refusal(403, 'err.server.message.group_disbanded', '群聊已解散', 'This group was disbanded.');
  }
  if (message.extra?.revoker) throw forbidden();
  if (message.payload.type !== ContentType.text) {
    throw new Refusal(
      400,
      'err.server.message.reaction_unsupported_type',
      '只能回应文本消息',
      'Only texts take reactions.',
    );
  }
}
