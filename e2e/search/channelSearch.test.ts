/*
 * Drives the search panel of a conversation and compares what it shows with the requests the
 * service received. The tests open the panel through openSearchIn, type a keyword or set filters,
 * wait for the number of hits and then read the recorded request bodies. These bodies show what
 * the page alone would not: that no needless search was sent, and with which filters. Failed and
 * late answers are produced by faults and by holding back a request.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { log, message } from '../chat/steps';
import { test } from '../support/journey';
import { button, press, shows } from '../support/steps';
import { buttonIn, chat, hasFocus } from '../threads/steps';
import {
  chooseTab,
  hits,
  keywordField,
  loadedHits,
  openSearchIn,
  scrollToEnd,
  searchesOf,
  searchPanel,
} from './channelSteps';

const DESIGN = { channel_id: 'design', channel_type: 2 };
const FAILED = 'Search failed. Please try again later.';

/**
 * It polls, because a search takes a moment; it counts the drawn rows, so it suits only short
 * results.
 */
const showsHits = (page: Page, count: number) => expect.poll(() => hits(page).count()).toBe(count);

test('a word is found, marked and shown in its conversation', async ({ newProfile, service }) => {
  const page = await openSearchIn(await newProfile({ user: 'ann' }), 'Design');
  expect(await hasFocus(keywordField(page))).toBe(true);
  await shows(page, 'Enter a keyword or use filters to search chat history');

  await keywordField(page).fill('gloves');
  await showsHits(page, 3);
  // The whole list is compared, so filling in the word must lead to a single search, with no other
  // fields in its body.
  expect(await searchesOf(service)).toEqual([
    { ...DESIGN, keyword: 'gloves', filters: {}, sort: 'time_desc', page_size: 20, cursor: '' },
  ]);
  expect(await hits(page).filter({ hasText: 'Bo Berg' }).locator('mark').allTextContents()).toHaveLength(3);

  const oldest = message(page, 'And with gloves, if the support mails are to be believed.');
  // Hits come newest first, so the last one is the oldest message, and a click has to bring it
  // into the conversation.
  await hits(page).last().click();
  await oldest.waitFor();
  await press(page, 'Close search');
  // Closing the panel must hand the keyboard focus back to the button that opened it.
  await expect.poll(() => hasFocus(button(page, 'Search chat history'))).toBe(true);

  // In a narrow window the panel covers the conversation, and makes way for the message.
  await page.setViewportSize({ width: 960, height: 600 });
  await press(page, 'Search chat history');
  await keywordField(page).fill('Do we need difficulty');
  // The conversation must really be hidden first, or finding the message afterwards would not show
  // that the panel made way.
  await log(page).waitFor({ state: 'hidden' });
  await press(page, 'Locate in chat');
  await message(page, 'Do we need difficulty if we show the climb?').waitFor();
});

test('filters count only when they are confirmed', async ({ newProfile, service }) => {
  const page = await openSearchIn(await newProfile({ user: 'ann', timezoneId: 'America/New_York' }), 'Design');
  const popover = page.getByRole('dialog', { name: 'Filter' });
  await keywordField(page).fill('climb');
  await showsHits(page, 5);

  // The same choices are made twice, first dropped and then confirmed. The list of searches
  // further down has exactly two entries, the plain one and the filtered one, so “Cancel” caused
  // none.
  for (const answer of ['Cancel', 'OK']) {
    await press(page, 'Filter');
    await popover.getByRole('combobox', { name: 'Search members' }).fill('ann');
    await expect.poll(() => popover.getByRole('listbox').getByRole('option').allTextContents()).toEqual(['Ann Lee']);
    // The member is picked with the keyboard alone: down to the option, Enter to take it, Tab to
    // leave the field.
    for (const key of ['ArrowDown', 'Enter', 'Tab']) await page.keyboard.press(key);
    await popover.getByRole('combobox', { name: 'Sort' }).selectOption('Oldest first');
    await buttonIn(popover, answer).click();
  }
  await showsHits(page, 2);
  expect(await hits(page).first().textContent()).toContain('Do we need difficulty if we show the climb?');
  expect(await searchesOf(service)).toMatchObject([{}, { filters: { sender_ids: ['ann'] }, sort: 'time_asc' }]);

  // The 2 in the button's name follows from the member and the changed sort order that were
  // confirmed.
  await press(page, 'Filter 2');
  await buttonIn(popover, 'Ann Lee').click();
  // The time zone of the test matters here. Read as midnight in UTC, 2020-03-08 would still be
  // Saturday the 7th in New York; the label has to say Sunday the 8th. It is also the day on which
  // the clocks there go forward.
  await popover.locator('input[type=date]').last().fill('2020-03-08');
  await buttonIn(popover, 'End date 2020/03/08 Sun').waitFor();
  await buttonIn(popover, 'OK').click();
  await shows(page, 'No matching results');
  // The filters are compared in full, so the member taken out above must no longer be sent.
  expect((await searchesOf(service)).at(-1)).toHaveProperty('filters', { sent_at_to: '2020-03-08' });
});

