/*
 * Builds the records that answer a search for people, groups and messages by keyword. People and
 * groups both start as a list of rooms, which one shared step turns into channel records and then
 * filters by name, remark and real name. A message hit arrives as a finished match and only gets
 * the same kind of channel record put beside it.
 */
import { ContentType } from '../../im/protocol';
import { groupsOf } from '../groups';
import { messageRecord } from '../messageRecords';
import { preferencesOf } from '../preferences';
import { relationsOf } from '../relations';
import { channelFields, directRoom, groupRoom, nameOfRoom, peerOf, type Room, standsInSpace } from '../rooms';
import { getSpace, requireSpaceRole } from '../spaces';
import { getUser, realNameFields } from '../users';
import type { Keyword } from './keyword';
import type { Match, Searcher } from './matches';
import { ownText } from './searchedTexts';

// The search that answers with people, groups and whole messages at once.

function channelRecord({ service, uid }: Searcher, room: Room) {
  return {
    ...channelFields(room, uid),
    channel_name: nameOfRoom(service, room, uid),
    channel_remark: preferencesOf(service, room, uid).remark,
  };
}

/**
 * The names are tested as plain text and marked only afterwards, so the tags can neither match nor
 * hide a match. Only channel_name is marked: a room found by its remark or real name alone comes
 * back without a mark.
 */
function channelsNamed(searcher: Searcher, rooms: Room[], keyword: Keyword) {
  return rooms
    .map((room) => ({ room, record: channelRecord(searcher, room) }))
    .filter(({ room, record }) =>
      [record.channel_name, record.channel_remark, realNameIn(searcher, room)].some((name) => keyword.isIn(name)),
    )
    .map(({ record }) => ({ ...record, channel_name: keyword.mark(record.channel_name) }));
}

function realNameIn({ service, uid }: Searcher, room: Room): string {
  return room.kind === 'direct' ? realNameFields(getUser(service, peerOf(room, uid))).real_name : '';
}

/** The other members of the space; outside all spaces, the user's friends. */
export function peopleNamed(searcher: Searcher, keyword: Keyword) {
  const { service, uid, spaceId } = searcher;
  const space = spaceId ? getSpace(service, spaceId) : undefined;
  if (space) requireSpaceRole(space, uid);
  // The friends are used only when there is no space; a space without other members gives an empty
  // list.
  const uids =
    space?.members.map((member) => member.uid) ??
    relationsOf(service, uid).flatMap(({ friend, otherUid }) => (friend ? [otherUid] : []));
  const rooms = uids.filter((other) => other !== uid).map((other) => directRoom(uid, other));
  return channelsNamed(searcher, rooms, keyword);
}

export function groupsNamed(searcher: Searcher, keyword: Keyword) {
  const { service, uid, spaceId } = searcher;
  const rooms = groupsOf(service, uid)
    .map(groupRoom)
    .filter((room) => standsInSpace(room, uid, spaceId));
  return channelsNamed(searcher, rooms, keyword);
}

/**
 * The payload stands after the spread, so the edited content wins over a payload in the message
 * record. A file's payload is copied before its name is marked, which leaves the stored one
 * unchanged.
 */
export function wholeMessage(searcher: Searcher, { room, message, payload }: Match, keyword: Keyword) {
  return {
    ...messageRecord(searcher.service, room, message, searcher.uid),
    channel: channelRecord(searcher, room),
    payload: payload.type === ContentType.file ? { ...payload, name: keyword.mark(ownText(payload)) } : payload,
  };
}
