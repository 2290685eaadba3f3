import { enrol } from '../domain/groupMembership';
import { type Group, GroupRole, groups } from '../domain/groups';
import { objectKey, previewPath, putObject } from '../domain/objects';
import { post } from '../domain/posting';
import { leaveUnread } from '../domain/reading';
import { peopleIn, type Room } from '../domain/rooms';
import { nameOf } from '../domain/users';
import { ContentType } from '../im/protocol';
import type { Service } from '../service';
import type { Payload, StoredMessage } from '../store/MessageLog';
import type { Attachment } from './attachments';

/** A stretch of talk: who says what, from some hours before the service started. */
export interface Scene {
  hoursAgo: number;
  lines: [from: string, says: string | Attachment | CardOfService][];
}

/** A message that belongs to an outside service, which fills in the rest with its own samples. */
type CardOfService = { type: number; share_id: string };

const SECONDS_BETWEEN_LINES = 70;

export function startOf(scene: Scene, now: number): number {
  return now - Math.round(scene.hoursAgo * 3600);
}

export function play(service: Service, room: Room, scenes: Scene[], now: number): void {
  for (const scene of scenes) {
    const say = talkIn(service, room, startOf(scene, now));
    for (const [from, says] of scene.lines) {
      say(from, typeof says === 'string' || 'share_id' in says ? says : attachmentPayload(service, says));
    }
  }
}

export type Say = (fromUid: string, says: string | Payload) => StoredMessage;

/** Posts one line after the other, the first at `start`. */
export function talkIn(service: Service, room: Room, start: number): Say {
  let lines = 0;
  return (fromUid, says) => {
    const payload = typeof says === 'string' ? textPayload(service, room, says) : says;
    return post(service, room, { fromUid, payload, timestamp: start + lines++ * SECONDS_BETWEEN_LINES });
  };
}

/** "@" before the full name of somebody in the room is a mention. */
function textPayload(service: Service, room: Room, content: string): Payload {
  const entities = peopleIn(room)
    .map((uid) => ({ uid, label: `@${nameOf(service, uid)}` }))
    .map(({ uid, label }) => ({ uid, offset: content.indexOf(label), length: label.length }))
    .filter(({ offset }) => offset >= 0);
  const mention = entities.length > 0 ? { uids: entities.map(({ uid }) => uid), entities } : undefined;
  return { type: ContentType.text, content, ...(mention && { mention }) };
}

/** Puts the attachment into the object store, and returns what a payload says of it. */
export function upload(service: Service, { name, contentType, bytes, picture }: Attachment) {
  const key = objectKey('chat', `sample/${name}`);
  const { size } = putObject(service, key, bytes(), contentType);
  return { url: previewPath(key), name, size, ...picture };
}

export function attachmentPayload(service: Service, attachment: Attachment): Payload {
  const file = upload(service, attachment);
  if (attachment.picture) return { type: ContentType.image, ...file };
  return { type: ContentType.file, ...file, extension: file.name.split('.').at(-1) };
}

export function markRead(service: Service, room: Room): void {
  for (const uid of peopleIn(room)) leaveUnread(service, room, uid, 0);
}

/** Its first member owns it. */
export function addGroup(
  service: Service,
  fields: Pick<Group, 'no' | 'spaceId' | 'name' | 'notice'>,
  [owner, ...members]: [string, ...string[]],
): Group {
  const group: Group = { ...fields, isNamed: true, members: [] };
  groups(service).set(group.no, group);
  enrol(service, group, owner, GroupRole.owner);
  for (const uid of members) enrol(service, group, uid);
  return group;
}
