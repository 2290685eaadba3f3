// @vitest-environment node
import { setImmediate, setTimeout as sleep } from 'node:timers/promises';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, onTestFinished, vi } from 'vitest';
import type { Fetch } from '@/framework/rest/http';
import { type Clock, systemClock } from '@/imClient/clock';
import { PullMode } from '@/imClient/frames';
import { Channel, type Message } from '@/imClient/records';
import { Convert } from '../convert/convert';
import { MessageWrap } from '../message/messageWrap';
import { spaceIdOfMessage } from '../model/spaceRules';
import { MessageReactionService } from '../reactions/messageReactionService';
import { UnsentStore } from './sending/unsentStore';
import { type LiveWindow, startLiveWindow } from './testing/liveWindow';
import { type MountedConversation, shownTextOf } from './testing/mountConversation';
import { createRandom, SEED } from './testing/seededRandom';

const STEPS = 2000;
const STEPS_BETWEEN_CHECKS = 40;
const { acme, blueLab } = SAMPLE_SPACES;
const DESIGN = new Channel('design', 2);

const { service, as } = serveSampleData();
const random = createRandom(SEED);
/** Apart from the steps, whose sequence must not depend on when a request happens to be made. */
const network = createRandom(SEED + 1);
let isStormy = true;

/** Five seconds pass in twenty milliseconds. */
const fastClock: Clock = { now: () => performance.now() * 250, after: (ms, run) => systemClock.after(ms / 250, run) };

/** Requests and answers overtake each other, and some pages never come. */
const badLine: Fetch = async (address, request) => {
  const delay = () => (isStormy && network.chance(0.4) ? sleep(network.below(25)) : undefined);
  await delay();
  if (isStormy && String(address).endsWith('message/channel/sync') && network.chance(0.08)) throw new TypeError('cut');
  const reply = await fetch(address, request);
  await delay();
  return reply;
};

interface Person {
  window: LiveWindow;
  unsent: UnsentStore;
  peer: Channel;
  chat: MountedConversation;
  /** What this window wrote, in order. */
  written: { text: string; message: Message }[];
}

/** As much of the browser's locks as the store uses, except that a wait for a held one runs out at once. */
const heldLocks = new Set<string>();
const locks = {
  async request(name: string, ...rest: unknown[]) {
    if (heldLocks.has(name)) throw new DOMException('held', 'TimeoutError');
    heldLocks.add(name);
    await (rest.at(-1) as () => unknown)();
    heldLocks.delete(name);
  },
} as Pick<LockManager, 'request'>;

async function startPage(uid: string, spaceId: string, windowOf?: LiveWindow) {
  const window = await startLiveWindow(service(), uid, { spaceId, clock: fastClock, fetch: badLine, windowOf });
  const unsent = new UnsentStore(window, { storage: window.localStorage, locks });
  onTestFinished(() => unsent.stop());
  await unsent.start();
  return { window, unsent };
}

async function arrive(uid: string, peer: string, windowOf?: LiveWindow): Promise<Person> {
  const page = await startPage(uid, acme, windowOf);
  return { ...page, peer: new Channel(peer, 1), chat: page.window.mount(DESIGN), written: [] };
}

/** The page ends with whatever it has not sent. */
async function reload(person: Person): Promise<void> {
  const { window, chat } = person;
  chat.close();
  window.close();
  person.unsent.stop();
  Object.assign(person, await startPage(window.uid, window.currentSpaceId, window));
  person.chat = person.window.mount(chat.vm.channel);
}

function reopen(person: Person, channel: Channel, locateSeq = 0): void {
  person.chat.vm.markUnread();
  person.chat.close();
  person.chat = person.window.mount(channel, locateSeq);
}

let writtenCount = 0;

async function write({ chat, written }: Person): Promise<void> {
  const text = `#${++writtenCount}`;
  written.push({ text, message: await chat.say(text) });
}

function switchSpace(person: Person): void {
  const { window } = person;
  window.switchSpace(window.currentSpaceId === acme ? blueLab : acme);
  reopen(person, person.peer);
  window.syncConversations().catch(() => {});
}

