// @vitest-environment node
import { startTestService, type TestService } from '@service/testing/testService';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { MessageContent, PlainTextContent } from './contents';
import type { ImClient } from './ImClient';
import { Channel, type Message, type SendAck } from './records';
import { FakeClock } from './testing/fakeIm';
import { connectLiveIm, createLiveIm, createNodeSocket, nextStatus } from './testing/liveIm';

/**
 * A socket event whose handlers run longer than this many milliseconds counts as a long task in
 * the burst test.
 */
const FRAME_MS = 16;
const toBo = new Channel('bo', 1);

let server: TestService;
const clients: ImClient[] = [];

beforeAll(async () => {
  server = await startTestService();
});
afterEach(() => {
  // `splice(0)` empties the list as it hands the clients over, so none is disconnected again after
  // a later test.
  for (const im of clients.splice(0)) im.disconnect();
});
afterAll(() => server.close());

/**
 * Real time passes here, since the sockets don't follow the fake clock. In the burst test the 50 s
 * end before its own 60 s, so a failure shows the unmet check and not a bare timeout.
 */
const until = (check: () => void) => vi.waitFor(check, { timeout: 50_000, interval: 5 });

/** The sockets are real; only the waiting between attempts is the test's. */
async function clientOf(uid: string, onSocket: (socket: WebSocket) => void = () => {}) {
  const clock = new FakeClock();
  const im = createLiveIm(server.imUrl, await server.signIn(uid), {
    clock,
    createSocket(address) {
      const socket = createNodeSocket(address);
      // The test gets the socket before the client does, so it can replace `send` and `emit`
      // before any handler is attached.
      onSocket(socket);
      return socket;
    },
  });
  clients.push(im);
  const received: Message[] = [];
  const acks: SendAck[] = [];
  // Messages marked as sent by the user are left out, so `received` holds what came from others.
  im.chatManager.addMessageListener((message) => message.send || received.push(message));
  im.chatManager.addMessageStatusListener((ack) => acks.push(ack));
  const say = (text: string) => im.chatManager.send(new PlainTextContent(text), toBo);
  const texts = () => received.map(({ content }) => content.conversationDigest);
  return { im, clock, received, acks, say, texts };
}

async function annAndBo(onSocket?: (socket: WebSocket) => void) {
  const [ann, bo] = await Promise.all([clientOf('ann', onSocket), clientOf('bo')]);
  // Both are connected before a test goes on, so what Ann sends can reach Bo live.
  await Promise.all([connectLiveIm(ann.im), connectLiveIm(bo.im)]);
  return { ann, bo };
}

it('delivers one copy of each message, in order, when the connection breaks in the middle of sending', async () => {
  const sockets: WebSocket[] = [];
  const { ann, bo } = await annAndBo((socket) => sockets.push(socket));
  // Ann is connected by now and goes on writing, but hears nothing more. The server's
  // acknowledgement of the next message is therefore lost.
  sockets[0]?.removeAllListeners('message');
  const stored = await ann.say('stored, but never acknowledged');
  // Bo's copy proves that the server has the message before the line is cut.
  await until(() => expect(bo.received).toHaveLength(1));

  // The wait is set up before the cut, so the change of status can't be missed.
  const lost = nextStatus(ann.im, 'disconnected');
  sockets[0]?.terminate();
  await ann.say('written into the broken socket');
  await lost;
  await ann.say('sent while offline');
  // The first new attempt waits for 1000 ms on the fake clock; without this step Ann would stay
  // offline.
  ann.clock.advance(1000);

  await until(() => expect([ann.acks.length, bo.texts().at(-1)]).toEqual([3, 'sent while offline']));
  expect(bo.texts()).toEqual([
    'stored, but never acknowledged',
    'written into the broken socket',
    'sent while offline',
  ]);
  // The first message goes unacknowledged on the old socket, yet its late acknowledgement carries
  // the id that Bo already has.
  expect(ann.acks.map(({ messageID }) => messageID)).toEqual(bo.received.map(({ messageID }) => messageID));
  expect(stored.status).toBe('normal');
});

it('comes back over the next address after the server was away', async () => {
  const tried: string[] = [];
  const { im, clock } = await clientOf('ann', ({ url }) => tried.push(url));
  const [live, dead] = [server.imUrl, `${server.imUrl}/nowhere`];
  const addresses = [live, dead];
  // The list is read at each call, so a reversal takes effect at the next attempt.
  im.config.provider.connectAddrCallback = (deliver) => deliver(addresses[0] ?? '');
  // Every loss, a failed attempt included, swaps the two addresses.
  im.connectManager.addConnectStatusListener((status) => status === 'disconnected' && addresses.reverse());
  await connectLiveIm(im);

  await Promise.all([nextStatus(im, 'disconnected'), server.im('stop')]);
  for (const pause of [1000, 2000, 4000]) {
    clock.advance(pause);
    // The next pause may begin only after this failure, which sets the next timer. An unreachable
    // server gives no reason code.
    expect(await nextStatus(im, 'disconnected')).toBeUndefined();
  }
  await server.im('start');
  clock.advance(8000);
  await nextStatus(im, 'connected');
  // Live at first, dead after 1000 ms, live but stopped after 2000, dead after 4000, and live
  // again after 8000, when the server is back.
  expect(tried).toEqual([live, dead, live, dead, live]);
});

