/*
 * Serves what a user can read back from a room: pages of messages, later changes to them, and the
 * files sent there. Pages start above the user's own cleared mark, so clearing hides messages from
 * that user and leaves the log intact. The two syncs work alike: they take the annotated messages,
 * keep what is newer than the client's number, sort it ascending and then cut it to the limit.
 */
import { PullMode } from '@/imClient/frames';
import { ContentType, numberOf, textOf } from '../im/protocol';
import type { Service } from '../service';
import type { StoredMessage } from '../store/MessageLog';
import { extraRecord, messageRecord, reactionRecord, senderNameOf } from './messageRecords';
import { changeMarks, lastSeqOf, marksOf, newestFirst, showsInSpace } from './reading';
import { channelFields, type Room } from './rooms';
import { asMedia, burnsAfterReading } from './search/searchedTexts';

export interface PageRequest {
  startSeq: number;
  /** Where to stop, itself left out; 0 for nowhere. */
  endSeq: number;
  limit: number;
  pullMode?: number;
}

/** The first and last sequence of a page, within the sequences `lowest` to `highest` that can be read. */
function pageRange({ startSeq, endSeq, limit, pullMode }: PageRequest, lowest: number, highest: number) {
  // Up runs forward from `startSeq`: start 10, limit 5, end 13 gives 10 to 12. Otherwise the page
  // ends at `startSeq`: start 50, limit 20, end 0 gives 31 to 50, and end 40 gives 41 to 50.
  if (pullMode === PullMode.up) {
    const first = Math.max(startSeq, lowest);
    return { first, last: Math.min(first + limit - 1, highest, endSeq ? endSeq - 1 : highest) };
  }
  // A start of 0 means the newest page only if no mode is given; with a mode other than up it
  // yields an empty page.
  const wantsNewest = startSeq === 0 && pullMode === undefined;
  const last = wantsNewest ? highest : Math.min(startSeq, highest);
  return { first: Math.max(last - limit + 1, lowest, endSeq + 1), last };
}

/** Ascending. Messages that the user deleted are marked, not left out, so that a full page stays full. */
export function readPage(service: Service, room: Room, uid: string, request: PageRequest) {
  const { messages } = service.store.messages.room(room.key);
  // Relies on sequences that count from 1 without gaps: the log's length is the highest one, and
  // sequence n lies at index n - 1.
  const { first, last } = pageRange(request, marksOf(service, room, uid).clearedSeq + 1, messages.length);
  return messages.slice(first - 1, last).map((message) => messageRecord(service, room, message, uid));
}

export function clearHistory(service: Service, room: Room, uid: string, upToSeq: number): void {
  // With 50 messages, a request up to 80 clears up to 50, so later messages still show. A request
  // up to 25 after one up to 40 leaves the mark at 40.
  const seq = Math.min(upToSeq, lastSeqOf(service, room));
  changeMarks(service, room, uid, { clearedSeq: Math.max(seq, marksOf(service, room, uid).clearedSeq) });
}

export function syncExtras(service: Service, room: Room, uid: string, sinceVersion: number, limit: number) {
  const versionOf = (message: StoredMessage) => message.extra?.version ?? 0;
  // Sorting has to precede the cut: a limited answer then holds the oldest changes, and the client
  // can go on from the last version it got.
  return [...service.store.messages.room(room.key).annotated]
    .filter((message) => versionOf(message) > sinceVersion)
    .sort((a, b) => versionOf(a) - versionOf(b))
    .slice(0, limit)
    .map((message) => extraRecord(service, room, message, uid));
}

export function syncReactions(service: Service, room: Room, uid: string, sinceSeq: number, limit: number) {
  return [...service.store.messages.room(room.key).annotated]
    .flatMap(({ id, reactions = [] }) => reactions.map((reaction) => ({ id, reaction })))
    .filter(({ reaction }) => reaction.seq > sinceSeq)
    .sort((a, b) => a.reaction.seq - b.reaction.seq)
    .slice(0, limit)
    .map(({ id, reaction }) => ({ message_id: id, ...channelFields(room, uid), ...reactionRecord(service, reaction) }));
}

const FILE_CATEGORIES = new Map<unknown, string>([
  [ContentType.image, 'image'],
  [ContentType.video, 'video'],
  [ContentType.file, 'file'],
]);

/** The images, videos and files of a room, as far as they belong to the space, newest first. */
export function filesIn(service: Service, room: Room, uid: string, spaceId: string) {
  return [...newestFirst(service, room, uid)]
    .filter((message) => FILE_CATEGORIES.has(asMedia(message.payload).type) && !message.extra?.revoker)
    .filter((message) => !burnsAfterReading(message.payload) && showsInSpace(room, message, spaceId))
    .map((message) => {
      const { id, seq, fromUid, timestamp } = message;
      // Read the same way as in the filter above, so a category is found for each message that
      // passed it.
      const payload = asMedia(message.payload);
      return {
        message_id: id,
        message_seq: seq,
        name: textOf(payload.name),
        url: textOf(payload.url),
        size: numberOf(payload.size) || 0,
        from_uid: fromUid,
        from_name: senderNameOf(service, message),
        timestamp,
        category: FILE_CATEGORIES.get(payload.type),
      };
    });
}