/** A step that is taken on one of the newest stored messages. */
function onMessage(act: (person: Person, message: Message) => Promise<unknown>) {
  return (person: Person) => {
    const chosen = person.chat.shown().at(-1 - random.below(12));
    return chosen?.messageSeq ? act(person, chosen.message) : undefined;
  };
}

/** Mostly a page or two before the end, where paging meets the live messages. */
function someSeq({ chat }: Person): number {
  const lastSeq = chat.vm.lastMessage?.messageSeq ?? 1;
  return Math.max(1, lastSeq - random.below(random.chance(0.7) ? 70 : lastSeq));
}

const steps: [weight: number, step: (person: Person) => unknown][] = [
  [30, write],
  [2, ({ window }) => window.dropConnection()],
  [12, ({ window }) => window.im.connect()],
  [6, ({ chat }) => chat.vm.pulldownMessages()],
  [14, ({ chat }) => chat.vm.pullupHasMore && chat.vm.pullupMessages()],
  [3, (person) => person.chat.vm.requestMessagesAroundMessageSeq(someSeq(person))],
  [1, (person) => person.chat.vm.syncMessages(someSeq(person))],
  [2, ({ chat }) => chat.vm.onDownArrow()],
  [5, ({ chat }) => chat.vm.markVisibleAsRead()],
  [2, (person) => reopen(person, random.chance(0.5) && person.window.currentSpaceId === acme ? DESIGN : person.peer)],
  [1, (person) => reopen(person, person.chat.vm.channel, someSeq(person))],
  [1, switchSpace],
  [3, onMessage(({ chat }, message) => chat.vm.revokeMessage(message))],
  [
    5,
    onMessage(({ chat }, { messageID, messageSeq, channel }) => {
      const content = JSON.stringify({ type: 1, content: `edit ${++writtenCount}` });
      return chat.vm.editMessage(messageID, messageSeq, channel.channelID, channel.channelType, content);
    }),
  ],
  [
    5,
    onMessage(({ window }, { messageID: messageId, channel: { channelID: channelId, channelType } }) =>
      new MessageReactionService(window.api).toggle({ messageId, channelId, channelType, emoji: '👍' }),
    ),
  ],
];

/** The service's record of a channel from one sequence on, as this window should show it. */
async function recordOf({ window }: Person, { channelID, channelType }: Channel, from = 1): Promise<MessageWrap[]> {
  const request = { start_message_seq: from, pull_mode: PullMode.up, limit: 1000 };
  const reader = await as(window.uid);
  const record: MessageWrap[] = [];
  for (;;) {
    const page = await reader.history(channelID, channelType, { ...request, start_message_seq: from + record.length });
    record.push(...page.map((wire) => new MessageWrap(Convert.toMessage(wire, window.im), window)));
    if (page.length < request.limit) return record;
  }
}

function describe(message: MessageWrap): string {
  const reactions = (message.message.zunoReactions ?? []).flatMap(({ uid, isDeleted }) => (isDeleted ? [] : uid));
  const says = message.revoke ? 'revoked' : shownTextOf(message);
  return `${message.messageSeq} ${message.status} ${message.clientMsgNo} ${says} ${reactions.sort()}`;
}

/** Without loading anything anew: what is loaded is the service's record of that stretch, and ends where it says. */
async function expectInStep(person: Person): Promise<void> {
  const { window, chat } = person;
  const { vm } = chat;
  expect([window.im.chatManager.sendingClientSeqs.size, vm.loading, vm.loadFailed]).toEqual([0, false, false]);
  const loaded = vm.messagesOfOrigin.map(({ messageSeq }) => messageSeq);
  const upTo = vm.pullupHasMore ? (loaded.at(-1) ?? 0) : Number.POSITIVE_INFINITY;
  const record = await recordOf(person, vm.channel, vm.pulldownFinished ? 1 : loaded[0]);
  const belongs = ({ message }: MessageWrap) =>
    message.messageSeq <= upTo && ['', window.currentSpaceId].includes(spaceIdOfMessage(message));
  expect(chat.shown().map(describe)).toEqual(record.filter(belongs).map(describe));
}

