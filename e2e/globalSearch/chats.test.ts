/*
 * Searches from the global dialog and checks both what its tabs show and which requests reached
 * the service. Most steps follow one pattern: fill the keyword, poll until the list or the request
 * log settles, then act on a hit. Failures are set with `times: 1`, so one matching request fails
 * and the retry after it succeeds. That makes it important that earlier requests are through
 * before a fault is set. The later tests follow hits into the chat, check who may find what, and
 * run the file search with message search switched off.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { conversations, message, row, send, start } from '../chat/steps';
import { chooseTab, scrollToEnd, searchesOf } from '../search/channelSteps';
import { namesIn as chatsIn, newcomer, startFollowing } from '../sidebar/steps';
import { test } from '../support/journey';
import { button, press, shows } from '../support/steps';
import { dialog, keywordField, namesIn, openSearch, panel, rowsOf, segment } from './steps';

const FAILED = 'Search failed. Please try again later.';
const HITS = 'messages/_search_global_messages';

test('the All tab shows the first hits of every kind, and each kind fails by itself', async ({
  newProfile,
  service,
}) => {
  const page = await openSearch(await newProfile({ user: 'ann' }));
  await shows(page, 'Enter a keyword to search');
  // Opening the dialog already sends a search with an empty keyword, although the panel still asks
  // for one.
  await expect.poll(() => searchesOf(service, 'search/global')).toMatchObject([{ keyword: '', page: 1, limit: 20 }]);
  expect(await searchesOf(service)).toEqual([]);

  await page.keyboard.type('climb');
  await expect.poll(() => namesIn(segment(page, 'Chat'))).toEqual(['Design', '陈晨', 'Release notes']);

  // Only the file search fails; the other kinds must still answer for the same keyword.
  await service.fault({ path: 'messages/_search_global_files', status: 500, times: 1 });
  await keywordField(page).fill('sign-ups');
  await segment(page, 'Files').getByText(FAILED).waitFor();
  // Counting alerts makes sense only when no part is loading any more, as a late failure would
  // otherwise be missed.
  await expect.poll(() => panel(page).locator('[aria-busy=true]').count()).toBe(0);
  expect(await dialog(page).getByRole('alert').count()).toBe(1);
  // The path is the common start of several message searches, so a rise by exactly one means that
  // Retry repeats the failed search and none of its siblings.
  const before = (await service.requests('messages/_search')).length;
  await press(page, 'Retry');
  await expect.poll(() => namesIn(segment(page, 'Files'))).toEqual(['sign-ups.csv']);
  expect((await service.requests('messages/_search')).length).toBe(before + 1);

  await keywordField(page).fill('help');
  await segment(page, 'Contacts').getByRole('button', { name: 'Helper' }).click();
  await page.getByText('Counts the words of whatever you write.').waitFor();
  // This Escape may close only the contact's card: the search dialog has to survive it for "Clear
  // search" to be pressed. The second Escape closes the dialog and gives the focus back to the
  // button that opened it.
  await page.keyboard.press('Escape');
  await press(page, 'Clear search');
  await shows(page, 'Enter a keyword to search');
  await page.keyboard.press('Escape');
  await button(page, 'Search').and(page.locator(':focus')).waitFor();
});

test('the Chat tab lists the hits by conversation, and keeps the first ones when the rest fail', async ({
  newProfile,
  service,
}) => {
  const page = await openSearch(await newProfile({ user: 'ann' }));
  await keywordField(page).fill('climb');
  await segment(page, 'Chat').getByRole('button', { name: 'Release notes' }).click();
  await panel(page)
    .getByRole('button', { name: 'Launch Release notes' })
    .and(page.locator('[aria-current=true]'))
    .waitFor();
  // Waits for the first request, so that the fault set next is spent on the one for Design.
  await expect.poll(() => searchesOf(service, HITS)).toHaveLength(1);

  await service.fault({ path: HITS, status: 500, times: 1 });
  await press(page, 'Design 5 related messages');
  await shows(page, FAILED);
  // Three of the five hits were there before the failed request and stay listed beside the error.
  expect(await rowsOf(page, 'Messages').count()).toBe(3);
  // The request for the rest is narrowed to the chosen conversation.
  expect((await searchesOf(service, HITS)).at(-1)).toMatchObject({
    filters: { channel_ids: [{ channel_id: 'design', channel_type: 2 }] },
  });

  await press(page, 'Retry');
  const question = 'Do we need difficulty if we show the climb?';
  await rowsOf(page, 'Messages').filter({ hasText: question }).getByRole('button', { name: 'Locate in chat' }).click();
  await dialog(page).waitFor({ state: 'detached' });
  await message(page, question).waitFor();
});

test('a failure shows on the tabs that it concerns, never as an empty result, and can be retried', async ({
  newProfile,
  service,
}) => {
  const page = await openSearch(await newProfile({ user: 'ann' }));
  await chooseTab(page, 'Contacts');
  // The list without a keyword has to be in before the faults are set, or its requests could use
  // them up.
  await panel(page).getByText('Helper').waitFor();
  for (const path of ['search/global', 'messages/_search_global_groups'])
    await service.fault({ path, status: 500, times: 1 });
  await keywordField(page).fill('berg');
  await shows(page, FAILED);

  await chooseTab(page, 'Chat');
  await panel(page).getByText(FAILED).waitFor();
  // Two searches were set to fail, yet the tab reports it once.
  expect(await dialog(page).getByRole('alert').count()).toBe(1);
  // A failed search says nothing about whether there are hits, so the empty text would mislead.
  expect(await panel(page).getByText('No matching results').count()).toBe(0);

  await chooseTab(page, 'Contacts');
  await press(page, 'Retry');
  await expect.poll(() => namesIn(panel(page))).toEqual(['Bo Berg']);
  // After Retry the focus stands in the keyword field again, so typing can go on.
  await keywordField(page).and(page.locator(':focus')).waitFor();
});

test('a message that was located before is shown again, wherever the chat has been scrolled', async ({
  newProfile,
  service,
}) => {
  const launch = { from: 'bo', channel_id: 'launch', channel_type: 2 };
  await service.messages({ ...launch, count: 1, text: 'needle' });
  // Sixty later messages push the needle far from the end of the chat, where sending a message
  // leads.
  await service.messages({ ...launch, count: 60, text: 'hay {n}' });
  const page = await start(await newProfile({ user: 'ann' }));
  async function locate() {
    await press(page, 'Search');
    await chooseTab(page, 'Chat');
    await keywordField(page).fill('needle');
    await press(page, 'Locate in chat');
    await message(page, 'needle').waitFor();
  }

  await locate();
  await send(page, 'Back at the end');
  // Only when the needle has left the page does the second `locate` prove anything: its target is
  // the same message as before, and it must still be brought back.
  await message(page, 'needle').waitFor({ state: 'detached' });
  await locate();
});

test("a stranger's markup stays text, and nobody finds what they may not read or what was recalled", async ({
  newProfile,
  service,
}) => {
  const content = '<img src=x onerror=alert(1)> zebra';
  const launch = { channel_id: 'launch', channel_type: 2 };
  const { message_id } = await service.message({ from: 'bo', ...launch, payload: { type: 1, content } });
  const ann = await openSearch(await newProfile({ user: 'ann' }));
  const chen = await openSearch(await newProfile({ user: 'chen' }));
  for (const page of [ann, chen]) await keywordField(page).fill('zebra');
  // The exact match on the raw source holds only if the tag was never parsed as markup. Ann's hit
  // also shows that the message can be found, which gives Chen's empty result its meaning.
  await segment(ann, 'Chat').getByText(content, { exact: true }).waitFor();
  await panel(chen).getByText('No related messages found').waitFor();

  const recall = `message/revoke?channel_id=launch&channel_type=2&message_id=${message_id}`;
  await service.call(await service.signIn('bo'), 'POST', recall);
  // The All tab has already shown the hit; the Chat tab must not bring it back after the recall.
  await chooseTab(ann, 'Chat');
  await panel(ann).getByText('No related messages found').waitFor();
});

test('a hit opens its chat and brings the row into view', async ({ newProfile, service }) => {
  // Sixty more people make the conversation list long enough to scroll, so that a position of 0
  // means something.
  await service.populate({ space_id: SAMPLE_SPACES.acme, people: 60, chat_with: 'ann' });
  const ann = await startFollowing(await newProfile(newcomer()));
  const scroller = ann.locator('#vz-conversationlist');

  for (const [tab, name] of [
    ['Groups', '全员'],
    ['Contacts', 'Bo Berg'],
  ] as const) {
    await press(ann, 'Search');
    await chooseTab(ann, tab);
    await panel(ann).getByRole('button', { name }).click();
    await ann.getByRole('region', { name, exact: true }).waitFor();
    await row(ann, name).and(ann.locator('[aria-current]')).waitFor();
    const [first] = await chatsIn(conversations(ann));
    expect([first, await scroller.evaluate((list) => list.scrollTop)]).toEqual([name, 0]);
    // Leaves the top out of view, so the next round cannot find the list at 0 by chance.
    await scroller.evaluate((list) => list.scrollTo({ top: 2000 }));
  }
});

test('switched off, the classic search still finds files, page by page', async ({ newProfile, service }) => {
  await service.appconfig({ messages_search_on: 0 });
  const payload = (number: number) => ({ type: 8, name: `log-${number}.zip`, size: 10 });
  service.seedMessages({ from: 'bo', channel_id: 'launch', channel_type: 2, count: 30, payload });
  const page = await openSearch(await newProfile({ user: 'ann' }));
  await chooseTab(page, 'Chat');
  await shows(page, 'Search is currently unavailable.');

  await chooseTab(page, 'Files');
  await panel(page).getByText('log-30.zip').waitFor();
  await expect
    .poll(async () => (await searchesOf(service, 'search/global')).at(-1))
    .toMatchObject({ content_type: [8] });
  // Set after the first page has arrived, so it is the second page that fails.
  await service.fault({ path: 'search/global', status: 500, times: 1 });
  await expect
    .poll(async () => {
      // A list that already stands at its end does not scroll again. Moving up a little first
      // makes each round a real scroll to the end, which asks for the failed page once more.
      await panel(page).hover();
      await page.mouse.wheel(0, -40);
      await scrollToEnd(page);
      return panel(page).getByText('log-1.zip').count();
    })
    .toBe(1);
  // The first two searches belong to opening the dialog and to the Files tab. The next two are
  // page 2 failing and page 2 asked again, so no page is skipped after a failure.
  const laterPages = (await searchesOf(service, 'search/global')).slice(2, 4);
  expect(laterPages).toMatchObject([{ page: 2 }, { page: 2 }]);

  await keywordField(page).fill('tok');
  const download = page.waitForEvent('download');
  // The click lands on the highlighted part of the name and must still count as a click on the
  // file.
  await panel(page).locator('mark', { hasText: 'tok' }).click();
  expect((await download).suggestedFilename()).toBe('tokens.json');
  expect(await searchesOf(service)).toEqual([]);
});
