// @vitest-environment node
import { serveSampleData } from '@service/testing/sampleService';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { resetApp } from '@/framework/testing/testApp';
import { Channel } from '@/imClient/records';
import { DataSourceModule } from '../sources/DataSourceModule';
import { ConversationVM } from './ConversationVM';
import { mountConversation } from './testing/mountConversation';

const { service } = serveSampleData();
afterEach(() => resetApp());

it("works with the page's own services when it is given none", async () => {
  await signInAgainst(service(), 'bo');
  new DataSourceModule().init();
  const onDelete = vi.fn();
  ZERuv.shared.addMessageDeleteListener(onDelete);
  // The empty options bring no services, so the view has to work with those that the page
  // provides.
  const { vm, seqs, say, close } = mountConversation(new Channel('design', 2), 0, {});
  onTestFinished(close);
  await vm.ensureSubscribersLoaded();
  await expect.poll(() => [seqs().length, vm.subscribers.length]).toEqual([30, 4]);

  const unsent = await say('while offline');
  // The queue is static, shared by the views, and keyed by channel type and id, which makes
  // `2@design` for this group.
  expect(ConversationVM.sendQueue.get('2@design')).toMatchObject([{ message: unsent }]);
  await vm.deleteMessagesFromLocal([unsent]);
  // The listener's second argument is the last message that remains. With the unsent one gone,
  // that is 130, the newest stored message.
  expect([ConversationVM.sendQueue.size, onDelete.mock.calls[0]?.[1].messageSeq]).toEqual([0, 130]);
});
