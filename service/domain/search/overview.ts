/*
 * Searches one room at a time, so that each gets an exact count and a short preview, then ranks
 * the rooms by their newest match and adds their names.
 */
import { preferencesOf } from '../preferences';
import { channelFields, nameOfRoom, type Room } from '../rooms';
import { combinedHit } from './hits';
import { type MessageQuery, matchesIn, type Searcher } from './matches';
import { newestOnTop, topOf } from './order';

const MAX_CONVERSATIONS = 50;
const PREVIEW_HITS = 3;

/** Which conversations hold matches and how many, the one with the newest first. */
export function overviewOf(searcher: Searcher, rooms: Room[], query: MessageQuery) {
  const found = rooms.flatMap((room) => {
    const matches = [...matchesIn(searcher, [room], query)];
    const preview = topOf(matches, PREVIEW_HITS, newestOnTop);
    // The fields of the newest match are spread into the entry, which gives it the time and id
    // that topOf sorts by. A room without matches is left out.
    return preview[0] ? [{ ...preview[0], count: matches.length, preview }] : [];
  });
  const groups = topOf(found, MAX_CONVERSATIONS, newestOnTop).map(({ room, count, preview }) => ({
    ...channelFields(room, searcher.uid),
    ...namesOf(searcher, room),
    match_count: count,
    match_count_approx: false,
    preview: preview.map((match) => combinedHit(searcher, match, query.keyword)),
  }));
  // The total is taken before the cut: 60 rooms with matches give 50 groups and a total of 60.
  return { groups, total: found.length };
}

function namesOf({ service, uid }: Searcher, room: Room) {
  if (room.kind === 'thread')
    return { group_name: room.group.name, parent_group_no: room.group.no, thread_name: room.thread.name };
  return { group_name: preferencesOf(service, room, uid).remark || nameOfRoom(service, room, uid) };
}
