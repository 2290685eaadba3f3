import { once } from 'node:events';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { SAMPLE_PASSWORD } from '@service/sample/sampleIds';
import { WebSocket } from 'ws';
import { PlainTextContent } from '@/imClient/contents';
import { DeviceFlag } from '@/imClient/frames';
import type { ImClient } from '@/imClient/ImClient';
import { Channel } from '@/imClient/records';
import { connectLiveIm, createLiveIm } from '@/imClient/testing/liveIm';
import { startLocalService } from '../../scripts/lib/localService.js';
import { type BenchRow, median } from './table';

const TEXT = 'A message of about the length that people write to each other at work.';
const WARM_UP_ROUNDS = 2;
const ROUNDS = 7;
const TRIPS_PER_ROUND = 500;
const BURST = 10_000;

/** A way from a client through the server to a client. */
interface Route {
  send(): void;
  onArrival(listener: () => void): () => void;
  /** Nothing of the last trip is under way any more. */
  isIdle(): boolean;
}

function echoRoute(socket: WebSocket): Route {
  return {
    send: () => socket.send(TEXT),
    isIdle: () => true,
    onArrival(listener) {
      socket.on('message', listener);
      return () => socket.off('message', listener);
    },
  };
}

/** The same two hops as the echo, and on the way the message is checked, stored, acknowledged and counted. */
function chatRoute(sender: ImClient, receiver: ImClient): Route {
  const channel = new Channel(receiver.config.uid, 1);
  return {
    send: () => void sender.chatManager.send(new PlainTextContent(TEXT), channel),
    onArrival: (listener) => receiver.chatManager.addMessageListener(listener),
    isIdle: () => sender.chatManager.sendingClientSeqs.size === 0,
  };
}

/** Milliseconds from sending `count` messages at once until the last has arrived. */
async function timeOf(route: Route, count: number): Promise<number> {
  do await setImmediate();
  while (!route.isIdle());
  return new Promise((resolve) => {
    let missing = count;
    const stop = route.onArrival(() => {
      if (--missing > 0) return;
      resolve(performance.now() - began);
      stop();
    });
    const began = performance.now();
    for (let sent = 0; sent < count; sent++) route.send();
  });
}

async function measureRound(route: Route) {
  const trips: number[] = [];
  while (trips.length < TRIPS_PER_ROUND) trips.push(await timeOf(route, 1));
  return { microseconds: median(trips) * 1000, perSecond: (BURST * 1000) / (await timeOf(route, BURST)) };
}

async function signIn(origin: string, uid: string): Promise<ImClient> {
  const deviceFlag = DeviceFlag.browser;
  const body = JSON.stringify({ username: uid, password: SAMPLE_PASSWORD, flag: deviceFlag });
  const reply = await fetch(`${origin}/v1/user/login`, { method: 'POST', body });
  if (!reply.ok) throw new Error(`${uid} could not sign in: ${await reply.text()}`);
  const { token } = await reply.json();
  const createSocket = (address: string) => new WebSocket(address);
  return createLiveIm(`${origin.replace('http', 'ws')}/ws`, { uid, token, deviceFlag }, { createSocket });
}

export async function measure(): Promise<BenchRow[]> {
  // The built service lies beside the built benchmark. It runs in a process of its own, as it does in use.
  const { origin } = await startLocalService(join(import.meta.dirname, 'service.js'), ['--control', '--port', '0']);
  const [ann, bo] = await Promise.all([signIn(origin, 'ann'), signIn(origin, 'bo')]);
  const echo = new WebSocket(`${origin.replace('http', 'ws')}/__control/echo`);
  try {
    await Promise.all([once(echo, 'open'), connectLiveIm(ann), connectLiveIm(bo)]);
    // The two take turns, so that whatever else the machine does falls on both.
    const rounds = [];
    while (rounds.length < WARM_UP_ROUNDS + ROUNDS) {
      rounds.push({ bare: await measureRound(echoRoute(echo)), chat: await measureRound(chatRoute(ann, bo)) });
    }
    const counted = rounds.slice(WARM_UP_ROUNDS);
    const compare = (figure: 'microseconds' | 'perSecond') => ({
      value: median(counted.map(({ chat }) => chat[figure])),
      baseline: median(counted.map(({ bare }) => bare[figure])),
    });
    return [
      { what: 'IM round trip, beside a bare echo', unit: 'µs', ...compare('microseconds'), budget: 2 },
      { what: 'IM throughput, beside a bare echo', unit: 'messages/s', ...compare('perSecond') },
    ];
  } finally {
    ann.disconnect();
    bo.disconnect();
    echo.close();
  }
}
