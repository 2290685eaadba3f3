// @vitest-environment node
import { setImmediate as settle } from 'node:timers/promises';
import { describe, expect, it, vi } from 'vitest';
import { systemClock } from './clock';
import {
  addImConnectStatusListener,
  handleImReconnectRefresh,
  isImConnected,
  reconnectImWhenNotConnected,
  registerImConnectStatusListener,
  removeImConnectStatusListener,
} from './connectStatusListener';
import { PlainTextContent } from './contents';
import { Channel } from './records';
import { createFakeIm } from './testing/fakeIm';

/**
 * Drives the connection through a fake client whose clock, sockets and page actions the tests
 * control, so that pauses, time limits and late answers are stepped through without waiting.
 * `setUp` also registers the page's own status listener, so a loss ends in `rotateConnectAddress`
 * and a kick or a refused token in `logout`. The tests then drop, accept or feed a socket, advance
 * the clock and count the sockets, since each attempt that gets an address makes one.
 */
function setUp() {
  const fake = createFakeIm();
  const actions = { logout: vi.fn(), resetTyping: vi.fn(), rotateConnectAddress: vi.fn() };
  registerImConnectStatusListener(fake.im, actions);
  return { ...fake, actions };
}

describe('the connection', () => {
  it('backs off from 1 s to 30 s over rotating addresses, and starts afresh after a success', () => {
    const { im, clock, sockets, latestSocket, actions } = setUp();
    const addresses = ['ws://a', 'ws://b', 'ws://c'];
    im.config.provider.connectAddrCallback = (deliver) => deliver(addresses[0] ?? '');
    // Moves the first address to the end. The loss is reported before the pause is over, so the
    // next attempt already finds the next address in front.
    actions.rotateConnectAddress.mockImplementation(() => addresses.push(...addresses.splice(0, 1)));
    const expectRetryAfter = (ms: number) => {
      const before = sockets.length;
      latestSocket().drop();
      clock.advance(ms - 1);
      expect(sockets).toHaveLength(before);
      clock.advance(1);
      expect(sockets).toHaveLength(before + 1);
    };

    im.connect();
    // Each loss doubles the next pause; after 16 s that would be 32 s, which the limit cuts to 30
    // s. With the first attempt this makes eight sockets, hence eight letters.
    for (const seconds of [1, 2, 4, 8, 16, 30, 30]) expectRetryAfter(seconds * 1000);
    expect(sockets.map(({ address }) => address.at(-1)).join('')).toBe('abcabcab');
    latestSocket().accept();
    expectRetryAfter(1000);
    expect(actions.logout).not.toHaveBeenCalled();
  });

  it('ends a long pause once the user writes, but no short one, no running attempt and no end of the session', () => {
    const { im, clock, sockets, latestSocket } = setUp();
    const failFor = (...pauses: number[]) => {
      for (const seconds of pauses) {
        latestSocket().drop();
        clock.advance(seconds * 1000);
      }
    };
    const attemptsByWriting = () => {
      const before = sockets.length;
      // Three messages in a row, because the first may end the pause but the others must not start
      // further attempts.
      for (let i = 0; i < 3; i++) void im.chatManager.send(new PlainTextContent('hi'), new Channel('bo', 1));
      return sockets.length - before;
    };

    im.connect();
    failFor(1, 2, 4, 8);
    // This loss starts a pause of 16 s, which writing ends. The next loss waits 1 s with 2 s to
    // follow, and that is too short to be ended.
    latestSocket().drop();
    expect(attemptsByWriting()).toBe(1);
    latestSocket().drop();
    expect(attemptsByWriting()).toBe(0);
    clock.advance(1000);
    failFor(2, 4, 8);
    // An attempt is running, so writing opens no socket, but it takes the next pause back from 16
    // s to 1 s, as `failFor(1)` then shows.
    expect(attemptsByWriting()).toBe(0);
    const attempts = sockets.length;
    failFor(1);
    expect(sockets).toHaveLength(attempts + 1);

    failFor(2, 4);
    // The next pause stood at 8 s here. Unless the end of the session reset it, writing would take
    // this for a long pause and connect again.
    latestSocket().receive({ t: 'connack', reasonCode: 2 });
    expect(attemptsByWriting()).toBe(0);
  });

  it('comes back at a moment of its own when the service has dropped everybody', () => {
    vi.restoreAllMocks();
    const clients = Array.from({ length: 40 }, setUp);
    for (const { clock, connect } of clients) {
      clock.spread = systemClock.spread;
      connect().drop();
    }
    const backAfter = (ms: number) => {
      for (const { clock } of clients) clock.advance(ms);
      return clients.filter(({ sockets }) => sockets.length > 1).length;
    };
    // The times add up: nobody is back after 499 ms, some but not all after 1000 ms, and everybody
    // after 1501 ms.
    expect(backAfter(499)).toBe(0);
    const half = backAfter(501);
    expect(half > 0 && half < clients.length).toBe(true);
    expect(backAfter(501)).toBe(clients.length);
  });

  it('asks again when no address comes, and ignores one that comes too late', async () => {
    const { im, clock, sockets } = setUp();
    const deliveries: ((address: string) => void)[] = [];
    im.config.provider.connectAddrCallback = async (deliver) => void deliveries.push(deliver);
    im.connect();
    // The promise has to settle before the clock moves, because its end without an address is what
    // starts the pause of 1 s.
    await settle();
    clock.advance(1000);
    deliveries[0]?.('ws://late');
    // Delivered before the second promise settles, or that attempt would be given up too.
    deliveries[1]?.('ws://in-time');
    await settle();
    expect(sockets.map(({ address, closed }) => [address, closed])).toEqual([['ws://in-time', false]]);
  });

  it.each([
    ['a refused token', { t: 'connack', reasonCode: 2 }, 'disconnected', 1, 1],
    ['a kick', { t: 'kick', reasonCode: 12 }, 'kicked', 1, 1],
    ['an unreachable token store', { t: 'connack', reasonCode: 14 }, 'connecting', 0, 2],
  ] as const)('after %s', (_, frame, status, logouts, attempts) => {
    const { im, clock, sockets, latestSocket, actions } = setUp();
    im.connect();
    latestSocket().receive(frame);
    // The manager has let go of this socket by now. If its loss still counted, a kick or a refused
    // token would be followed by a retry.
    latestSocket().drop();
    clock.advance(2000);
    expect(im.connectManager.status).toBe(status);
    expect(actions.logout).toHaveBeenCalledTimes(logouts);
    expect(sockets).toHaveLength(attempts);
    expect(clock.pendingTimers).toBe(attempts - 1);
  });

  it('keeps a quiet connection that answers pings, and gives up a dead one or one that never opens', () => {
    const { im, clock, sockets, connect } = setUp();
    const socket = connect();
    clock.advance(600_000);
    expect(isImConnected(im)).toBe(true);
    socket.silent = true;
    // The 36 s cover noticing the silence and the pause of 1 s before the second socket. That one
    // is never accepted, so the third follows once it is given up and 2 s have passed.
    clock.advance(36_000);
    expect([socket.closed, sockets.length]).toEqual([true, 2]);
    clock.advance(12_000);
    expect(sockets).toHaveLength(3);
  });

  it.each([
    ['connects anew, once, within seconds when the computer has slept', 8 * 3_600_000, 2],
    ['connects anew, once, within seconds when the clock was set back', -3 * 3_600_000, 2],
    ['stays when the clock is corrected a little', -60_000, 1],
  ])('%s', (_, ms, connections) => {
    const { clock, sockets, connect, latestSocket } = setUp();
    connect();
    clock.advance(14_000);
    clock.sleep(ms);
    clock.advance(4000);
    // Without this answer a new socket would be given up as never opened, and the count would
    // rise.
    latestSocket().accept();
    clock.advance(60_000);
    expect(sockets).toHaveLength(connections);
  });

  it('connects once for one login, and replaces the socket for another', () => {
    const { im, sockets, connect, actions } = setUp();
    const first = connect();
    im.connect();
    expect(sockets).toHaveLength(1);
    im.config.token = 'newer';
    const second = connect();
    first.receive({ t: 'kick', reasonCode: 12 });
    expect(first.closed).toBe(true);
    expect(second.written).toEqual([{ t: 'connect', uid: 'ann', token: 'newer', deviceFlag: 1 }]);
    expect(actions.logout).not.toHaveBeenCalled();
    expect(actions.resetTyping).toHaveBeenCalledTimes(2);
  });

  it('tells every listener the changes in order when one of them reconnects', () => {
    const { im, clock, connect } = setUp();
    const socket = connect();
    const reconnect = im.connectManager.addConnectStatusListener((status) => reconnectImWhenNotConnected(im, status));
    const listener = vi.fn();
    addImConnectStatusListener(im, listener);
    socket.drop();
    // Has to go before `disconnect`, which it would answer with a new attempt and so a running
    // timer.
    reconnect();
    removeImConnectStatusListener(im, listener);
    im.disconnect();
    expect(listener.mock.calls.map(([status]) => status)).toEqual(['connected', 'disconnected', 'connecting']);
    expect(clock.pendingTimers).toBe(0);
  });
});

it('refreshes a view after a reconnection at most every 5 s, also when the clock was set back', () => {
  let last = 0;
  const refreshMessages = vi.fn();
  const report = (status: 'connected' | 'connecting', time: number) =>
    handleImReconnectRefresh(status, {
      now: () => time,
      getLastRefreshAt: () => last,
      setLastRefreshAt: (at) => {
        last = at;
      },
      refreshMessages,
    });
  // 14,999 is 4999 ms after the refresh at 10,000 and is refused without moving the mark, so
  // 15,000 passes. 9000 lies before the last mark and passes as well.
  const times = [10_000, 14_999, 15_000, 9000];
  const answers = [report('connecting', 9000), ...times.map((time) => report('connected', time))];
  expect(answers).toEqual([false, true, false, true, true]);
  expect(refreshMessages).toHaveBeenCalledTimes(3);
});
