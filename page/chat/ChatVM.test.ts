import { afterEach, expect, onTestFinished, test } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { Channel } from '@/imClient/records';
import { ChatVM } from './ChatVM';

afterEach(resetApp);

test('the search of everything makes way for a chat that a notification opens', () => {
  const vm = new ChatVM();
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  vm.setShowGlobalSearch(true);
  ZERuv.endpoints.showConversation(new Channel('bo', 1));
  expect(vm.showGlobalSearch).toBe(false);
});