/** Whatever the count was, reading to the end clears it here and on the service. */
async function expectAllRead({ window, chat: { vm, list } }: Person): Promise<void> {
  const reader = await as(window.uid, window.currentSpaceId);
  list.scrollToEnd(false);
  await vm.markVisibleAsRead();
  const onService = await reader.conversation(vm.channel.channelID);
  expect([vm.unreadCount, window.badge(vm.channel), onService?.space_unread ?? onService?.unread]).toEqual([0, 0, 0]);
}

/** Reading a little, from the first unread message or an older one, neither invents unread messages nor loses any. */
async function expectSoundCount(person: Person): Promise<void> {
  const { window, peer } = person;
  const locateSeq = random.chance(0.5) ? someSeq(person) : 0;
  person.chat.close();
  await window.syncConversations();
  person.chat = await window.open(peer, locateSeq);
  const { vm } = person.chat;
  await vm.markVisibleAsRead();
  const after = (await recordOf(person, peer, vm.browseToMessageSeq + 1)).filter(({ message }) =>
    ['', window.currentSpaceId].includes(spaceIdOfMessage(message)),
  );
  const unseen = after.at(-1)?.send ? 0 : after.filter(({ send }) => !send).length;
  expect(vm.unreadCount).toBeLessThanOrEqual(vm.orgUnreadCount);
  expect(vm.unreadCount).toBeGreaterThanOrEqual(Math.min(unseen, vm.orgUnreadCount));
}

async function calmDownAndCompare(people: Person[], underWay: unknown[]): Promise<void> {
  isStormy = false;
  await Promise.all(underWay.splice(0));
  const compare = async () => {
    for (const { window } of people) window.im.connect();
    for (const { window } of people) window.bus.emit('vz:app-foreground');
    for (const person of people) await expectInStep(person);
  };
  await vi.waitFor(compare, { interval: 10, timeout: 10_000 });
}

it(`loses and doubles nothing in ${STEPS} random steps (ZUNO_SEED=${SEED})`, { timeout: 180_000 }, async () => {
  process.stdout.write(`random exchange: ZUNO_SEED=${SEED}\n`);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await service().appconfig({ revoke_second: 3600 });
  const ann = await arrive('ann', 'chen');
  const people = [ann, await arrive('ann', 'chen', ann.window), await arrive('chen', 'ann')];
  const underWay: unknown[] = [];

  for (let count = 1; count <= STEPS; count++) {
    isStormy = true;
    const person = random.pick(people) ?? ann;
    // The service refuses some steps, such as editing what somebody else wrote, and the bad line fails others.
    underWay.push(Promise.resolve(random.weighted(steps)?.(person)).catch(() => {}));
    await (random.chance(0.3) ? sleep(1) : setImmediate());
    // Nothing else happens in a window while it reloads.
    if (random.chance(0.01)) await reload(person);
    if (count % STEPS_BETWEEN_CHECKS !== 0) continue;
    await calmDownAndCompare(people, underWay);
    await expectSoundCount(person);
  }

  for (const person of people) {
    for (const channel of [DESIGN, person.peer]) {
      const own = person.written.filter(({ message }) => channel.isEqual(message.channel));
      const texts = new Set(own.map(({ text }) => text));
      const stored = (await recordOf(person, channel)).map(({ content }) => content.conversationDigest);
      expect(stored.filter((text) => texts.has(text))).toEqual([...texts]);

      if (channel === DESIGN) person.window.switchSpace(acme);
      await person.window.syncConversations();
      reopen(person, channel, 1);
      const { vm } = person.chat;
      await vi.waitUntil(() => !vm.loading);
      while (vm.pullupHasMore) await vm.pullupMessages();
      expect(vm.pulldownFinished).toBe(true);
      await calmDownAndCompare([person], []);
      await expectAllRead(person);
    }
  }
  expect(people.flatMap(({ written }) => written).length).toBeGreaterThan(STEPS / 5);
});
