import type { Service } from '../service';
import { rowKey, table } from '../store/table';
import { command, roomCommand } from './commands';
import { userRecord, vercodeOf } from './profiles';
import { forbidden, invalid, notFound, Refusal } from './Refusal';
import { changeRelation, relationsOf, relationTo } from './relations';
import { directRoom } from './rooms';
import { isSameSecret, randomId } from './secrets';
import { shareASpace } from './spaces';
import { getUser, nameOf } from './users';

interface FriendRequest {
  fromUid: string;
  toUid: string;
  remark: string;
  token: string;
  /** Counts for the asked user's red dot. */
  unseen: boolean;
}

const requests = table<FriendRequest>('friendRequests');

interface Application {
  toUid: string;
  remark: string;
  vercode: string;
  spaceId?: string;
}

/** A bot says yes at once. */
export function askForFriendship(
  service: Service,
  fromUid: string,
  { toUid, remark, vercode, spaceId }: Application,
): void {
  const asked = getUser(service, toUid);
  const theirView = relationTo(service, toUid, fromUid);
  if (toUid === fromUid) throw invalid('to_uid');
  if (theirView.friend)
    throw new Refusal(400, 'err.server.friend.exists', '你们已经是好友', 'You are friends already.');
  if (theirView.blocked) throw forbidden();
  if (!shareASpace(service, fromUid, toUid) && !isSameSecret(vercode, vercodeOf(service, toUid)))
    throw invalid('vercode');
  if (asked.robot) {
    befriend(service, fromUid, toUid);
    return;
  }

  const token = randomId();
  requests(service).set(rowKey(fromUid, toUid), { fromUid, toUid, remark, token, unseen: true });
  const param = { apply_uid: fromUid, apply_name: nameOf(service, fromUid), remark, token, space_id: spaceId };
  command(service, [toUid], 'friendRequest', param);
}

function requestsTo(service: Service, uid: string): FriendRequest[] {
  return [...requests(service).values()].filter((request) => request.toUid === uid);
}

export function acceptFriendship(service: Service, uid: string, token: string): void {
  const request = requestsTo(service, uid).find((candidate) => isSameSecret(candidate.token, token));
  if (!request) throw notFound('entry');
  requests(service).delete(rowKey(request.fromUid, uid));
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

function setFriendship(service: Service, a: string, b: string, friend: boolean): void {
  changeRelation(service, a, b, { friend });
  changeRelation(service, b, a, { friend });
  roomCommand(service, directRoom(a, b), 'channelUpdate');
}

export function setBlocked(service: Service, uid: string, otherUid: string, blocked: boolean): void {
  if (getUser(service, otherUid).uid === uid) throw invalid('uid');
  changeRelation(service, uid, otherUid, { blocked });
  roomCommand(service, directRoom(uid, otherUid), 'channelUpdate');
}

/** Present and former friends whose record has changed since that version, oldest change first. */
export function syncFriends(service: Service, uid: string, sinceVersion: number) {
  return relationsOf(service, uid)
    .filter((relation) => relation.wasFriend && relation.version > sinceVersion)
    .sort((a, b) => a.version - b.version)
    .map((relation) => ({
      ...userRecord(service, getUser(service, relation.otherUid), uid),
      version: relation.version,
      is_deleted: Number(!relation.friend),
    }));
}
