/*
 * Runs the conversation's model in Node against a local service and asks whether a live message or
 * an acknowledgement costs more when 100,000 messages are loaded than when one page is. Each call
 * of liveCosts opens the conversation, optionally pages through it, feeds it live events and
 * closes it again. The service and the signed-in runtime are shared by all rounds, so each round
 * also adds its 1,200 messages to the history of the next.
 */
import { setImmediate } from 'node:timers/promises';
import { startTestService, type TestService } from '@service/testing/testService';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime, replaceImRuntime } from '@/framework/im/currentImRuntime';
import { type MountedConversation, mountConversation } from '@/im/conversation/testing/mountConversation';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import type { Unsubscribe } from '@/imClient/listeners';
import { Channel } from '@/imClient/records';
import { connectLiveIm, createLiveIm } from '@/imClient/testing/liveIm';
import { type BenchRow, median } from './table';

const HISTORY = 100_000;
const LIVE_MESSAGES = 1000;
const OWN_MESSAGES = 200;
const WARM_UP_ROUNDS = 3;
const PAGES_COMPARED = 100;
const CHANNEL = new Channel('everyone', 2);
const FROM_BO = { from: 'bo', channel_id: CHANNEL.channelID, channel_type: CHANNEL.channelType };

/**
 * Gives the event loop a full turn between checks, so that sockets and timers go on. There is no
 * time limit: a condition that never holds keeps it waiting.
 */
async function until(isDone: () => boolean): Promise<void> {
  while (!isDone()) await setImmediate();
}

/** The time that the listeners which are added between `begin` and `end` take for each event, in microseconds. */
function stopwatch(listen: (listener: () => void) => Unsubscribe) {
  const times: number[] = [];
  let began = 0;
  // Relies on listeners being called in the order they were added: this one notes the start, the
  // model's own follow, and the one from `end` reads the difference.
  const stops = [listen(() => (began = performance.now()))];
  return {
    times,
    end: () => stops.push(listen(() => times.push((performance.now() - began) * 1000))),
    stop(): number {
      for (const stop of stops) stop();
      return median(times);
    },
  };
}

/** Opens the conversation, lets `prepare` page through it, and times the model's share of what then happens live. */
async function liveCosts(service: TestService, prepare?: (chat: MountedConversation) => Promise<void>) {
  const { chatManager } = currentImRuntime();
  const received = stopwatch((listener) => chatManager.addMessageListener(listener));
  const acknowledged = stopwatch((listener) => chatManager.addMessageStatusListener(listener));
  const openedAt = performance.now();
  const chat = mountConversation(CHANNEL, 0, {});
  // Must follow the mounting directly. Listeners that the model adds later would run after the
  // reading and not be counted.
  received.end();
  acknowledged.end();
  await until(() => !chat.vm.loading);
  const openMs = performance.now() - openedAt;
  await prepare?.(chat);

  service.seedMessages({ ...FROM_BO, count: LIVE_MESSAGES });
  await until(() => received.times.length === LIVE_MESSAGES);
  // Stopped before the own messages are sent, so that these cannot enter the figure for received
  // ones.
  const message = received.stop();
  for (let count = 1; count <= OWN_MESSAGES; count++) {
    await chat.say('Mine');
    // One message at a time: the next is sent when the last is acknowledged, so acknowledgements
    // do not pile up.
    await until(() => acknowledged.times.length === count);
  }
  const held = chat.vm.messagesOfOrigin.length;
  chat.close();
  return { openMs, held, message, acknowledgement: acknowledged.stop() };
}

/**
 * The login and the API settings are filled in first, then the runtime is replaced, and only after
 * that is currentImRuntime() read, so that it is the new one which gets connected.
 */
async function signIn(service: TestService): Promise<void> {
  const session = await service.signIn('ann');
  Object.assign(ZERuv.loginInfo, { uid: session.uid, token: session.token });
  Object.assign(ZERuv.apiClient.config, { apiURL: service.apiUrl, tokenCallback: () => session.token });
  replaceImRuntime(createLiveIm(service.imUrl, session));
  new DataSourceModule().init();
  await connectLiveIm(currentImRuntime());
}

/** The model alone, with the page's own data layer and the local service in one process. Nothing is drawn. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService();
  try {
    // Stored before anyone signs in, so these messages are reached by paging and not as live
    // events.
    service.seedMessages({ ...FROM_BO, count: HISTORY });
    await signIn(service);
    // The results are dropped. The rounds let the engine compile the hot paths before anything is
    // compared.
    for (let round = 0; round < WARM_UP_ROUNDS; round++) await liveCosts(service);
    const pageMs: number[] = [];
    const everything = await liveCosts(service, async ({ vm }) => {
      while (!vm.pulldownFinished) {
        const began = performance.now();
        await vm.pulldownMessages();
        pageMs.push(performance.now() - began);
      }
    });
    // Had the paging stopped early, the comparison below would pass with far fewer messages than
    // its label says.
    if (everything.held < HISTORY) throw new Error(`Paging ended after ${everything.held} messages`);
    // Last, so that whatever warming up is left favours the baseline.
    const onePage = await liveCosts(service);

    const compare = (what: 'message' | 'acknowledgement') => ({ value: everything[what], baseline: onePage[what] });
    // The median of 100 pages from each end shows whether a page gets dearer as the list grows.
    const [lastPages, firstPages] = [pageMs.slice(-PAGES_COMPARED), pageMs.slice(0, PAGES_COMPARED)];
    return [
      { what: 'Opening a conversation of 100,000', unit: 'ms', value: onePage.openMs },
      { what: 'Paging through all of it', unit: 's', value: pageMs.reduce((sum, ms) => sum + ms) / 1000 },
      { what: 'Its last page, beside its first', unit: 'ms', value: median(lastPages), baseline: median(firstPages) },
      { what: 'One more message: all loaded, beside one page', unit: 'µs', ...compare('message'), budget: 2 },
      { what: 'One acknowledgement: the same', unit: 'µs', ...compare('acknowledgement'), budget: 2 },
    ];
  } finally {
    replaceImRuntime();
    await service.close();
  }
}
