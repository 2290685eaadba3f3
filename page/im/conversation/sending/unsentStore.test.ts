// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { systemClock } from '@/imClient/clock';
import { PlainTextContent, UploadContent } from '@/imClient/contents';
import { MessageReasonCode } from '@/imClient/frames';
import { Channel, type Message, MessageStatus } from '@/imClient/records';
import { wait } from '../../services/wait';
import { Locks } from '../../testing/exchange/Browser';
import { type LiveWindow, startLiveWindow } from '../testing/liveWindow';
import { shownTextOf } from '../testing/mountConversation';
import { UnsentStore } from './unsentStore';

const { acme, blueLab } = SAMPLE_SPACES;
/**
 * The least that an upload needs to be sent. The address is read when the content is encoded, so
 * it is in the payload only if the upload has finished by then.
 */
class Picture extends UploadContent {
  override get contentType() {
    return 2;
  }

  override encodeJSON() {
    return { url: this.remoteUrl };
  }
}

type Surroundings = ConstructorParameters<typeof UnsentStore>[1];

const CHEN = new Channel('chen', 1);
const { service, as } = serveSampleData();

/**
 * Plays a reload: the old page's store stops before a new window with the same browser storage
 * starts one. Without `before` it is the first page of a browser.
 */
async function startPage(before?: { window: LiveWindow; store: UnsentStore }, spaceId: string = acme) {
  before?.store.stop();
  return openWindow(before?.window, { spaceId });
}

async function openWindow(
  windowOf?: LiveWindow,
  { spaceId = acme, ...browser }: Surroundings & { spaceId?: string } = {},
) {
  // The window starts offline, so that what is written stays unsent until a test connects it.
  const window = await startLiveWindow(service(), 'ann', { spaceId, connect: false, windowOf });
  const store = new UnsentStore(window, { storage: window.localStorage, ...browser });
  onTestFinished(() => store.stop());
  store.start();
  // Writes out what is pending before it looks, since the store delays its writes. The keys would
  // otherwise show an older state.
  const stored = () => {
    store.flush();
    return window.localStorage.keys().filter((key) => key.startsWith('zuno.unsent'));
  };
  return { window, store, stored };
}

/**
 * Reads the other person's side of the chat from the service, so it proves what was delivered and
 * not just what the sender's list shows. It answers three messages at most.
 */
const received = async () => (await (await as('chen')).history('ann', 1)).slice(-3);

it('sends after a reload what waited, once and in order, under its own number and space', async () => {
  const first = await startPage();
  const write = vi.spyOn(first.window.localStorage, 'setItem');
  const chat = await first.window.open(CHEN);
  const sent = [await chat.say('one'), await chat.say('two')];
  // The clock is set right.
  vi.setSystemTime(Date.now() - 3 * 3_600_000);
  // The clock now stands three hours before the first two messages. Sorting by time alone would
  // put this one first, but it has to arrive last. All three are expected to share a single write.
  sent.push(await chat.say('three'));
  await vi.waitFor(() => expect(write).toHaveBeenCalledOnce());

  const second = await startPage(first);
  expect((await second.window.open(CHEN)).shown().at(-1)).toMatchObject({ status: MessageStatus.waiting });
  // The last page is in another space, yet the messages must still name the one they were written
  // in. The page before it never connected, so it has to hand on what it took over.
  const third = await startPage(second, blueLab);
  await third.window.connect();
  await vi.waitFor(() => expect(third.stored()).toEqual([]));
  expect(await received()).toMatchObject(
    sent.map(({ clientMsgNo, content }) => ({
      client_msg_no: clientMsgNo,
      payload: { content: content.conversationDigest, space_id: acme },
    })),
  );
});

it('sends a file that is on the service by now in the place that it had', async () => {
  const first = await startPage();
  const { chatManager } = first.window.im;
  const file = Object.assign(new Picture(), { file: new File(['a'], 'a.png') });
  // The caption is sent while the picture may still be uploading. It must not overtake the
  // picture, neither now nor after the reloads.
  const sent = [await chatManager.send(file, CHEN), await chatManager.send(new PlainTextContent('caption'), CHEN)];
  await vi.waitFor(() => expect(file.isStored).toBe(true));

  // Also the page after the next one knows it.
  const { window, stored } = await startPage(await startPage(first));
  await window.connect();
  await vi.waitFor(() => expect(stored()).toEqual([]));
  expect((await received()).slice(-2)).toMatchObject(sent.map(({ clientMsgNo }) => ({ client_msg_no: clientMsgNo })));
});

