// The local service as it runs in the exchange: its own rules, routes and sockets, without a wire.

import type { EventEmitter } from 'node:events';
import type { Duplex } from 'node:stream';
import { changeAppConfig } from '@service/domain/appConfig';
import { syncConversations } from '@service/domain/conversations';
import { addMembers, removeMembers } from '@service/domain/groupMembership';
import { getGroup } from '@service/domain/groups';
import { readPage } from '@service/domain/history';
import { startLogin } from '@service/domain/logins';
import { syncReminders } from '@service/domain/reminders';
import { type Channel, enterRoom } from '@service/domain/rooms';
import { admitToSpace } from '@service/domain/spaceChanges';
import { getSpace, spacesOf } from '@service/domain/spaces';
import { getUser } from '@service/domain/users';
import { createApp } from '@service/http/createApp';
import { serveSocket } from '@service/im/serveSocket';
import { SAMPLE_GROUPS, SAMPLE_SPACES } from '@service/sample/sampleIds';
import { startService } from '@service/startService';
import type { WebSocket } from 'ws';
import { DeviceFlag, PullMode } from '@/imClient/frames';

export type PlayedService = Awaited<ReturnType<typeof playService>>;

export interface Answer {
  status: number;
  headers: Headers;
  text: string;
}

export async function playService() {
  const faults: string[] = [];
  const { service, close } = await startService({ log: (line) => faults.push(line) });
  const app = createApp(service, {});
  // All but Li Ming are in both, and write to each other in either.
  admitToSpace(service, getSpace(service, SAMPLE_SPACES.blueLab), 'bo');
  changeAppConfig(service, { revoke_second: 24 * 3600 });

  return {
    close,
    /** What the service has logged, which is only faults of its own. */
    faults,
    /** Ann takes somebody out of her group, or lets them in again. */
    changeMembership(uid: string, isMember: boolean): void {
      (isMember ? addMembers : removeMembers)(service, getGroup(service, SAMPLE_GROUPS.design), 'ann', [uid]);
    },
    signIn: (uid: string) => startLogin(service, getUser(service, uid), DeviceFlag.browser).token,
    spacesOf: (uid: string) => spacesOf(service, uid).map(({ id }) => id),

    async answer(url: string, { method = 'GET', headers, body }: RequestInit): Promise<Answer> {
      const bytes = body instanceof Blob ? Buffer.from(await body.arrayBuffer()) : Buffer.from(String(body ?? ''));
      const incoming = {
        socket: {},
        async *iterator() {
          yield bytes;
        },
      };
      const request = new Request(url, { method, headers });
      const response = await app.fetch(request, { incoming, outgoing: { setHeader() {} } } as never);
      return { status: response.status, headers: response.headers, text: await response.text() };
    },

    /** Takes the service's end of a socket. */
    accept: (socket: EventEmitter) => serveSocket(service, socket as WebSocket, { writableCorked: 1 } as Duplex),

    // The record, as this user may read it

    history(uid: string, channel: Channel, startSeq: number) {
      const page = { startSeq, endSeq: 0, limit: Number.MAX_SAFE_INTEGER, pullMode: PullMode.up };
      return structuredClone(readPage(service, enterRoom(service, uid, channel), uid, page));
    },
    /** The client message numbers of all that was stored, also before a clearing. */
    storedNumbers: (uid: string, channel: Channel) =>
      service.store.messages.room(enterRoom(service, uid, channel).key).messages.map(({ clientMsgNo }) => clientMsgNo),

    /** Of everything that was stored, by client message number. */
    writers(): Map<string, string> {
      const { messages } = service.store;
      const all = [...messages.roomKeys()].flatMap((key) => messages.room(key).messages);
      return new Map(all.map(({ clientMsgNo, fromUid }) => [clientMsgNo, fromUid]));
    },
    conversations: (uid: string, spaceId: string) => structuredClone(syncConversations(service, uid, spaceId, 1)),
    /** The channels in which somebody has mentioned the user who hasn't seen it yet. */
    mentions: (uid: string) =>
      syncReminders(service, uid, 0, Number.MAX_SAFE_INTEGER).flatMap(({ done, channel_id, channel_type }) =>
        done ? [] : { id: channel_id, type: channel_type },
      ),
  };
}
