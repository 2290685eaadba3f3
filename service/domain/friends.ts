/*
 * Turns friend requests into friendships. A request waits in a table until the asked user presents
 * its token; accepting marks that row and then writes the relation in both directions. A bot that
 * does not ask its owner skips the table. Friendships and blocks live in the relations, so
 * deleting a request leaves a friendship alone. Where users are told of a change, the command goes
 * out after the data is written.
 */
import type { Service } from '../service';
import { rowKey, table } from '../store/table';
import { command, roomCommand } from './commands';
import { userRecord, vercodeOf } from './profiles';
import { forbidden, invalid, notFound, Refusal } from './Refusal';
import { changeRelation, relationsOf, relationTo } from './relations';
import { directRoom } from './rooms';
import { isSameSecret, randomId } from './secrets';
import { shareASpace } from './spaces';
import { BOT_FATHER, getUser, nameOf } from './users';

interface FriendRequest {
  fromUid: string;
  toUid: string;
  remark: string;
  token: string;
  /** Counts for the asked user's red dot. */
  unseen: boolean;
  /** It stays in the list until it is deleted. */
  accepted?: boolean;
}

/**
 * Keyed by asker, then asked user: at most one request for each direction, and two users can ask
 * each other at the same time.
 */
const requests = table<FriendRequest>('friendRequests');

interface Application {
  toUid: string;
  remark: string;
  vercode: string;
  spaceId?: string;
}

/** A bot says yes at once, unless it asks its owner. */
export function askForFriendship(
  service: Service,
  fromUid: string,
  { toUid, remark, vercode, spaceId }: Application,
): void {
  const asked = getUser(service, toUid);
  // The asked user's side decides: their block refuses the request, while a block that the asker
  // has set does not stop it.
  const theirView = relationTo(service, toUid, fromUid);
  if (toUid === fromUid) throw invalid('to_uid');
  if (theirView.friend)
    throw new Refusal(400, 'err.server.friend.exists', '你们已经是好友', 'You are friends already.');
  if (theirView.blocked) throw forbidden();
  const isKnown = toUid === BOT_FATHER || shareASpace(service, fromUid, toUid);
  if (!isKnown && !isSameSecret(vercode, vercodeOf(service, toUid))) throw invalid('vercode');
  if (asked.robot && !asked.asksOwner) {
    befriend(service, fromUid, toUid);
    return;
  }

  const token = randomId();
  // Asking again replaces the earlier row: the old token no longer matches, the request is unseen
  // again, and an `accepted` flag from a friendship since ended is gone.
  requests(service).set(rowKey(fromUid, toUid), { fromUid, toUid, remark, token, unseen: true });
  const param = { apply_uid: fromUid, apply_name: nameOf(service, fromUid), remark, token, space_id: spaceId };
  command(service, [toUid], 'friendRequest', param);
}

function requestsTo(service: Service, uid: string): FriendRequest[] {
  return [...requests(service).values()].filter((request) => request.toUid === uid);
}

export function isAsking(service: Service, fromUid: string, toUid: string): boolean {
  const request = requests(service).get(rowKey(fromUid, toUid));
  return request !== undefined && !request.accepted;
}

/** Newest first. The interface names the asker `to_uid`, as the other side of the list's owner. */
export function requestRecords(service: Service, uid: string) {
  return requestsTo(service, uid)
    .reverse()
    .map(({ fromUid, remark, token, accepted }) => ({
      to_uid: fromUid,
      to_name: nameOf(service, fromUid),
      remark,
      token,
      status: accepted ? 1 : 0,
    }));
}

export function deleteRequest(service: Service, uid: string, fromUid: string): void {
  if (!requests(service).delete(rowKey(fromUid, uid))) throw notFound('entry');
}

export function acceptFriendship(service: Service, uid: string, token: string): void {
  // Only requests addressed to this user are searched, so a token meant for somebody else is not
  // found. An accepted row stays in the table, and the next check keeps its token from being used
  // twice.
  const request = requestsTo(service, uid).find((candidate) => isSameSecret(candidate.token, token));
  if (!request || request.accepted) throw notFound('entry');
  request.accepted = true;
  befriend(service, request.fromUid, uid);
}

export function markRequestsSeen(service: Service, uid: string): void {
  for (const request of requestsTo(service, uid)) request.unseen = false;
}

export function befriend(service: Service, applicant: string, accepter: string): void {
  setFriendship(service, applicant, accepter, true);
  command(service, [applicant, accepter], 'friendAccept', { to_uid: applicant, from_uid: accepter });
}

export function endFriendship(service: Service, uid: string, otherUid: string): void {
  if (!relationTo(service, uid, otherUid).friend) throw notFound('user');
  setFriendship(service, uid, otherUid, false);
  command(service, [uid, otherUid], 'friendDeleted');
}

/**
 * Both directions are written together because `endFriendship` and `askForFriendship` each read
 * only one of them.
 */
function setFriendship(service: Service, a: string, b: string, friend: boolean): void {
  changeRelation(service, a, b, { friend });
  changeRelation(service, b, a, { friend });
  roomCommand(service, directRoom(a, b), 'channelUpdate');
}

/**
 * One-sided, unlike friendship: only the relation from this user to the other is changed.
 */
export function setBlocked(service: Service, uid: string, otherUid: string, blocked: boolean): void {
  if (getUser(service, otherUid).uid === uid) throw invalid('uid');
  changeRelation(service, uid, otherUid, { blocked });
  roomCommand(service, directRoom(uid, otherUid), 'channelUpdate');
}

/**
 * Friends, former friends and blocked strangers whose record has changed since that version, oldest change first. A
 * later sync names every change, so that it also reports a lifted block.
 */
export function syncFriends(service: Service, uid: string, sinceVersion: number) {
  // Since version 0, a stranger whose block was lifted is left out, being neither `wasFriend` nor
  // blocked. Since version 5, the same relation at version 8 is sent with `is_deleted` 1. A former
  // friend who is still blocked gets 0.
  return relationsOf(service, uid)
    .filter(
      (relation) => (relation.wasFriend || relation.blocked || sinceVersion > 0) && relation.version > sinceVersion,
    )
    .sort((a, b) => a.version - b.version)
    .map((relation) => ({
      ...userRecord(service, getUser(service, relation.otherUid), uid),
      version: relation.version,
      is_deleted: Number(!relation.friend && !relation.blocked),
    }));
}
