import { getDocument, mayRead, openDocument } from '../domain/documents';
import { previewOf, senderNameOf } from '../domain/messageRecords';
import { newestFirst, showsInSpace } from '../domain/reading';
import {
  type Channel,
  ChannelType,
  channelFields,
  enterRoom,
  findRoom,
  nameOfRoom,
  peopleIn,
  type Room,
  roomsOf,
  standsInSpace,
} from '../domain/rooms';
import { isoTime } from '../domain/time';
import { nameOf } from '../domain/users';
import type { Fields } from '../http/Fields';
import { ContentType } from '../im/protocol';
import type { Service } from '../service';
import type { StoredMessage } from '../store/MessageLog';
import { RefusalCode, refusal } from './envelope';
import type { Material, Passage } from './summariser/summarise';
import type { Task, TimeRange } from './tasks';

/** Tasks number their sources in a way of their own, not by channel types. */
export const SourceType = { group: 1, thread: 2, direct: 3, document: 4 } as const;

/** A chat by its channel id as the task's creator names it, or a document. */
export interface SourceRef {
  type: number;
  id: string;
}

/** Documents have no editor here, so each has only its first version. */
const DOCUMENT_VERSION = 1;
const DAY_MS = 24 * 3600_000;
const MAX_SOURCES = 100;
/** So many of the newest messages of one chat are read. */
const MAX_MESSAGES = 1000;

const CHANNEL_TYPES: Record<number, number> = {
  [SourceType.group]: ChannelType.group,
  [SourceType.thread]: ChannelType.thread,
  [SourceType.direct]: ChannelType.person,
};
/** By the kind of a room. */
export const SOURCE_TYPES = { group: SourceType.group, thread: SourceType.thread, direct: SourceType.direct } as const;

const channelOf = ({ type, id }: SourceRef): Channel => ({ id, type: CHANNEL_TYPES[type] ?? 0 });

/** A room as this user would name it for a source. */
export function sourceOfRoom(room: Room, uid: string): SourceRef {
  return { type: SOURCE_TYPES[room.kind], id: channelFields(room, uid).channel_id };
}

export function lastDays(days: number): TimeRange {
  return { start: new Date(Date.now() - days * DAY_MS).toISOString(), end: isoTime() };
}

/** The sources that a request names, not looked at yet. */
export function namedSources(fields: Fields): SourceRef[] {
  const items = fields.has('sources') ? fields.items('sources') : [];
  if (items.length > MAX_SOURCES) throw refusal(RefusalCode.invalid, '来源过多', 'There are too many sources.');
  return items.map((item) => ({ type: item.count('source_type'), id: item.text('source_id') }));
}

/** The sources that a request names, each of which the caller must be able to read. */
export function sourcesIn(service: Service, uid: string, fields: Fields): SourceRef[] {
  return namedSources(fields).map((source) => checkSource(service, uid, source));
}

export function checkSource(service: Service, uid: string, source: SourceRef): SourceRef {
  if (source.type === SourceType.document) openDocument(service, uid, source.id);
  else enterRoom(service, uid, channelOf(source));
  return source;
}

/**
 * How a task's source looks to one of its people. The creator calls a direct chat by the other's name; that other
 * person must find the creator behind it, and nobody else a chat of their own.
 */
export function sourceRecord(service: Service, task: Task, viewer: string, source: SourceRef) {
  if (source.type === SourceType.document) {
    const { title } = getDocument(service, source.id);
    return { source_type: source.type, source_id: source.id, source_name: title, source_version: DOCUMENT_VERSION };
  }
  const room = findRoom(service, task.creatorUid, channelOf(source));
  if (!room) return { source_type: source.type, source_id: source.id, source_name: '' };
  const isInside = room.kind !== 'direct' || peopleIn(room).includes(viewer);
  return {
    source_type: source.type,
    source_id: isInside ? channelFields(room, viewer).channel_id : sharedChannelId(room),
    source_name: nameOfRoom(service, room, isInside ? viewer : task.creatorUid),
  };
}

/** The one id under which all people of a task can name the same chat. */
function sharedChannelId(room: Room): string {
  return room.kind === 'direct' ? room.people.join('@') : channelFields(room, '').channel_id;
}

interface Reading {
  spaceId: string;
  /** Of whose chats the sources speak; the reader by default. */
  creatorUid?: string;
  sources: SourceRef[];
  range?: TimeRange;
}

/**
 * What a person can read of the sources, or without any of all their chats in the space. What they can't read is
 * left out. A document has no period.
 */
export function readMaterial(service: Service, reader: string, reading: Reading): Material[] {
  const { spaceId, creatorUid = reader, sources, range = lastDays(7) } = reading;
  const documents = sources.filter(({ type }) => type === SourceType.document);
  const rooms =
    sources.length === 0
      ? roomsOf(service, reader).filter((room) => standsInSpace(room, reader, spaceId))
      : sources.flatMap((source) => findRoom(service, creatorUid, channelOf(source)) ?? []);
  return [
    ...rooms
      .filter((room) => peopleIn(room).includes(reader))
      .map((room) => ({
        name: nameOfRoom(service, room, reader),
        channel: { id: sharedChannelId(room), type: channelFields(room, reader).channel_type },
        passages: messagesIn(service, room, reader, spaceId, range),
      })),
    ...documents.flatMap(({ id }) => documentMaterial(service, reader, id)),
  ].filter(({ passages }) => passages.length > 0);
}

export function countPassages(material: Material[]): number {
  return material.reduce((sum, { passages }) => sum + passages.length, 0);
}

function messagesIn(service: Service, room: Room, reader: string, spaceId: string, range: TimeRange): Passage[] {
  const [start, end] = [Date.parse(range.start), Date.parse(range.end)];
  const passages: Passage[] = [];
  for (const message of newestFirst(service, room, reader)) {
    const sentAt = message.timestamp * 1000;
    if (passages.length >= MAX_MESSAGES) break;
    if (sentAt < start || sentAt > end || !showsInSpace(room, message, spaceId)) continue;
    const text = textOfMessage(message);
    if (!text) continue;
    passages.push({
      text,
      sender: senderNameOf(service, message),
      senderUid: message.fromUid,
      sentAt: isoTime(message.timestamp),
      seq: message.seq,
    });
  }
  return passages.reverse();
}

/** Only what was said in words, and neither recalled nor meant to be burnt after reading. */
function textOfMessage(message: StoredMessage): string {
  const { flame, type } = message.payload;
  return flame === 1 || type !== ContentType.text ? '' : previewOf(message).trim();
}

function documentMaterial(service: Service, reader: string, id: string): Material[] {
  const document = getDocument(service, id);
  if (document.deleted || !mayRead(document, reader)) return [];
  const { title, text, ownerUid, updatedAt } = document;
  const passages = text.split('\n').flatMap((paragraph, index) => {
    const sender = { sender: nameOf(service, ownerUid), senderUid: ownerUid };
    return paragraph.trim() ? [{ text: paragraph, ...sender, sentAt: updatedAt, seq: index + 1 }] : [];
  });
  return [{ name: title, document: { id, version: DOCUMENT_VERSION }, passages }];
}