test('Chinese is searched once it is committed, also in files; pictures and files can be browsed', async ({
  newProfile,
  service,
}) => {
  const page = await openSearchIn(await newProfile({ user: 'ann' }), 'Design');
  const inputMethod = await page.context().newCDPSession(page);
  // This plays an input method in the middle of a word: seven letters stand in the field with the
  // cursor behind them, but they are not committed. The hint for an empty search must stay.
  await inputMethod.send('Input.imeSetComposition', { text: 'pasheng', selectionStart: 7, selectionEnd: 7 });
  await expect.poll(() => keywordField(page).inputValue()).toBe('pasheng');
  await shows(page, 'Enter a keyword or use filters to search chat history');
  // Inserting the text ends the composition. Only this word may reach the service, as the list of
  // one search shows.
  await inputMethod.send('Input.insertText', { text: '爬升' });
  await showsHits(page, 2);
  // The s flag lets the dot match line breaks between the label and the word found in the file.
  expect(await hits(page).filter({ hasText: '用户访谈记录' }).textContent()).toMatch(/In content.*爬升/s);
  expect(await searchesOf(service)).toMatchObject([{ keyword: '爬升' }]);

  await chooseTab(page, 'Images/Videos');
  await expect.poll(() => buttonIn(searchPanel(page), 'Preview').count()).toBe(3);
  await searchPanel(page).getByText('Images and videos cannot be searched by keyword yet.').waitFor();
  expect(await searchPanel(page).getByRole('heading').first().textContent()).toMatch(/^\d{4}-\d\d$/);
  // Pictures are listed without a keyword although one still stands in the field.
  expect((await searchesOf(service, 'messages/_search_media'))[0]).not.toHaveProperty('keyword');

  await chooseTab(page, 'Files');
  await press(page, 'File actions');
  // The wait for the download starts before the click, so that the event cannot be missed.
  const download = page.waitForEvent('download');
  await page.getByRole('menuitem', { name: 'Download file' }).click();
  expect((await download).suggestedFilename()).toBe('用户访谈记录.txt');

  // A preview covers the results, which are as they were when it goes.
  const file = button(page, /^用户访谈记录\.txt.*爬升/);
  await file.click();
  await keywordField(page).waitFor({ state: 'hidden' });
  await button(page, /^Close/).click();
  // The focus returns to the very file that was opened, which shows that the list was not built
  // anew without it.
  await expect.poll(() => hasFocus(file)).toBe(true);

  // A file whose address has the scheme “javascript:” must be refused with a message when it is
  // clicked.
  await service.message({ from: 'bo', ...DESIGN, payload: { type: 8, name: 'gone.txt', url: 'javascript:alert(1)' } });
  await keywordField(page).fill('gone.txt');
  await searchPanel(page).getByText('gone.txt').click();
  await shows(page, 'No download URL available');
});

