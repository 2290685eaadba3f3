/*
 * Decides whether a user may write to a room and, if so, stores the message and announces it.
 * Sending finds the room, looks for an earlier copy, checks the rights and only then posts. The
 * same check of rights also answers the plain question whether someone may write, so both follow
 * one set of rules.
 */
import { MessageReasonCode } from '@/imClient/frames';
import type { Connection } from '../im/Connections';
import type { Service } from '../service';
import type { StoredMessage } from '../store/MessageLog';
import { findMember, type Group, rankOf } from './groups';
import { type Draft, post } from './posting';
import { relationTo } from './relations';
import { type Channel, findRoom, peerOf, type Room, spaceOfPrefix } from './rooms';
import { isInSpace, shareASpace } from './spaces';
import { noteThreadActivity } from './threadChanges';
import { BOT_FATHER, getUser } from './users';

/** A user sends a message. Without a `message` in the result, the reason code says why it was refused. */
export function sendMessage(
  service: Service,
  channel: Channel,
  draft: Draft,
  sender?: Connection,
): { reasonCode: number; message?: StoredMessage } {
  const room = findRoom(service, draft.fromUid, channel);
  if (!room) return { reasonCode: MessageReasonCode.reasonChannelNotExist };

  // Before the rights: a message that was stored stays sent, also if its sender was muted before the repeat.
  const earlier = draft.clientMsgNo && service.store.messages.findSent(room.key, draft.fromUid, draft.clientMsgNo);
  // A repeat gets the stored message back, with no second post and no second event. A draft
  // without a clientMsgNo skips this lookup.
  if (earlier) return { reasonCode: MessageReasonCode.reasonSuccess, message: earlier };

  const reasonCode = checkRightToWrite(service, room, draft.fromUid);
  if (reasonCode !== MessageReasonCode.reasonSuccess) return { reasonCode };

  const message = post(service, room, draft, sender);
  if (room.kind === 'thread') noteThreadActivity(service, room.thread, draft.fromUid);
  service.events.emit('sent', message);
  return { reasonCode, message };
}

export function checkRightToWrite(service: Service, room: Room, uid: string): number {
  // A thread has no rights of its own here; those of its group decide.
  if (room.kind !== 'direct') return checkGroup(room.group, uid);
  const peer = peerOf(room, uid);
  // This is how the peer sees the sender. A sender who has blocked the peer is not stopped by that
  // here.
  const theirView = relationTo(service, peer, uid);

  // The order matters: a block outweighs friendship and every other permission below.
  if (theirView.blocked) return MessageReasonCode.reasonInBlacklist;
  if (peer === BOT_FATHER) return MessageReasonCode.reasonSuccess;
  // In a direct room with a prefix, everyone must belong to that space, so even friends are
  // refused once one of them has left it.
  if (room.prefix && !room.people.every((person) => isInSpace(service, spaceOfPrefix(room.prefix), person))) {
    return MessageReasonCode.reasonSubscriberNotExist;
  }
  if (theirView.friend || peer === uid) return MessageReasonCode.reasonSuccess;
  // This comes before the test for a shared space, so a robot that has not befriended the sender
  // cannot be written to even from within its own space.
  if (getUser(service, peer).robot) return MessageReasonCode.reasonNotAllowSend;
  return shareASpace(service, uid, peer) ? MessageReasonCode.reasonSuccess : MessageReasonCode.reasonNotInWhitelist;
}

export function mayWrite(service: Service, room: Room, uid: string): boolean {
  return checkRightToWrite(service, room, uid) === MessageReasonCode.reasonSuccess;
}

function checkGroup(group: Group, uid: string): number {
  const member = findMember(group, uid);
  if (!member) return MessageReasonCode.reasonSubscriberNotExist;
  if (member.blocked) return MessageReasonCode.reasonInBlacklist;
  if (group.disbanded) return MessageReasonCode.reasonChannelNotExist;
  // Muting the whole group spares members whose rank is not 0, while a member's own mute holds at
  // any rank.
  const isMuted = member.muted || (group.allMuted && rankOf(member) === 0);
  return isMuted ? MessageReasonCode.reasonNotAllowSend : MessageReasonCode.reasonSuccess;
}
