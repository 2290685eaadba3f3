/*
 * Checks how the preview panel works with the rest of the chat: the file list behind its title,
 * replies, recalled messages and search hits. Each test puts its files or settings into the
 * service first, then opens a page and acts inside the panel. Outcomes are read from the panel,
 * from the requests the service received, or from its message store.
 */
import { getGroup } from '@service/domain/groups';
import { groupRoom } from '@service/domain/rooms';
import { expect } from 'vitest';
import { field, send } from '../chat/steps';
import { replyBar } from '../composer/steps';
import { chooseTab, hits, keywordField, openSearchIn } from '../search/channelSteps';
import { test } from '../support/journey';
import { hasFocus } from '../threads/steps';
import { control, openFile, openReference, postFile, preview, sourceOf } from './steps';

test('the header leads to all files of the chat, page by page, and answers the one shown', async ({
  newProfile,
  service,
}) => {
  const page = await openReference(await newProfile({ user: 'ann' }));
  // 35 files are more than one page of 30, so the list has to ask for a second page. Each post is
  // awaited, which keeps the files in order.
  for (let number = 1; number <= 35; number++) await postFile(service, `leaf-${number}.txt`, `Leaf ${number}`);
  await openFile(page, 'leaf-35.txt');
  const files = preview(page).getByRole('list', { name: 'Files in chat' });
  const name = preview(page).getByRole('heading', { level: 2 }).getByRole('button');

  await name.hover();
  await files.getByRole('button', { name: 'leaf-34.txt' }).click();
  await sourceOf(page).getByText('Leaf 34').waitFor();
  // The list came up on hover before; from here on it is opened by a click.
  await name.click();
  await expect.poll(() => files.getByRole('listitem').count()).toBe(30);
  await files.getByRole('listitem').last().scrollIntoViewIfNeeded();
  await preview(page).getByText('No more files').waitFor();
  // The match ignores extra fields but not extra entries, so a third request, or page 1 asked for
  // twice, fails here.
  const requests = await service.requests('message/channel/files');
  expect(requests.map(({ body }) => body)).toMatchObject([{ page: 1, limit: 30 }, { page: 2 }]);

  await files.getByRole('button', { name: 'route.ts' }).click();
  await sourceOf(page).locator('.hljs-keyword').first().waitFor();
  await control(page, 'Reply').click();
  await replyBar(page).waitFor();
  await send(page, 'Neat');
  // A function rather than a value, so that each poll reads the newest message of the room again.
  const quoted = () =>
    service.service.store.messages.room(groupRoom(getGroup(service.service, 'reference')).key).messages.at(-1)?.payload;
  await expect.poll(quoted).toMatchObject({ content: 'Neat', reply: { payload: { name: 'route.ts' } } });

  // A preview that covers the composer makes way for the reply.
  await page.setViewportSize({ width: 800, height: 800 });
  // Waiting for Back makes sure that the narrow layout is in place before Reply is clicked.
  await control(page, 'Back').waitFor();
  await control(page, 'Reply').click();
  await preview(page).waitFor({ state: 'hidden' });
  await expect.poll(() => hasFocus(field(page))).toBe(true);
});

test('a recalled file leaves the list of files, and ends its preview', async ({ newProfile, service }) => {
  const page = await openReference(await newProfile({ user: 'ann' }));
  const [listed, shown] = [await postFile(service, 'listed.txt', 'A'), await postFile(service, 'shown.txt', 'B')];
  const bo = await service.signIn('bo');
  const recall = ({ message_id }: typeof shown) =>
    service.call(bo, 'POST', `message/revoke?channel_id=reference&channel_type=2&message_id=${message_id}`);
  await openFile(page, 'shown.txt');
  await preview(page).getByRole('heading', { level: 2 }).getByRole('button').click();
  const entry = preview(page).getByRole('list', { name: 'Files in chat' }).getByRole('button', { name: 'listed.txt' });
  await entry.waitFor();

  await recall(listed);
  await entry.waitFor({ state: 'detached' });
  // Recalling a file that is merely listed must leave the panel open; only recalling the shown
  // one, below, closes it.
  expect(await preview(page).count()).toBe(1);
  await recall(shown);
  await preview(page).waitFor({ state: 'detached' });
});

test('a hit of a search shows in the search’s place, and closing it brings the search back', async ({
  newProfile,
  service,
}) => {
  await service.appconfig({ messages_search_on: 1 });
  const page = await openSearchIn(await newProfile({ user: 'ann' }), 'Design');
  await chooseTab(page, 'Files');
  await keywordField(page).fill('tokens');
  await hits(page).locator('mark').first().waitFor();
  await hits(page).getByRole('button', { name: 'tokens.json' }).first().click();
  await sourceOf(page).getByText('"#2f5560"').waitFor();
  // count() does not wait, so this holds only because the file's text has been awaited above.
  expect(await control(page, 'Open in new window').count()).toBe(0);

  await control(page, 'Close').click();
  expect([await keywordField(page).inputValue(), await hits(page).count()]).toEqual(['tokens', 1]);
});
