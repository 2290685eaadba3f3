/*
 * Takes a file's bytes from the request or makes them up, stores them and posts a message that
 * points to them. The order matters: the sender and the room are settled before anything is
 * stored, and the object exists before the message that names it.
 */
import { randomUUID } from 'node:crypto';
import { getMimeType } from 'hono/utils/mime';
import { objectKey, previewPath, putObject } from '../domain/objects';
import { post } from '../domain/posting';
import { invalid } from '../domain/Refusal';
import { enterRoom } from '../domain/rooms';
import { getUser } from '../domain/users';
import type { Api } from '../http/api';
import type { Fields } from '../http/Fields';
import { channelIn } from '../http/requestParts';
import { ContentType } from '../im/protocol';

/**
 * Bounds the request as well as the generated bytes. Base64 needs four characters for three bytes,
 * so a file sent that way stays below 96 MiB.
 */
const MAX_BYTES = 128 * 1024 * 1024;

/** Stores a file and posts its message, whose size may be a lie. */
export function fileControlRoutes(api: Api): void {
  api.site.post(
    '__control/file',
    ({ service, body }) => {
      const fromUid = getUser(service, body.text('from')).uid;
      const room = enterRoom(service, fromUid, channelIn(body));
      const name = body.text('name');
      // The random part keeps two files of the same name apart.
      const key = objectKey('chat', `${randomUUID()}/${name}`);
      const { size } = putObject(service, key, bytesIn(body), getMimeType(name) ?? 'application/octet-stream');
      // "a.tar.gz" has the extension "gz", and a name without a dot is its own extension. The
      // declared size goes into the message alone; the stored object keeps its real one.
      const file = {
        url: previewPath(key),
        name,
        extension: name.split('.').at(-1),
        size: body.count('declaredSize', size),
      };
      const message = post(service, room, { fromUid, payload: { type: ContentType.file, ...file } });
      // The path has the form that the request log and the faults use, so a test can put a fault
      // on this very file.
      return { message_id: message.id, path: `file/${key}` };
    },
    { maxBodyBytes: MAX_BYTES },
  );
}

function bytesIn(body: Fields): Buffer {
  if (body.has('base64')) return Buffer.from(body.optionalText('base64', MAX_BYTES) ?? '', 'base64');
  // Checked before the allocation below. There the fill text repeats until the length is reached:
  // 5 bytes of "ab" are "ababa".
  if (body.count('bytes') > MAX_BYTES) throw invalid('bytes');
  return Buffer.alloc(body.count('bytes'), body.text('fill'));
}
