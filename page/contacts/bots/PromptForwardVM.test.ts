/*
 * Drives a bot list through a change of space and then a refused send. One load for the space
 * `old` is held back, the load for `new` overtakes it, and the late answer is released only
 * afterwards. The bot that is finally sent to shows which answer was kept.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { PromptForwardVM } from './PromptForwardVM';

afterEach(() => resetApp());

it('offers no bot of the space before, and opens no chat when the send fails', async () => {
  signInApp({ uid: 'ann', token: 't', spaceId: 'old' });
  let answerOld = (_bots: unknown) => {};
  const get = vi.spyOn(ZERuv.apiClient, 'get').mockResolvedValueOnce([{ uid: 'old bot' }]);
  const send = vi.fn().mockResolvedValue({ failedTargets: 1 });
  const vm = new PromptForwardVM(undefined, send);
  vm.didMount();
  await vi.waitUntil(() => vm.selected, { interval: 1 });

  get.mockReturnValueOnce(new Promise((resolve) => (answerOld = resolve)));
  const slow = vm.load();
  // `fetchBots` drops the entry without a uid, so `new bot` becomes the first of the list and thus
  // the selected one.
  get.mockResolvedValueOnce([{ name: 'No uid' }, { uid: 'new bot' }]);
  applyImSpaceContext({ space_id: 'new', name: '' });
  expect(vm.selected).toBeUndefined();
  await vi.waitUntil(() => vm.selected, { interval: 1 });
  // Were this overtaken answer still taken, `selected` would fall back to `old bot` and the send
  // below would go there.
  answerOld([{ uid: 'old bot' }]);
  await slow;

  const told = noteToldFailures();
  const opened = vi.spyOn(ZERuv.endpoints, 'showConversation');
  expect(await vm.forward('Install')).toBeUndefined();
  expect(send).toHaveBeenCalledWith([expect.objectContaining({ channelID: 'new bot' })], 'Install', { spaceId: 'new' });
  expect([told.length, opened.mock.calls.length, vm.forwarding]).toEqual([1, 0, false]);
});