it('names what an answer quotes, though neither had got out', async () => {
  const first = await startPage();
  const { chatManager } = first.window.im;
  const quoted = await chatManager.send(new PlainTextContent('when?'), CHEN);
  const { messageID, messageSeq, clientMsgNo } = quoted;
  // The server has not given the quoted message an id yet, so its client number is the only usable
  // link. The real id can be filled in once the question is stored, and the last check compares
  // the two.
  const reply = { messageID, messageSeq, clientMsgNo, fromUID: 'ann', fromName: 'Ann', content: quoted.content };
  await chatManager.send(Object.assign(new PlainTextContent('at nine'), { reply }), CHEN);

  const { window, stored } = await startPage(await startPage(first));
  await window.connect();
  await vi.waitFor(() => expect(stored()).toEqual([]));
  const [question, answer] = (await received()).slice(-2);
  expect(answer?.payload).toMatchObject({ content: 'at nine', reply: { message_id: question?.message_idstr } });
});

it('sends what several closed windows have left in the order of writing', async () => {
  const last = await startPage();
  const pages = await Promise.all(Array.from({ length: 5 }, () => openWindow(last.window)));
  const sent: Message[] = [];
  for (const { window } of pages) {
    // Ten milliseconds between the messages give each a time of its own, by which the order across
    // the windows can be told.
    vi.setSystemTime(Date.now() + 10);
    sent.push(await (await window.open(CHEN)).say('one of five'));
  }
  for (const { store } of [...pages, last]) store.stop();

  await last.window.connect();
  const request = new Locks().requestFor({});
  // The first lock comes after 0 ms, the second after 20, the third after 40. A store that sent
  // each window's messages as soon as it had their lock would send them in the order of the locks,
  // not of writing.
  let requests = 0;
  // A browser grants them one by one, and names its values in an order of its own.
  const grant = (...lock: Parameters<typeof request>) =>
    wait(systemClock, 20 * requests++).then(() => request(...lock));
  const { localStorage } = last.window;
  // Inherits everything from the real storage and only turns the order of its keys around.
  const storage = Object.assign(Object.create(localStorage), { keys: () => localStorage.keys().reverse() });
  const store = new UnsentStore(last.window, { storage, locks: { request: grant } });
  onTestFinished(() => store.stop());
  store.start();
  await vi.waitFor(() => expect(last.stored()).toEqual([]));
  const history = await (await as('chen')).history('ann', 1);
  expect(history.slice(-5)).toMatchObject(sent.map(({ clientMsgNo }) => ({ client_msg_no: clientMsgNo })));
});

it('brings an old one back as failed, and forgets it when it is sent again or deleted', async () => {
  const first = await startPage();
  const chat = await first.window.open(CHEN);
  await chat.say('resent');
  await chat.say('deleted');
  first.window.im.conversationManager.removeConversation(CHEN);
  // Just over ten minutes later the messages are too old to go out unasked, so they come back as
  // failed and leave the choice to the user.
  vi.setSystemTime(Date.now() + 601_000);

  const { window, stored } = await startPage(first);
  await window.connect();
  const { vm, shown } = await window.open(CHEN);
  const [resent, deleted] = shown().slice(-2);
  if (!resent || !deleted) throw new Error('Nothing came back');
  expect([resent, deleted]).toMatchObject(
    Array(2).fill({ status: MessageStatus.failed, reasonCode: MessageReasonCode.reasonUnknown }),
  );
  // Its chat stays hidden.
  expect(window.im.conversationManager.isRemoved(resent.message)).toBe(true);
  await vm.resendMessage(resent.message);
  vm.deleteMessagesFromLocal([deleted.message]);
  await vi.waitFor(() => expect(stored()).toEqual([]));
  const texts = (await received()).map(({ payload }) => payload?.content);
  // The history may end with older messages too, hence the filter. One "resent" and no "deleted"
  // shows that the first went out once and the second not at all.
  expect(texts.filter((text) => text === 'resent' || text === 'deleted')).toEqual(['resent']);
});

it('leaves them alone for another user, and leaves nothing after a sign-out', async () => {
  const first = await startPage();
  await (await first.window.open(CHEN)).say('private');
  expect(first.stored()).toHaveLength(1);

  const bo = await startLiveWindow(service(), 'bo', { connect: false });
  const others = new UnsentStore(bo, { storage: first.window.localStorage });
  others.start();
  // Another user's store works on the same browser storage. It must neither take over Ann's
  // message nor erase it.
  others.erase();
  expect([bo.im.chatManager.sendingClientSeqs.size, first.stored().length]).toEqual([0, 1]);

  // A window that stays open after a sign-out in another one still has its own.
  const beside = new UnsentStore(first.window, { storage: first.window.localStorage });
  // This store has the same user but has written nothing itself. Erasing covers only what a store
  // owns, so the message goes when the store that wrote it erases.
  beside.erase();
  expect(first.stored()).toHaveLength(1);
  first.store.erase();
  expect(first.stored()).toEqual([]);
});

