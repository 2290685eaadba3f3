import { objectKey, previewPath, putObject } from '../domain/objects';
import { post } from '../domain/posting';
import type { Room } from '../domain/rooms';
import { users } from '../domain/users';
import { ContentType } from '../im/protocol';
import type { Service } from '../service';
import type { Payload } from '../store/MessageLog';
import type { Attachment } from './attachments';

/** A stretch of talk: who says what, from some hours before the service started. */
export interface Scene {
  hoursAgo: number;
  lines: [from: string, says: string | Attachment][];
}

const SECONDS_BETWEEN_LINES = 70;

export function startOf(scene: Scene, now: number): number {
  return now - Math.round(scene.hoursAgo * 3600);
}

export function play(service: Service, room: Room, scenes: Scene[], now: number): void {
  for (const scene of scenes) {
    for (const [index, [fromUid, says]] of scene.lines.entries()) {
      const payload = typeof says === 'string' ? textPayload(service, says) : attachmentPayload(service, says);
      post(service, room, { fromUid, payload, timestamp: startOf(scene, now) + index * SECONDS_BETWEEN_LINES });
    }
  }
}

/** "@" before somebody's full name is a mention. */
function textPayload(service: Service, content: string): Payload {
  const entities = [...users(service).values()]
    .map(({ uid, name }) => ({ uid, offset: content.indexOf(`@${name}`), length: name.length + 1 }))
    .filter(({ offset }) => offset >= 0);
  const mention = entities.length > 0 ? { uids: entities.map(({ uid }) => uid), entities } : undefined;
  return { type: ContentType.text, content, ...(mention && { mention }) };
}

function attachmentPayload(service: Service, { name, contentType, bytes, picture }: Attachment): Payload {
  const key = objectKey('chat', `sample/${name}`);
  const { size } = putObject(service, key, bytes(), contentType);
  const url = previewPath(key);
  if (picture) return { type: ContentType.image, url, name, size, ...picture };
  return { type: ContentType.file, url, name, size, extension: name.split('.').at(-1) };
}
