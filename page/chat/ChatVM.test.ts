import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { Channel } from '@/imClient/records';
import { ChatVM } from './ChatVM';
import { getCurrentImConversationStore } from './store/conversationStore';

afterEach(resetApp);

test('the search of everything makes way for a chat that a notification opens', () => {
  const vm = new ChatVM();
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  vm.setShowGlobalSearch(true);
  ZERuv.endpoints.showConversation(new Channel('bo', 1));
  expect(vm.showGlobalSearch).toBe(false);
});

test('the lists follow the first change at once, and what comes meanwhile with the next frame', async () => {
  const vm = new ChatVM();
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  const drawn = vi.fn();
  vm.lists.addListener(drawn);
  const change = () => getCurrentImConversationStore().publish('data');
  change();
  change();
  await Promise.resolve();
  expect(drawn).toHaveBeenCalledTimes(1);
  change();
  change();
  await Promise.resolve();
  expect(drawn).toHaveBeenCalledTimes(1);
  await vi.waitFor(() => expect(drawn).toHaveBeenCalledTimes(2));
});