describe('beside another window', () => {
  /** Two windows of a browser with locks, and the chat that is open in the second. */
  async function openTwo() {
    // Both windows share one set of locks, but each requests through a function of its own, so
    // that a lock held by one is seen as taken by the other. Their events are kept apart as well.
    const locks = new Locks();
    const surroundings = (events = new EventTarget()) => ({ locks: { request: locks.requestFor({}) }, events });
    const [ofFirst, ofSecond] = [new EventTarget(), new EventTarget()];
    const first = await openWindow(undefined, surroundings(ofFirst));
    const second = await openWindow(first.window, surroundings(ofSecond));
    const chat = await second.window.open(CHEN);
    return {
      first,
      second,
      chat,
      surroundings,
      written: () => chat.shown().flatMap((message) => (message.messageSeq > 0 ? [] : shownTextOf(message))),
      // Tells the second window about each key of the first by hand, and then ends the first. A
      // closed one stops its store, while a frozen one only hears `pagehide` and is never stopped
      // here.
      closeFirst(how = 'closed') {
        for (const key of first.stored()) {
          ofSecond.dispatchEvent(Object.assign(new Event('storage'), { key, newValue: '[]' }));
        }
        if (how === 'closed') first.store.stop();
        else ofFirst.dispatchEvent(new Event('pagehide'));
      },
    };
  }

  // Also runs when a test fails halfway, so that its fake timers don't hold up the next one.
  afterEach(() => void vi.useRealTimers());

  it.each(['closed', 'frozen'])('goes on with what a %s one has left, in the order of writing', async (how) => {
    const { first, second, chat, written, closeFirst } = await openTwo();
    const closing = await first.window.open(CHEN);
    const sent: Message[] = [];
    // The first window writes texts 0 and 2, the second 1 and 3, so what is taken over has to be
    // sorted in between and can't just be added at the end.
    for (const [place, { say }] of [closing, chat, closing, chat].entries()) {
      vi.setSystemTime(Date.now() + 10);
      sent.push(await say(`text ${place}`));
    }
    vi.useFakeTimers();
    closeFirst(how);
    // After 7.9 seconds the second window still shows only its own two, and at 8.1 it has all
    // four. The pause leaves a window that is merely reloading time to claim its messages.
    await vi.advanceTimersByTimeAsync(7900);
    expect(written()).toEqual(['text 1', 'text 3']);
    await vi.advanceTimersByTimeAsync(200);
    expect(written()).toEqual(['text 0', 'text 1', 'text 2', 'text 3']);
    // Text 2 was taken over last but written before text 3, so it must not become the
    // conversation's last message.
    expect(chat.vm.currentConversation?.lastMessage?.clientMsgNo).toBe(sent[3]?.clientMsgNo);
    vi.useRealTimers();

    await second.window.connect();
    await vi.waitFor(() => expect(second.stored()).toEqual([]));
    const history = await (await as('chen')).history('ann', 1);
    expect(history.slice(-4)).toMatchObject(sent.map(({ clientMsgNo }) => ({ client_msg_no: clientMsgNo })));
  });

  it('passes over what the service has brought it already', async () => {
    const { first, second, closeFirst } = await openTwo();
    await (await first.window.open(CHEN)).say('sent, and closed before the answer');
    const [record] = JSON.parse(first.window.localStorage.getItem(first.stored()[0] ?? '') ?? '');
    await second.window.connect();
    const heard = new Promise((resolve) => second.window.im.chatManager.addMessageListener(resolve));
    // A further window of the same user sends the stored record under its original client number.
    // The second window thus hears of the message from the service while the record still lies in
    // storage.
    const { im } = await startLiveWindow(service(), 'ann', { windowOf: first.window });
    im.chatManager.restore(record, 'ann');
    await heard;

    const restore = vi.spyOn(second.window.im.chatManager, 'restore');
    vi.useFakeTimers();
    closeFirst();
    // Nine seconds are more than the pause before a takeover. The record must be cleared away by
    // then without having been restored, as that would bring the message a second time.
    await vi.advanceTimersByTimeAsync(9000);
    expect(restore).not.toHaveBeenCalled();
    expect(second.window.localStorage.keys()).toEqual([]);
  });

  it('leaves them to the first one if that is only loaded anew', async () => {
    const { first, surroundings, written, closeFirst } = await openTwo();
    await (await first.window.open(CHEN)).say('mine');
    const loading = await startLiveWindow(service(), 'ann', { connect: false, windowOf: first.window });
    const store = new UnsentStore(loading, { storage: loading.localStorage, ...surroundings() });
    onTestFinished(() => store.stop());

    vi.useFakeTimers();
    closeFirst();
    // The reloaded page starts after 7 seconds, within the pause. It has claimed the message when
    // the second window's time is up, so that one shows nothing even 10 seconds later.
    await vi.advanceTimersByTimeAsync(7000);
    store.start();
    await vi.advanceTimersByTimeAsync(10_000);
    expect([loading.im.chatManager.sendingClientSeqs.size, written()]).toEqual([1, []]);
  });
});
