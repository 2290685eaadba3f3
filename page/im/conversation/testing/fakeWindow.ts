/*
 * Builds the pieces a conversation test needs in memory: a connected fake client, an environment
 * of stubbed services, and a set of helpers that drive them. The message history is the shared
 * state: storing or receiving adds wire messages to it, and page requests and conversation syncs
 * decode from it when they are called. The helpers change either that state or the environment
 * object in place, so a model mounted earlier sees the change. Helpers that set off asynchronous
 * work settle before they return, whereas after a bare command or receive the test has to settle
 * itself.
 */
import { setImmediate } from 'node:timers/promises';
import mitt from 'mitt';
import { onTestFinished, vi } from 'vitest';
import type { Bus } from '@/framework/app/bus';
import { APIClient } from '@/framework/rest/apiClient';
import type { ChannelRef } from '@/imClient/channelIds';
import { MessageContent } from '@/imClient/contents';
import { decodeMessage, decodeMessageExtra } from '@/imClient/decodeRecords';
import { type JsonObject, PullMode, type WireMessage, type WireMessageExtra } from '@/imClient/frames';
import { Channel, ImConversation, type OrgData } from '@/imClient/records';
import { createFakeIm, wireMessage } from '@/imClient/testing/fakeIm';
import { MessageContentTypeConst } from '../../model/contentTypes';
import { SyncMessageOptions } from '../../model/messagePaging';
import { ProhibitwordsService } from '../../services/prohibitwordsService';
import type { ReadAttentionGate } from '../../services/readAttention';
import { TypingManager } from '../../services/typingManager';
import { createMemoryStorage } from '../../testing/testClient';
import { createTestScope } from '../../testing/testScope';
import type { ConversationOptions } from '../ConversationVM';
import type { ConversationEnv } from '../conversationEnv';
import { mountConversation, PLAIN_SERVICES, range } from './mountConversation';

/** Until every promise that can go on has. */
export const settle = () => setImmediate();

/**
 * Ann's window on a fake socket and clock, with a service that holds one channel's history. Pages are answered at
 * once from the history as it is then; while `holdsPages` is set the answers wait in `heldPages`.
 */
