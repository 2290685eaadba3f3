/*
 * Gives tests a running service and signed-in users to act on it. serveSampleData starts one
 * service per test file and resets it before each test; actAs signs a user in and binds the
 * session to every call it returns.
 */
import { afterAll, beforeAll, beforeEach } from 'vitest';
import type { JsonObject, WireMessage } from '@/imClient/frames';
import { startTestService, type TestService } from './testService';
import { openTestSocket } from './testSocket';

interface ConversationRecord extends JsonObject {
  channel_id: string;
  unread: number;
  recents: WireMessage[];
}

/** A signed-in user, with the calls that many of the service's tests make. */
export async function actAs(service: TestService, uid: string, spaceId?: string) {
  const session = { ...(await service.signIn(uid)), spaceId };
  // Fixes the HTTP method first and leaves the reply's type to be chosen at each call.
  const method =
    (name: string) =>
    <T = JsonObject>(path: string, body?: unknown) =>
      service.call<T>(session, name, path, body);
  const post = method('POST');
  const sync = () =>
    post<{ conversations: ConversationRecord[]; space_unreads: JsonObject }>(
      `conversation/sync?space_id=${spaceId ?? ''}`,
      {},
    );

  return {
    session,
    get: method('GET'),
    put: method('PUT'),
    delete: method('DELETE'),
    post,
    sync,
    connect: () => openTestSocket(service.imUrl, session),
    // Syncs anew on every call, so it shows the present state; undefined if the chat isn't listed.
    conversation: async (id: string) => (await sync()).conversations.find((record) => record.channel_id === id),
    async history(channel_id: string, channel_type: number, request?: JsonObject): Promise<WireMessage[]> {
      const page = await post<{ messages: WireMessage[] }>('message/channel/sync', {
        channel_id,
        channel_type,
        ...request,
      });
      return page.messages;
    },
  };
}

/** One service for a test file, back at the sample data before each test. */
export function serveSampleData() {
  // Set only once beforeAll has run, which is why the service is handed out through a function and
  // not as a value.
  let running: TestService;
  beforeAll(async () => {
    running = await startTestService();
  });
  // A reset ends all tokens, so a user from "as" serves only the test that signed them in. The
  // promise is returned so that vitest waits for it.
  beforeEach(() => running.reset());
  afterAll(() => running.close());
  return { service: () => running, as: (uid: string, spaceId?: string) => actAs(running, uid, spaceId) };
}
