/*
 * Checks two promises of ChatVM against the app's real stores: a removed chat loses its temporary
 * row, and store changes are bundled into few drawings. Each test mounts the view model by hand,
 * because its subscriptions begin in didMount, and unmounts it when done.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { resetApp } from '@/framework/testing/testApp';
import { Channel } from '@/imClient/records';
import { ChatVM } from './ChatVM';
import { getCurrentImConversationStore } from './store/conversationStore';

afterEach(resetApp);

test('a chat that is left goes from the list, also when it had no conversation yet', () => {
  const vm = new ChatVM();
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  const hidden = new Channel('lab', 2);
  ZERuv.endpoints.showConversation(hidden);
  expect(vm.recent).toHaveLength(1);
  currentImRuntime().conversationManager.removeConversation(hidden);
  expect(vm.recent).toEqual([]);
});

test('the lists follow the first change at once, and what comes meanwhile with the next frame', async () => {
  const vm = new ChatVM();
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  const drawn = vi.fn();
  // Added after didMount, whose own drawing would otherwise be counted.
  vm.lists.addListener(drawn);
  const change = () => getCurrentImConversationStore().publish('data');
  change();
  change();
  await Promise.resolve();
  expect(drawn).toHaveBeenCalledTimes(1);
  // A frame is now pending, so these two changes wait for it and share the second drawing.
  change();
  change();
  await Promise.resolve();
  expect(drawn).toHaveBeenCalledTimes(1);
  await vi.waitFor(() => expect(drawn).toHaveBeenCalledTimes(2));
});
