/*
 * Checks what unread messages do to a chat and to the window's title. The first journey seeds a
 * conversation and looks at where it opens; the second has two windows of one browser context, of
 * which one reads a chat and the other must notice it without the service.
 */
import { getSpace } from '@service/domain/spaces';
import { createUser } from '@service/domain/users';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { log, open, start } from '../chat/steps';
import { test } from '../support/journey';
import { menu } from '../support/steps';
import { boAsksAnn, chatWith } from './steps';

test('a contact’s chat with 3 of 20 messages unread opens at the 17th', async ({ newProfile, service }) => {
  const { uid } = createUser(service.service, { uid: 'kim', name: 'Kim' });
  getSpace(service.service, SAMPLE_SPACES.acme).members.push({ uid, role: 0 });
  // Here after is both the number of notes already written and the count of extra lines in each.
  // The second call begins with Note 18, which is followed by 17 lines holding a dot.
  const write = (from: string, to: string, after: number, count: number) =>
    service.seedMessages({
      from,
      channel_id: to,
      channel_type: 1,
      count,
      // The unread ones fill more than the window, so that the end of the list is another place.
      payload: (number) => ({
        type: 1,
        content: `Note ${after + number}${'\n.'.repeat(after)}`,
        space_id: SAMPLE_SPACES.acme,
      }),
    });
  write('ann', 'kim', 0, 17);
  write('kim', 'ann', 17, 3);

  const page = await newProfile({ user: 'ann' });
  await page.goto('/contacts');
  await expect.poll(() => page.title()).toBe('(2) Contacts - 穗澜');
  await chatWith(page, 'Kim');

  await expect.poll(() => log(page).innerText()).toMatch(/Note 17\s+Above are historical messages\n.*Note 18/s);
  const marker = log(page).getByText('Above are historical messages', { exact: true });
  // Polled, as the list may still be scrolling. The marker has to rest in the upper part of the
  // window, not just exist somewhere in the list.
  await expect.poll(async () => (await marker.boundingBox())?.y).toSatisfy((top) => top > 56 && top < 300);
});

test('a chat that is read in another window leaves the title without word from the service', async ({
  newProfile,
  service,
}) => {
  await boAsksAnn(service, 2);
  const watching = await start(await newProfile({ user: 'ann' }));
  await menu(watching, 'Contacts').click();
  await expect.poll(() => watching.title()).toBe('(2) Contacts - 穗澜');

  const reading = await watching.context().newPage();
  // The request is answered inside the browser, so the service never learns that the chat was
  // read. The other window can then know it from this one alone.
  await reading.route('**/conversation/clearUnread', (route) => route.fulfill({ json: {} }));
  await open(await start(reading), 'Bo Berg');

  // Bo wrote two messages, yet reading them takes one off the number.
  await expect.poll(() => watching.title()).toBe('(1) Contacts - 穗澜');
  expect(await service.requests('conversation/clearUnread')).toEqual([]);
});
