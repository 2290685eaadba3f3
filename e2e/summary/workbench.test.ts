/*
 * Journeys through the summary workbench, where messages to an agent bring preview cards that are
 * revised, saved, or made void by a new scope. The steps act on the page and wait for a card or a
 * notice, and several journeys then read from the service's recorded requests what was really
 * sent. Where a request is made to fail first, the repeat has to carry the same id or key.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { log, open, start } from '../chat/steps';
import { test } from '../support/journey';
import { button, heading, isLostWithPage, menu, press, shows } from '../support/steps';
import { chooseChats } from './createSteps';
import { asUser, openTask } from './detailSteps';
import { cards, composer, openWorkbench, openWorkbenchBeside, say, talk, turns } from './workbenchSteps';

test('a summary is drafted beside a chat, revised, found again after a reload and saved', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  await openWorkbenchBeside(page, '全员');
  await page.getByRole('button', { name: 'Remove 全员' }).waitFor();
  await say(page, 'Summarize this week');
  await cards(page, 'Summary preview · Version 1').waitFor();
  await say(page, 'shorter');
  await cards(page, 'Summary preview · Version 2').waitFor();
  const first = cards(page, 'Summary preview · Version 1');
  await first.getByText('Previous version').waitFor();
  // A replaced version offers no actions any more. Its mark is awaited first, because the count is
  // taken at once.
  expect(await first.getByRole('button').count()).toBe(0);

  // The last answer stays above the field, however long that gets.
  const belowView = () => talk(page).evaluate((log) => log.scrollHeight - log.scrollTop - log.clientHeight);
  // Nine line breaks make ten lines in the field. The distance measured is what lies below the
  // visible part of the conversation, 0 at its very end; less than 2 leaves room for fractions of
  // a pixel.
  await composer(page).fill('and\n'.repeat(9));
  await expect.poll(belowView).toBeLessThan(2);
  // Left unsent, so that the reload has a text to bring back besides the two cards.
  await composer(page).fill('and');
  await page.reload();
  await openWorkbenchBeside(page, '全员');
  await cards(page, 'Summary preview · Version 2').getByText('Current version').waitFor();
  expect(await cards(page, /Summary preview/).count()).toBe(2);
  expect(await composer(page).inputValue()).toBe('and');

  await press(page, 'Save as summary');
  const title = page.getByRole('dialog').getByRole('textbox');
  // A title of nothing but a space is refused, and the dialog stays open for another try.
  await title.fill(' ');
  await press(page, 'OK');
  await shows(page, 'Title is required');
  await title.fill('All hands');
  await press(page, 'OK');
  await shows(page, 'Summary saved');
  // The save has to name version 2, the revision on display, and carry a key by which a repeat
  // could be recognized.
  const [saved] = await service.requests('summary/api/v1/summaries/agent');
  expect(saved?.headers['idempotency-key']).toBeTruthy();
  expect(saved?.body).toMatchObject({ title: 'All hands', expected_artifact_version: 2 });
  await page.getByRole('heading', { name: 'All hands' }).waitFor();

  const tip = log(page).getByText('Ann Lee总结了群聊内容');
  await tip.waitFor();
  // The tip came while the chat was open. After a fresh start it has to come from what was stored,
  // and still only once.
  await open(await start(page), '全员');
  await tip.waitFor();
  expect(await tip.count()).toBe(1);
});

test('a broken stream costs neither the answer nor the text', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await openWorkbenchBeside(page, '全员');
  await service.summary({ cutStreamAfter: 1 });
  await say(page, 'Summarize this week');
  await cards(page, 'Summary preview · Version 1').waitFor();
  expect(await cards(page, /Summary preview/).count()).toBe(1);
  // The cut stream is followed by one request in one piece with an equal body, and both together
  // give a single card.
  const { streamed, whole } = await turns(service);
  expect([streamed.length, whole.length]).toEqual([1, 1]);
  expect(whole[0]).toEqual(streamed[0]);

  // Two failures use up both ways of sending, the stream and the repeat in one piece, so the
  // message as a whole fails. The next Enter meets a working service.
  await service.fault({ method: 'POST', path: 'summary/api/v1/agent/chat', status: 503, times: 2 });
  await say(page, 'shorter');
  await shows(page, 'The summary service is temporarily unavailable. Try again later.');
  expect(await composer(page).inputValue()).toBe('shorter');
  await composer(page).press('Enter');
  await cards(page, 'Summary preview · Version 2').waitFor();
  // The failed attempt must not leave a second copy of the message in the conversation.
  expect(await talk(page).getByText('shorter', { exact: true }).count()).toBe(1);
  const ids = (await turns(service)).streamed.map(({ request_id }) => request_id);
  // Streamed turn 0 is the first message, 1 the failed "shorter" and 2 its repeat, which keeps the
  // id of turn 1.
  expect(ids[2]).toBe(ids[1]);
});

test('another scope makes a preview void, after a question', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await openWorkbenchBeside(page, '全员');
  await say(page, 'Summarize this week');
  await cards(page, 'Summary preview · Version 1').waitFor();
  await press(page, 'Remove 全员');
  const question = page.getByRole('dialog', { name: 'Change the summary scope?' });
  // Cancel changes nothing: the preview can still be saved, and the chat is still there to be
  // removed again.
  await question.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Save as summary' }).waitFor();
  await press(page, 'Remove 全员');
  await press(page, 'Change scope');
  await cards(page, 'Summary preview · Version 1').getByText('Scope changed').waitFor();
  expect(await page.getByRole('button', { name: 'Save as summary' }).count()).toBe(0);
  await say(page, 'Again');
  // The first message went out under scope version 1, the one after the confirmed change under 2.
  // Polled, because sending returns before the request has arrived.
  await expect.poll(async () => (await turns(service)).streamed.map((turn) => turn.scope_version)).toEqual([1, 2]);
});

test('a message covers what was chosen before a look elsewhere and a reload', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await openWorkbench(page);
  await chooseChats(page, 'Launch', 'Design');
  await composer(page).fill('Route');
  await press(page, 'Time range');
  await press(page, 'Last 7 days');
  // Typed at the keyboard and not into a given field, so it lands here only if the choice of a
  // time range gave the focus back, with the caret behind "Route".
  await page.keyboard.type(' card');
  expect(await composer(page).inputValue()).toBe('Route card');
  await menu(page, 'Chats').click();
  await menu(page, 'AI Summary').click();
  await shows(page, 'Last 7 days');
  await page.reload();
  await shows(page, 'Last 7 days');
  // Nothing is filled in again, so the message can go out only if its text has come through the
  // reload as well.
  await composer(page).press('Enter');
  await cards(page, 'Summary preview · Version 1').waitFor();

  // The agent has answered for both chats, and knows nothing of the next choice.
  await press(page, 'Remove Design');
  await press(page, 'Change scope');
  // The reload must not overtake the change, which is what it is meant to preserve.
  await button(page, 'Remove Design').waitFor({ state: 'detached' });
  await page.reload();
  await cards(page, 'Summary preview · Version 1').getByText('Scope changed').waitFor();
  await say(page, 'Again');
  await expect.poll(async () => (await turns(service)).streamed.length).toBe(2);
  const contexts = (await turns(service)).streamed.map(({ summary_context }) => summary_context);
  const time_range = expect.objectContaining({ label: 'Last 7 days' });
  // The first turn names both chats, the second only Launch, and both keep the time range. Arrays
  // have to agree in length here, so a chat too many would fail.
  expect(contexts).toMatchObject([
    { selected_channels: [{ chat_id: 'launch' }, { chat_id: 'design' }], time_range },
    { selected_channels: [{ chat_id: 'launch' }], time_range },
  ]);
});

test('each window goes on with its own draft, and the next one with what was left last', async ({
  newProfile,
  service,
}) => {
  const first = await newProfile({ user: 'ann' });
  // Two pages of one context share its local storage, but each has session storage of its own.
  const second = await first.context().newPage();
  const draft = async (page: Page, chat: string) => {
    await chooseChats(page, chat);
    await say(page, `Summary of ${chat}`);
    await cards(page, 'Summary preview · Version 1').waitFor();
  };
  const goesOnWith = (page: Page, chat: string) =>
    talk(page).getByText(`Summary of ${chat}`, { exact: true }).waitFor();
  // Both are open before either has a draft, so neither starts out with the other's.
  for (const page of [first, second]) await openWorkbench(page);
  await draft(first, 'Launch');
  await draft(second, 'Design');
  await first.reload();
  await goesOnWith(first, 'Launch');
  await first.close();
  // Design was drafted later, but the first window is the one that was closed, so a new window
  // goes on with Launch.
  const third = await second.context().newPage();
  await openWorkbench(third);
  await goesOnWith(third, 'Launch');
  await second.reload();
  await goesOnWith(second, 'Design');
  // The second window's reload in between must not change what the third one goes on with.
  await third.reload();
  await goesOnWith(third, 'Launch');

  await press(second, 'New session');
  await press(second, 'Leave anyway');
  await expect.poll(() => composer(second).evaluate((field) => field === document.activeElement)).toBe(true);
  // A look elsewhere must not bring back the draft just given up.
  await menu(second, 'Chats').click();
  await menu(second, 'AI Summary').click();
  await say(second, 'Something new');
  const sessions = async () => (await turns(service)).streamed.map(({ session_id }) => session_id);
  await expect.poll(sessions).toHaveLength(3);
  // Launch, Design and the new text make three turns, each in a session of its own.
  expect(new Set(await sessions()).size).toBe(3);
});

test('a summary is refined in a new conversation each time, so nobody loses its draft unasked', async ({
  newProfile,
}) => {
  const page = await newProfile({ user: 'ann' });
  await openTask(page, 'Route card decisions');
  await press(page, 'Continue refining');
  await say(page, 'shorter');
  await cards(page, 'Summary preview · Version 1').waitFor();
  await menu(page, 'Chats').click();
  await press(page, 'Stay');
  // Staying saves nothing, so the draft would still go with the page. Only after the save at the
  // end does this turn false.
  expect(await isLostWithPage(page)).toBe(true);
  // In the narrow window the journey leaves by Back instead of the menu, and has to be asked there
  // too.
  await page.setViewportSize({ width: 500, height: 700 });
  await press(page, 'Back');
  await press(page, 'Stay');

  // Whoever begins anew is asked about the next draft, too.
  await press(page, 'New session');
  await press(page, 'Leave anyway');
  // The next card is a Version 1 again, so the old one has to be gone or the wait below would find
  // that.
  await cards(page, 'Summary preview · Version 1').waitFor({ state: 'detached' });
  await say(page, 'longer');
  await cards(page, 'Summary preview · Version 1').waitFor();
  await press(page, 'Back');
  await press(page, 'Stay');
  await press(page, 'Save as summary');
  await press(page, 'OK');
  await heading(page, 'Route card decisions').waitFor();
  expect(await isLostWithPage(page)).toBe(false);
});

test('a team summary starts once, and its end shows by itself', async ({ newProfile, service }) => {
  await service.summary({ paceMs: 10 });
  const page = await newProfile({ user: 'ann' });
  await openWorkbench(page);
  const choice = page.getByRole('dialog');
  await press(page, 'Select chats');
  await choice.getByText('Design', { exact: true }).click();
  await press(page, 'OK');
  await press(page, 'Select participants');
  await choice.getByText('Bo Berg', { exact: true }).waitFor();
  // Neither Ann herself nor Helper may be offered. Bo is awaited first, since a list still empty
  // would pass this too.
  expect(await choice.getByText(/Ann Lee|Helper/).count()).toBe(0);
  await choice.getByText('Bo Berg', { exact: true }).click();
  await press(page, 'OK');

  await say(page, 'Report on the route card');
  await cards(page, 'Confirm team summary task').waitFor();
  const path = 'summary/api/v1/agent/summary-sessions';
  await service.fault({ method: 'POST', path, status: 503, times: 1 });
  await press(page, 'Confirm and start collaboration');
  await shows(page, 'The summary service is temporarily unavailable. Try again later.');
  await press(page, 'Confirm and start collaboration');
  await cards(page, 'Summary task started').waitFor();
  const keys = (await service.requests(path)).map(({ headers }) => headers['idempotency-key']);
  // Two requests with one distinct key: the second press repeats the key of the failed one, so the
  // service can tell a repeat from a second task.
  expect([keys.length, new Set(keys).size]).toEqual([2, 1]);

  // The rest happens by direct requests in each user's name. The single summary on this page of
  // the list is taken for the one just started.
  const { items } = await asUser<{ items: { task_id: number }[] }>(service, 'ann', 'GET', 'summaries?page_size=1');
  const task = `summaries/${items[0]?.task_id}`;
  await asUser(service, 'bo', 'POST', `${task}/respond`, { action: 'accept' });
  // Each report is submitted only once its worker_status has reached 2. The page is not touched
  // meanwhile, so the last card has to appear by itself.
  for (const user of ['ann', 'bo']) {
    const report = () => asUser<{ worker_status: number }>(service, user, 'GET', `${task}/personal`);
    await expect.poll(async () => (await report()).worker_status).toBe(2);
    await asUser(service, user, 'POST', `${task}/submit`);
  }
  await cards(page, 'Summary generated').waitFor();
});

test('a space without the workbench has two ways to a new summary', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await service.fault({ method: 'GET', path: 'summary/api/v1/summary-workbench/capabilities', status: 404, times: 9 });
  await page.goto('/');
  await menu(page, 'AI Summary').click();
  await press(page, 'New summary');
  await page.getByRole('menuitem', { name: 'Quick summary' }).waitFor();
  await page.getByRole('menuitem', { name: 'Agent Summary' }).waitFor();
  // Nine requests would have been refused, yet only one was made: the 404 is taken for an answer
  // and not asked about again.
  expect(await service.requests('summary/api/v1/summary-workbench')).toHaveLength(1);
});
