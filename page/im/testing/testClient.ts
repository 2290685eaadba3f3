import type { TestService, TestSession } from '@service/testing/testService';
import mitt from 'mitt';
import { onTestFinished } from 'vitest';
import type { Bus } from '@/framework/app/bus';
import { APIClient } from '@/framework/rest/apiClient';
import type { Fetch } from '@/framework/rest/http';
import type { SafeStorage } from '@/framework/session/safeStorage';
import { type Clock, systemClock } from '@/imClient/clock';
import type { SocketFactory } from '@/imClient/link';
import { connectLiveIm, createLiveIm, createNodeSocket } from '@/imClient/testing/liveIm';
import { ProhibitwordsService } from '../services/prohibitwordsService';
import { TypingManager } from '../services/typingManager';
import { UnreadConversationSync } from '../services/unreadConversationSync';
import { DataSourceModule } from '../sources/DataSourceModule';
import type { SourceScope } from '../sources/sourceScope';
import { createTestScope } from './testScope';

export interface TestClientOptions {
  spaceId?: string;
  /** Another client of the same user: the new one shares its login and its local storage. */
  windowOf?: { session: TestSession; localStorage: SafeStorage };
  /** False leaves the IM client unconnected until the test calls `connect`. */
  connect?: boolean;
  /** For the retries, pauses and typing timers of the data layer. The IM client keeps real time. */
  clock?: Clock;
  /** Stands between the REST client and the network, to hold back, break or watch requests. */
  fetch?: Fetch;
  createSocket?: SocketFactory;
}

/**
 * One window of a signed-in user against the local service, sharing nothing with the page or with other clients.
 * It is a `SourceScope` itself. Inside a test use `startTestClient`; whoever calls this one calls `close`.
 */
async function createTestClient(service: TestService, uid: string, options: TestClientOptions = {}) {
  const { windowOf, clock = systemClock, createSocket = createNodeSocket } = options;
  const session = windowOf?.session ?? (await service.signIn(uid));
  const im = createLiveIm(service.imUrl, session, { createSocket });
  const api = new APIClient({ fetch: options.fetch });
  const bus: Bus = mitt();
  let spaceRevision = 0;

  const scope = {
    ...createTestScope({ uid, im, currentSpaceId: options.spaceId }),
    api,
    bus,
    clock,
    localStorage: windowOf?.localStorage ?? createMemoryStorage(),
    captureContext(): () => boolean {
      const captured = spaceRevision;
      return () => captured === spaceRevision;
    },
  } satisfies SourceScope;
  api.config.apiURL = service.apiUrl;
  api.config.tokenCallback = () => session.token;
  api.config.spaceIdCallback = () => scope.currentSpaceId;

  const sources = new DataSourceModule(scope);
  sources.installCallbacks();
  const typing = new TypingManager(scope);
  // Named after the service, because a broadcast reaches every test of the process.
  const unreadSync = new UnreadConversationSync(new BroadcastChannel(service.origin));
  if (options.connect !== false) await connectLiveIm(im);

  return Object.assign(scope, {
    session,
    conversationProvider: sources.conversationProvider,
    channelDataSource: sources.channelDataSource,
    commonDataSource: sources.commonDataSource,
    prohibitwords: new ProhibitwordsService(api, createMemoryStorage()),
    typing,
    unreadSync,
    connect: () => connectLiveIm(im),

    switchSpace(spaceId: string): void {
      if (spaceId !== scope.currentSpaceId) spaceRevision++;
      scope.currentSpaceId = spaceId;
    },

    /** Fills the IM client's list, for a test that has no conversation store. */
    async syncConversations() {
      const conversations = (await im.config.provider.syncConversationsCallback?.()) ?? [];
      im.conversationManager.conversations = conversations;
      return conversations;
    },

    close(): void {
      im.disconnect();
      typing.resetAll();
      unreadSync.close();
    },
  });
}

/** A client that is closed when the running test ends. */
export async function startTestClient(service: TestService, uid: string, options?: TestClientOptions) {
  const client = await createTestClient(service, uid, options);
  onTestFinished(client.close);
  return client;
}

export function createMemoryStorage(): SafeStorage {
  const items = new Map<string, string>();
  return {
    getItem: (key) => items.get(key) ?? null,
    setItem: (key, value) => Boolean(items.set(key, value)),
    removeItem: (key) => void items.delete(key),
    keys: () => [...items.keys()],
  };
}
