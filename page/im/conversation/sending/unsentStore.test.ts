// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, onTestFinished, vi } from 'vitest';
import { PlainTextContent, UploadContent } from '@/imClient/contents';
import { MessageReasonCode } from '@/imClient/frames';
import { Channel, MessageStatus } from '@/imClient/records';
import { type LiveWindow, startLiveWindow } from '../testing/liveWindow';
import { UnsentStore } from './unsentStore';

const { acme, blueLab } = SAMPLE_SPACES;
class Picture extends UploadContent {
  override get contentType() {
    return 2;
  }

  override encodeJSON() {
    return { url: this.remoteUrl };
  }
}

const CHEN = new Channel('chen', 1);
const { service, as } = serveSampleData();

async function startPage(before?: { window: LiveWindow; store: UnsentStore }, spaceId: string = acme) {
  before?.store.stop();
  const window = await startLiveWindow(service(), 'ann', { spaceId, connect: false, windowOf: before?.window });
  const store = new UnsentStore(window, { storage: window.localStorage });
  onTestFinished(() => store.stop());
  await store.start();
  const stored = () => {
    store.flush();
    return window.localStorage.keys().filter((key) => key.startsWith('zuno.unsent'));
  };
  return { window, store, stored };
}

const received = async () => (await (await as('chen')).history('ann', 1)).slice(-3);

it('sends after a reload what waited, once and in order, under its own number and space', async () => {
  const first = await startPage();
  const write = vi.spyOn(first.window.localStorage, 'setItem');
  const chat = await first.window.open(CHEN);
  const sent = [await chat.say('one'), await chat.say('two'), await chat.say('three')];
  await vi.waitFor(() => expect(write).toHaveBeenCalledOnce());

  const second = await startPage(first);
  expect((await second.window.open(CHEN)).shown().at(-1)).toMatchObject({ status: MessageStatus.waiting });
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
  const sent = [await chatManager.send(file, CHEN), await chatManager.send(new PlainTextContent('caption'), CHEN)];
  await vi.waitFor(() => expect(file.isStored).toBe(true));

  // Also the page after the next one knows it.
  const { window, stored } = await startPage(await startPage(first));
  await window.connect();
  await vi.waitFor(() => expect(stored()).toEqual([]));
  expect((await received()).slice(-2)).toMatchObject(sent.map(({ clientMsgNo }) => ({ client_msg_no: clientMsgNo })));
});

it('brings an old one back as failed, and forgets it when it is sent again or deleted', async () => {
  const first = await startPage();
  const chat = await first.window.open(CHEN);
  await chat.say('resent');
  await chat.say('deleted');
  vi.setSystemTime(Date.now() + 601_000);

  const { window, stored } = await startPage(first);
  await window.connect();
  const { vm, shown } = await window.open(CHEN);
  const [resent, deleted] = shown().slice(-2);
  if (!resent || !deleted) throw new Error('Nothing came back');
  expect([resent, deleted]).toMatchObject(
    Array(2).fill({ status: MessageStatus.failed, reasonCode: MessageReasonCode.reasonUnknown }),
  );
  await vm.resendMessage(resent.message);
  vm.deleteMessagesFromLocal([deleted.message]);
  await vi.waitFor(() => expect(stored()).toEqual([]));
  const texts = (await received()).map(({ payload }) => payload?.content);
  expect(texts.filter((text) => text === 'resent' || text === 'deleted')).toEqual(['resent']);
});

it('leaves them alone for another user, and leaves nothing after a sign-out', async () => {
  const first = await startPage();
  await (await first.window.open(CHEN)).say('private');
  expect(first.stored()).toHaveLength(1);

  const bo = await startLiveWindow(service(), 'bo', { connect: false });
  const others = new UnsentStore(bo, { storage: first.window.localStorage });
  await others.start();
  others.erase();
  expect([bo.im.chatManager.sendingClientSeqs.size, first.stored().length]).toEqual([0, 1]);

  // A window that stays open after a sign-out in another one still has its own.
  const beside = new UnsentStore(first.window, { storage: first.window.localStorage });
  beside.erase();
  expect(first.stored()).toHaveLength(1);
  first.store.erase();
  expect(first.stored()).toEqual([]);
});
