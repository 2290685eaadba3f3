import { ContentType, numberOf } from '../../im/protocol';
import type { Service } from '../../service';
import type { Payload, StoredMessage } from '../../store/MessageLog';
import { newestFirst, showsInSpace } from '../reading';
import { type Channel, channelFields, peopleIn, type Room, roomsOf, standsInSpace, threadRoom } from '../rooms';
import { threadsOf } from '../threads';
import type { Keyword } from './keyword';
import type { Place } from './order';
import { asMedia, burnsAfterReading, extensionOf, holdsKeyword } from './searchedTexts';

const { text, richText, forwardedHistory, image, video, file } = ContentType;

/** The content types that each kind of search looks at. */
export const SEARCHED_TYPES = {
  all: [text, richText, forwardedHistory, image, video, file],
  messages: [text, richText, forwardedHistory, image, video],
  media: [image, video],
  files: [file],
} satisfies Record<string, number[]>;

export interface Searcher {
  service: Service;
  uid: string;
  spaceId: string;
  /** For the addresses in hits. */
  origin: string;
}

/** All of them must hold. An empty list and a missing bound let everything pass. */
export interface MessageFilters {
  senders?: string[];
  contentTypes?: number[];
  extensions?: string[];
  /** Seconds, both included. */
  from?: number;
  to?: number;
  minSize?: number;
  maxSize?: number;
}

export interface RoomFilters {
  members?: string[];
  channels?: Channel[];
  channelTypes?: number[];
}

export interface MessageQuery extends MessageFilters {
  keyword: Keyword;
  types: readonly unknown[];
}

export interface Match extends Place {
  room: Room;
  message: StoredMessage;
  /** As it reads now, after any edit. */
  payload: Payload;
}

const admits = (wanted: readonly unknown[] | undefined, value: unknown) => !wanted?.length || wanted.includes(value);

const isWithin = (value: number, least = 0, most = Number.POSITIVE_INFINITY) => value >= least && value <= most;

/** A group is searched together with its threads. */
export function withThreads(service: Service, room: Room): Room[] {
  if (room.kind !== 'group') return [room];
  return [room, ...threadsOf(service, room.group.no).map((thread) => threadRoom(service, thread))];
}

/** The rooms of the current space that the user may read. */
export function roomsToSearch({ service, uid, spaceId }: Searcher, filters: RoomFilters = {}): Room[] {
  const { members = [], channels = [], channelTypes } = filters;
  return roomsOf(service, uid).filter((room) => {
    const { channel_id, channel_type } = channelFields(room, uid);
    return (
      standsInSpace(room, uid, spaceId) &&
      admits(channelTypes, channel_type) &&
      (channels.length === 0 || channels.some(({ id, type }) => id === channel_id && type === channel_type)) &&
      members.every((member) => peopleIn(room).includes(member))
    );
  });
}

/** Walks the histories; there is no index that could fall behind a recall, an edit or a lost right. */
export function* matchesIn({ service, uid, spaceId }: Searcher, rooms: Room[], query: MessageQuery): Generator<Match> {
  for (const room of rooms) {
    for (const message of newestFirst(service, room, uid)) {
      if (message.extra?.revoker || burnsAfterReading(message.payload) || !showsInSpace(room, message, spaceId))
        continue;
      const payload = message.extra?.edit?.payload ?? message.payload;
      if (passes(message, payload, query) && holdsKeyword(service, payload, query.keyword))
        yield { time: message.timestamp, id: message.id, room, message, payload };
    }
  }
}

function passes({ fromUid, timestamp }: StoredMessage, payload: Payload, query: MessageQuery): boolean {
  return (
    [payload.type, asMedia(payload).type].some(
      (type) => query.types.includes(type) && admits(query.contentTypes, type),
    ) &&
    admits(query.senders, fromUid) &&
    isWithin(timestamp, query.from, query.to) &&
    (payload.type !== file ||
      (admits(query.extensions, extensionOf(payload)) &&
        isWithin(numberOf(payload.size) || 0, query.minSize, query.maxSize)))
  );
}