it('moves a burst of 10,000 messages whole and in short tasks', { timeout: 60_000 }, async () => {
  const tasks: { ms: number; framesWritten: number }[] = [];
  // A busy machine stretches the time on the clock, and other threads add to the processor time; neither does both.
  function measureTasks(socket: WebSocket): void {
    // The originals are kept bound, because the replacements below call them.
    const [emit, send] = [socket.emit.bind(socket), socket.send.bind(socket)];
    let framesWritten = 0;
    socket.send = (text: string) => {
      framesWritten++;
      send(text);
    };
    // `emit` returns after all handlers have run, so one entry covers the synchronous work for one
    // event.
    socket.emit = (event, ...values) => {
      const [began, cpuBefore] = [performance.now(), process.cpuUsage()];
      framesWritten = 0;
      const heard = emit(event, ...values);
      const { user, system } = process.cpuUsage(cpuBefore);
      // `cpuUsage` counts microseconds, hence the division. An event with 40 ms on the clock but 5
      // ms of processor time counts as 5.
      tasks.push({ ms: Math.min(performance.now() - began, (user + system) / 1000), framesWritten });
      return heard;
    };
  }
  const [ann, bo] = await Promise.all([clientOf('ann', measureTasks), clientOf('bo', measureTasks)]);
  const texts = Array.from({ length: 10_000 }, (_, index) => `burst ${index}`);
  await connectLiveIm(bo.im);
  // Ann isn't connected yet, so all 10,000 messages wait and go out as one burst once she is.
  await Promise.all(texts.map(ann.say));
  await connectLiveIm(ann.im);

  await until(() => expect([ann.acks.length, bo.received.length]).toEqual([10_000, 10_000]));
  expect(bo.texts()).toEqual(texts);
  expect(ann.acks.map(({ messageSeq }) => messageSeq)).toEqual(bo.received.map(({ messageSeq }) => messageSeq));
  expect(bo.im.conversationManager.findConversation(new Channel('ann', 1))?.unread).toBe(10_000);
  // A few tasks may meet a garbage collection of the whole worker, so the work of the largest is counted as well.
  expect(tasks.filter(({ ms }) => ms > FRAME_MS).length).toBeLessThan(10);
  // The waiting messages must not all be written within one event, however quick that event was.
  expect(Math.max(...tasks.map(({ framesWritten }) => framesWritten))).toBeLessThan(200);
});

it('stays away after a kick, and is refused with the ended token', async () => {
  const { im, clock } = await clientOf('chen');
  await connectLiveIm(im);
  await Promise.all([nextStatus(im, 'kicked'), server.im('kick', 'chen')]);
  // After a kick no new attempt is scheduled, unlike after a broken line.
  expect(clock.pendingTimers).toBe(0);

  im.connect();
  // The refusal comes with reason code 2, and it sets no timer for another attempt either.
  expect(await nextStatus(im, 'disconnected')).toBe(2);
  expect(clock.pendingTimers).toBe(0);
});

it('goes on after a payload that the receiver cannot read, and after one that the server refuses', async () => {
  const { ann, bo } = await annAndBo();
  // The bare base class takes any payload, so the test can send types that the client has no
  // content class for.
  const payloadOf = (contentObj: Record<string, unknown>) => Object.assign(new MessageContent(), { contentObj });
  await ann.im.chatManager.send(payloadOf({ type: 4242, cmd: 'messageRevoke' }), toBo);
  const forgedNotice = await ann.im.chatManager.send(payloadOf({ type: 1002 }), toBo);
  await ann.say('still here');

  // The refused message is acknowledged too, with a reason code of its own, but doesn't reach Bo:
  // three acknowledgements, two messages.
  await until(() => expect([ann.acks.length, bo.received.length]).toEqual([3, 2]));
  expect(ann.acks.map(({ reasonCode }) => reasonCode)).toEqual([1, 9, 1]);
  expect(forgedNotice.status).toBe('failed');
  // Content that Bo can't read gets type 0 and keeps its own type in `realContentType`.
  expect(bo.received).toMatchObject([{ content: { contentType: 0, realContentType: 4242 } }, { contentType: 1 }]);
});