test('a failed page waits for the user, and a new message neither repeats nor hides a hit', async ({
  newProfile,
  service,
}) => {
  await service.messages({ from: 'bo', ...DESIGN, count: 45, text: 'needle {n}' });
  const page = await openSearchIn(await newProfile({ user: 'ann' }), 'Design');
  await keywordField(page).fill('needle');
  expect(await loadedHits(page)).toBe(20);

  // Only the next search fails, so the one started by “Load more” gets an answer.
  await service.fault({ method: 'POST', path: 'messages/_search', status: 500, times: 1 });
  await scrollToEnd(page);
  await shows(page, FAILED);
  // Scrolling to the end again must not repeat the failed search. The service has seen two by
  // then: the first page and the failure.
  await scrollToEnd(page);
  // A new match moves all older ones down by one place. Pages counted by position would then
  // repeat a hit, but the total must end at 45, not 46.
  await service.message({ from: 'bo', ...DESIGN, payload: { type: 1, content: 'one more needle' } });
  expect(await loadedHits(page)).toBe(20);
  expect(await searchesOf(service)).toHaveLength(2);

  await press(page, 'Load more');
  // Each try scrolls down to fetch more. The pages hold 20, 20 and 5 hits, which with the failed
  // search makes four requests. The space and the end of line in the pattern keep “needle 21” and
  // “needle 10” from matching.
  await expect.poll(() => scrollToEnd(page).then(() => hits(page).last().textContent())).toMatch(/needle 1$/);
  expect(await loadedHits(page)).toBe(45);
  expect(await searchesOf(service)).toHaveLength(4);
});

test('a late answer is dropped, and a keyword has its limit', async ({ newProfile, service }) => {
  const page = await openSearchIn(await newProfile({ user: 'ann' }), 'Design');
  // The first search is caught and held. The promise gives back a function that lets it continue,
  // so the test decides when; “times: 1” lets the next search pass at once.
  const held = new Promise<() => Promise<void>>((resolve) => {
    void page.route('**/_search_all', (route) => resolve(() => route.continue()), { times: 1 });
  });
  await keywordField(page).fill('climb');
  const release = await held;
  await keywordField(page).fill('gloves');
  await showsHits(page, 3);
  // The wait is set up together with the release, and a frame is then drawn, so a late answer has
  // had its chance to replace the hits.
  await Promise.all([page.waitForEvent('requestfinished', (request) => request.url().includes('_search')), release()]);
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await searchPanel(page).locator('mark').allTextContents()).toEqual(['gloves', 'gloves', 'gloves']);

  // Of 70 letters 64 are kept, and the “y” typed after them is not taken: the last search holds
  // exactly 64 times “x”. The long notice must stand there once, not once for each attempt.
  await keywordField(page).fill('x'.repeat(70));
  await keywordField(page).press('y');
  await shows(page, 'No matching results');
  await shows(page, 'Up to 64 characters');
  expect(await page.getByText('Search keywords can be up to 64 characters.').count()).toBe(1);
  expect((await searchesOf(service)).at(-1)).toMatchObject({ keyword: 'x'.repeat(64) });
});

test('a hit in a thread of the group opens that thread', async ({ newProfile }) => {
  const page = await openSearchIn(await newProfile({ user: 'ann' }), 'Launch');
  await keywordField(page).fill('walking time');
  await showsHits(page, 2);
  // The search was opened in the group, but the place to look for the text is the chat of the
  // thread.
  await buttonIn(hits(page).first(), 'Locate in chat').click();
  await chat(page, 'Release notes').getByText('walking time').first().waitFor();
});

test('markup is shown as text, what is recalled is not found, and the search can be switched off', async ({
  newProfile,
  service,
}) => {
  const content = '<img src=x onerror=alert(1)> **zebra** plan';
  const launch = { channel_id: 'launch', channel_type: 2 };
  const sent = await service.message({ from: 'bo', ...launch, payload: { type: 1, content } });
  const page = await openSearchIn(await newProfile({ user: 'ann' }), 'Launch');
  await keywordField(page).fill('zebra');
  // The tag stays readable as typed while the asterisks go, so the expected text is “<img src=x
  // onerror=alert(1)> zebra plan”.
  await hits(page).getByText(content.replaceAll('*', ''), { exact: true }).waitFor();

  // What the service returned for the sent message is joined with its channel to name the message
  // to recall.
  const recall = new URLSearchParams({ ...launch, ...sent } as never);
  await service.call(await service.signIn('bo'), 'POST', `message/revoke?${recall}`);
  await chooseTab(page, 'Messages');
  await shows(page, 'No matching results');

  await service.appconfig({ messages_search_on: 0 });
  // The focus event is repeated in each round, to make the page ask for its settings again. The
  // sum is zero only when both the open panel and the button are gone.
  await expect
    .poll(async () => {
      await page.evaluate(() => dispatchEvent(new Event('focus')));
      return (await searchPanel(page).count()) + (await button(page, 'Search chat history').count());
    })
    .toBe(0);
});
