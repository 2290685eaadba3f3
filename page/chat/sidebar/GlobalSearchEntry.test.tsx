import { act, render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { UserService } from '@/contacts/profile/userService';
import { ZERuv } from '@/framework/app/ZERuv';
import type { GlobalSearchParam } from '@/framework/registry/slots';
import { resetApp } from '@/framework/testing/testApp';
import type { ServerUser } from '@/im/convert/serverRecords';
import { Channel } from '@/imClient/records';
import { GlobalSearchEntry } from './GlobalSearchEntry';

afterEach(() => {
  vi.restoreAllMocks();
  resetApp();
});

test('a person whose profile comes late opens only if nothing else was chosen and the search is still open', async () => {
  const answers: ((user: ServerUser) => void)[] = [];
  vi.spyOn(UserService, 'getUserProfile').mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const showConversation = vi.spyOn(ZERuv.endpoints, 'showConversation').mockImplementation(() => {});
  let search: GlobalSearchParam = {};
  ZERuv.endpoints.registerGlobalSearch('test', (param) => {
    search = param;
    return null;
  });
  const choose = (uid: string) => search.onClick?.({ channel_id: uid, channel_type: 1, channel_name: uid }, 'contacts');
  const answer = (place: number) => act(async () => answers[place]?.({ uid: '', name: '', follow: 1 }));
  const view = render(<GlobalSearchEntry open onOpenChange={() => {}} />);

  choose('bo');
  choose('chen');
  await answer(0);
  await answer(1);
  choose('dee');
  view.rerender(<GlobalSearchEntry open={false} onOpenChange={() => {}} />);
  await answer(2);
  expect(showConversation.mock.calls.map(([{ channelID }]) => channelID)).toEqual(['chen']);
});

test.each([0, 7])('it makes way for a chat that a notification opens, with the message %i', (initLocateMessageSeq) => {
  const onOpenChange = vi.fn();
  render(<GlobalSearchEntry open onOpenChange={onOpenChange} />);
  act(() => ZERuv.endpoints.showConversation(new Channel('bo', 1), { initLocateMessageSeq }));
  expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(false);
});
