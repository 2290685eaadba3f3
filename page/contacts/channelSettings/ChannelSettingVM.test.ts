// @vitest-environment node
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { infoOf, person, startFakeSession } from '@/chat/testing/fakeSession';
import { resetApp } from '@/framework/testing/testApp';
import { createChannelInfoRequest } from '@/im/sources/callbacks/channelInfoRequest';
import { ChannelSettingVM } from './ChannelSettingVM';

afterEach(() => {
  resetApp();
  vi.useRealTimers();
});

test('a failed first load says why, and a retry gets past the remembered failure', async () => {
  const { im, settle } = startFakeSession();
  // The id carries a space prefix, which is `s`, 32 characters and an underscore. The uid expected
  // at the end is the bare `bo`.
  const channel = person(`s${'a'.repeat(32)}_bo`);
  const fetchInfo = vi.fn(async () => infoOf(channel, { title: 'Bo' }));
  // Only the first call is refused; later ones get the information from the function above.
  fetchInfo.mockRejectedValueOnce({ status: 403, msg: 'Not now' });
  im.config.provider.channelInfoCallback = createChannelInfoRequest(fetchInfo, () => () => true);

  const vm = new ChannelSettingVM(channel);
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  await settle();
  expect(vm).toMatchObject({ channelInfo: undefined, loadFailure: 'Not now' });
  // The peer is built from the fetched information, so finding `Bo` among the subscribers shows
  // that the answer has reached the lists as well.
  await vm.retry();
  expect(vm).toMatchObject({ loadFailure: undefined, subscribers: [{ uid: 'bo', name: 'Bo' }] });
});