export function createFakeWindow({ stored = 0, unread = 0, channel = new Channel('g1', 2), spaceId = '' } = {}) {
  const { im, clock, connect, latestSocket } = createFakeIm();
  const inChannel = { channel_id: channel.channelID, channel_type: channel.channelType };
  // With nothing stored, the range from 1 to 0 is empty, and so is the history. Entries stay in
  // wire form and in ascending sequence, because paging cuts them by position.
  const history = range(1, stored).map((message_seq) => wireMessage({ ...inChannel, message_seq }));
  const decode = (wire: WireMessage) => decodeMessage(wire, im.contents, 'ann');
  const pages = { holdsPages: false, heldPages: [] as { answer(): void; fail(): void }[] };
  const words: string[] = [];
  const bus: Bus = mitt();
  const readGate: ReadAttentionGate = { allowed: true, listeners: new Set() };
  let spaceRevision = 0;

  // Without a pull mode the start is ignored and the newest messages come back. Otherwise the
  // start itself belongs to the page in both directions. With 100 stored, a limit of 30 and a
  // start of 50, pulling up gives 50 to 79, the other direction 21 to 50, and no mode 71 to 100.
  function syncMessages(_: ChannelRef, { startMessageSeq: start, limit, pullMode } = new SyncMessageOptions()) {
    const older = history.filter(({ message_seq }) => pullMode === undefined || message_seq <= start).slice(-limit);
    const newer = history.filter(({ message_seq }) => message_seq >= start).slice(0, limit);
    // The page is cut before the promise exists, so an answer that is held back still shows the
    // history as it was when asked, without messages stored in the meantime.
    const page = (pullMode === PullMode.up ? newer : older).map(decode);
    return new Promise<typeof page>((resolve, reject) => {
      const held = { answer: () => resolve(page), fail: () => reject(new Error('503')) };
      if (pages.holdsPages) pages.heldPages.push(held);
      else held.answer();
    });
  }

  // The mocks record their calls, from which the helpers below read page starts and unread counts.
  // The unused parameters give those recorded calls their types.
  const provider = {
    syncMessages: vi.fn(syncMessages),
    markConversationUnread: vi.fn(async (_: ChannelRef, _unread: number, _spaceId?: string) => {}),
    revokeMessage: vi.fn(async () => {}),
    deleteMessages: vi.fn(async () => {}),
    editMessage: vi.fn(async () => {}),
  };
  // The list is built anew on each call, so a word added later is in the next answer.
  const wordSource = { get: vi.fn().mockImplementation(async () => words.map((content) => ({ content, version: 1 }))) };
  // Later entries win over earlier ones: what is set here replaces members of the same name from
  // the test scope and the plain services.
  const env = {
    ...createTestScope({ im, currentSpaceId: spaceId }),
    ...PLAIN_SERVICES,
    api: new APIClient(),
    bus,
    clock,
    localStorage: createMemoryStorage(),
    conversationProvider: provider,
    channelDataSource: {
      subscribers: vi.fn(async () => [{ uid: 'bo', name: 'Bo' }]),
      subscriber: vi.fn(async (_group, uid) => ({ uid, name: uid })),
    },
    typing: new TypingManager({ uid: 'ann', clock }),
    prohibitwords: new ProhibitwordsService(wordSource, createMemoryStorage()),
    unreadSync: { publish: vi.fn() },
    readGate,
    openChannel: () => channel,
    onMessageDeleted: vi.fn(),
    // The returned check holds until the space is switched. It compares revisions, not space ids,
    // so a context captured at revision 0 stays outdated even after switching away and back, when
    // the revision is 2.
    captureContext() {
      const captured = spaceRevision;
      return () => captured === spaceRevision;
    },
  } satisfies ConversationEnv;

  /** What a conversation sync does: a new record, and word of it only for all conversations together. */
  function syncConversation(count: number): ImConversation {
    const last = history.at(-1);
    // An empty history leaves the last message undefined.
    const record = Object.assign(new ImConversation(im, channel), { unread: count, lastMessage: last && decode(last) });
    // The whole list is replaced, so a record returned earlier is no longer the one the manager
    // holds.
    im.conversationManager.conversations = [record];
    bus.emit('conversation-list-refreshed');
    return record;
  }

  /** The service stores a message, by default a text of Bo's, and this window doesn't hear of it. */
  function store(fields: Partial<WireMessage> = {}): WireMessage {
    // The next number comes from the length: after 5 stored messages it is 6. Given fields come
    // last and may override it, but a test that does so must keep the sequences ascending for
    // paging to work.
    const message = wireMessage({ ...inChannel, message_seq: history.length + 1, ...fields });
    history.push(message);
    return message;
  }

  function command(cmd: string, param: JsonObject = {}): void {
    latestSocket().receive({ t: 'command', ...inChannel, from_uid: 'bo', timestamp: 0, cmd, param });
  }

  // Both types are registered before the first conversation sync below, which already decodes the
  // last message.
  im.registerMessageContent(MessageContentTypeConst.image, () => new MessageContent());
  im.registerMessageContent(MessageContentTypeConst.interactiveCard, () => new MessageContent());
  connect();
  // The helpers are added to the very object that the paging function reads. In a copy, setting
  // the hold flag would have no effect.
  return Object.assign(pages, {
    env,
    im,
    clock,
    channel,
    history,
    provider,
    conversation: syncConversation(unread),
    socket: latestSocket,
    syncConversation,
    store,
    command,
    // The message enters the history before it is delivered, so a page asked for in response
    // already contains it.
    receive: (fields?: Partial<WireMessage>) => latestSocket().deliver(store(fields)),
    /** The sequences from which pages were asked for. */
    pageStarts: () => provider.syncMessages.mock.calls.map(([, options]) => options?.startMessageSeq),
    /** The counts that the service was told. */
    storedCounts: () => provider.markConversationUnread.mock.calls.map(([, count]) => count),

    async open(locateSeq = 0, options: ConversationOptions = {}) {
      const mounted = mountConversation(channel, locateSeq, { env, ...options });
      // Closing is registered right after mounting, so the model is unmounted even if the test
      // fails later. This needs a running test.
      onTestFinished(mounted.close);
      // What is asked only after the first drawing.
      clock.advance(0);
      await settle();
      return mounted;
    },

    /** The sync of the chats follows, which mostly has nothing to tell here. */
    async reconnect(sync: () => unknown = () => bus.emit('conversation-list-refreshed')): Promise<void> {
      latestSocket().drop();
      connect();
      // The sync runs only once the new socket is connected. Its result isn't awaited; settling
      // covers just what needs no further timer or outside event.
      sync();
      await settle();
    },

    async announceExtras(...extras: WireMessageExtra[]): Promise<void> {
      // The callback must be in place before the command that makes the client ask. Each call
      // replaces the extras of the one before.
      im.config.provider.syncMessageExtraCallback = async () => extras.map((e) => decodeMessageExtra(e, im.contents));
      command('syncMessageExtra');
      await settle();
    },

    learnOf(about: Channel, orgData: OrgData): void {
      const info = { channel: about, title: about.channelID.toUpperCase(), orgData };
      // The cache is filled before listeners are told, so one that looks the channel up finds the
      // new data.
      im.channelManager.setChannelInfoForCache(info);
      im.channelManager.notifyChannelInfoListeners(info);
    },

    prohibit(word: string): Promise<void> {
      words.push(word);
      return env.prohibitwords.sync();
    },

    switchSpace(next: string): void {
      // Raising the revision is what invalidates the contexts captured so far; the id alone
      // wouldn't.
      spaceRevision++;
      env.currentSpaceId = next;
    },
  });
}
