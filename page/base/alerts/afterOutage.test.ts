/*
 * Runs `alertAfterOutages` on a fake session and compares the pop-ups that follow an outage. A
 * test connects, answers the first list of chats, drops the socket, reconnects and answers the
 * next list. The session and the noted alerts are replaced before each test, while the count of
 * tests goes on, because it is part of the message ids.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getCurrentImConversationStore } from '@/chat/store/conversationStore';
import { infoOf, person, startFakeSession } from '@/chat/testing/fakeSession';
import { ZERuv } from '@/framework/app/ZERuv';
import { notificationUtil } from '@/framework/notification/notificationUtil';
import { resetApp } from '@/framework/testing/testApp';
import { ConversationProvider } from '@/im/sources/conversationProvider';
import { PlainTextContent } from '@/imClient/contents';
import { type Channel, Message, MessageExtra } from '@/imClient/records';
import { quickMuteStore } from '../quickMute/quickMuteStore';
import { alertAfterOutages } from './afterOutage';

let session: ReturnType<typeof startFakeSession>;
let alerts: (string | undefined)[];
/** Nobody is alerted to the same message twice, also over several tests. */
let tests = 0;

beforeEach(() => {
  tests++;
  session = startFakeSession();
  alerts = [];
  // Notes the body alone, so the order of the alerts counts as well as their text.
  vi.spyOn(notificationUtil, 'sendMessageNotification').mockImplementation(async (_, body) => void alerts.push(body));
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  session.im.config.provider.channelInfoCallback = async (channel) =>
    infoOf(channel, { mute: channel.channelID.startsWith('muted') });
  // The history that is asked for when a chat's last message can't be told. With a last message of
  // number 3 it gives bo 1, bo 2 and that last one; a chat without a last message gives an empty
  // page.
  ZERuv.conversationProvider = Object.assign(new ConversationProvider(), {
    syncMessages: async (channel: Channel) => {
      const last = session.im.conversationManager.findConversation(channel)?.lastMessage;
      const before = Array.from({ length: (last?.messageSeq ?? 1) - 1 }, (_, at) => chat('bo', at + 1).lastMessage);
      return [...before, last].flatMap((message) => message ?? []);
    },
  });
  getCurrentImConversationStore().retain();
  // Has to come before a test connects, since it learns of outages and new lists only by the
  // listeners it adds here.
  alertAfterOutages();
});

afterEach(() => {
  getCurrentImConversationStore().dispose();
  quickMuteStore.setUserId('');
  resetApp();
  vi.useRealTimers();
});

/** A chat whose last message has that number, by which the messages of all chats are ordered in time. */
function chat(id: string, seq: number, fields: Partial<Message> = {}, unread = 1) {
  // The text repeats id and number, so `chat('bo', 2)` is expected as "bo 2". `fields` is spread
  // last and can replace any of the defaults.
  const lastMessage = Object.assign(new Message(person(id), new PlainTextContent(`${id} ${seq}`)), {
    ...{ fromUID: id, messageID: `${tests} ${id} ${seq}`, messageSeq: seq, timestamp: seq },
    ...{ header: { reddot: true, noPersist: false }, ...fields },
  });
  return session.conversation(person(id), { unread, lastMessage });
}

type Chats = ReturnType<typeof chat>[];

/**
 * Answers the latest request for the list, then moves the timers on so that the waits of the
 * alerts can end before a test looks.
 */
async function answer(chats: Chats): Promise<void> {
  await session.syncs.at(-1)?.answer(chats);
  await vi.advanceTimersByTimeAsync(1000);
}

const lose = () => session.latestSocket().drop();

/**
 * The clock has to move first, so that the socket accepted is that of the new attempt and not the
 * dropped one.
 */
function reconnect(): void {
  session.clock.advance(1000);
  session.latestSocket().accept();
}

const revoked = Object.assign(new MessageExtra(), { revoke: true });

// The chats are made by functions because `chat` needs the session, which doesn't exist yet when
// this table is built. In the first case all four chats went on, and the limit of three leaves out
// the oldest, bo 2. Muted chats don't use up that limit, so in the second case bo 2 is still
// reached.
test.each<[string, () => Chats, string[]]>([
  [
    'in the three newest chats, of which one is new',
    () => ['bo', 'chen', 'dana', 'eli'].map((id, index) => chat(id, index + 2)),
    ['eli 5', 'dana 4', 'chen 3'],
  ],
  [
    'before three muted chats went on',
    () => ['bo', 'muted1', 'muted2', 'muted3'].map((id, index) => chat(id, index + 2)),
    ['bo 2'],
  ],
  ['and read elsewhere', () => [chat('bo', 2, {}, 0)], []],
  ['and answered elsewhere', () => [chat('bo', 2, { fromUID: 'ann' })], []],
  ['and recalled', () => [chat('bo', 2, { remoteExtra: revoked })], []],
  ['and recalled, after something else', () => [chat('bo', 3, { remoteExtra: revoked }, 2)], ['bo 2']],
  ['in one stream', () => [chat('bo', 2, { streamOn: true, streamSeq: 6 })], ['bo 2']],
  ['before the outage', () => [chat('bo', 1)], []],
])('after an outage, what was written %s', async (_name, after, expected) => {
  session.connect();
  // These numbers are the mark for the outage: with bo at 1, a last message 1 is old and 2 is
  // missed. A chat that isn't in this list counts from 0.
  await answer([chat('bo', 1), chat('chen', 1)]);
  lose();
  reconnect();
  await answer(after());
  expect(alerts).toEqual(expected);
});

test('an outage whose list never came counts together with the next one, and a later list is silent', async () => {
  session.connect();
  await answer([chat('bo', 1)]);
  lose();
  reconnect();
  // The failure leaves bo at 1, so the second outage starts from the same mark and bo 2 still
  // counts as missed.
  await session.syncs.at(-1)?.fail();
  lose();
  reconnect();
  await answer([chat('bo', 2)]);
  expect(alerts).toEqual(['bo 2']);
  // Not awaited, because its answer is given only on the next line. No outage came before this
  // list, so there is no mark to compare bo 3 with.
  void getCurrentImConversationStore().refresh({ reload: true });
  await answer([chat('bo', 3)]);
  expect(alerts).toEqual(['bo 2']);
});

// In both cases there is no earlier list to compare with: none had come yet, or it belonged to the
// space the user has left.
test.each<[string, () => Promise<unknown>]>([
  ['before the first list', async () => session.connect()],
  [
    'in which the user has gone to another space',
    async () => {
      session.connect();
      await answer([chat('bo', 1)]);
      ZERuv.shared.currentSpaceId = 'B';
    },
  ],
])('an outage %s alerts nobody', async (_name, begin) => {
  await begin();
  lose();
  reconnect();
  ZERuv.mittBus.emit('space-changed', { space_id: 'B', name: 'B', member_count: 1, max_users: 0, role: 0 });
  await answer([chat('bo', 2)]);
  // The one conversation proves that the list did arrive, so the silence isn't due to a missing
  // answer.
  expect([alerts, getCurrentImConversationStore().conversations.length]).toEqual([[], 1]);
});
