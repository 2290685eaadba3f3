/*
 * Orders summaries through the creation form and compares what the page shows with the requests
 * that reached the service. Each test opens the form, fills it with a topic, a template, chats,
 * people or documents, and sends it. Between these steps the tests refuse or hold requests, leave
 * the page or reload it, to see what the form keeps and when it is emptied. The bodies returned by
 * sentTo are the final proof of what was ordered, and how often.
 */
import { expect } from 'vitest';
import { holdRequests, log, open, start } from '../chat/steps';
import { test } from '../support/journey';
import { button, heading, menu, press, shows } from '../support/steps';
import { boxes, chooseChats, openCreation, send, topic } from './createSteps';
import { chooseTask, sentTo } from './detailSteps';

const PROGRESS =
  'Summarize current project progress by completed work, in-progress work, risks/blockers, and next steps';

test('a summary is ordered by a template and watched until it stands', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await openCreation(page, service);
  await press(page, 'Summarize project progress');
  await shows(page, 'Template applied: Summarize project progress');
  await chooseChats(page, 'Launch');
  await send(page).click();
  await shows(page, 'Summary task created');
  // The template's prompt goes out twice: inside the topic, behind the template's name, and alone
  // as the title.
  expect(await sentTo(service, 'POST', 'summaries')).toEqual([
    {
      topic: `Summary topic: Summarize project progress\nContent focus: ${PROGRESS}`,
      title: PROGRESS,
      summary_mode: 2,
      sources: [{ source_type: 1, source_id: 'launch' }],
    },
  ]);
  await shows(page, 'AI is thinking...');
  await page.getByRole('button', { name: '[1]', exact: true }).waitFor();
  expect(await heading(page, 'My summary').count()).toBe(1);

  const tip = log(page).getByText('Ann Lee总结了群聊内容');
  // The second visit shows that opening the chat again doesn't add the notice a second time.
  for (let visit = 0; visit < 2; visit++) {
    await open(await start(page), 'Launch');
    // count() doesn't wait, so the notice has to be there before it is counted.
    await tip.waitFor();
    expect(await tip.count()).toBe(1);
  }
});

test('a failed creation keeps the form, and a double click starts one summary', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await openCreation(page, service);
  await topic(page).fill('Trail 2.0');
  await chooseChats(page, 'Launch', 'Design');
  await press(page, 'Select participants');
  await boxes(page).filter({ hasText: 'Bo Berg' }).click();
  await press(page, 'OK');

  // This refusal is given inside the browser, so the service never sees the request. With times
  // set to 1 the route then steps aside for the next attempt.
  await page.route('**/summaries', (route) => route.fulfill({ status: 500 }), { times: 1 });
  await send(page).click();
  await page.getByRole('alert').first().waitFor();
  expect(await topic(page).inputValue()).toBe('Trail 2.0');
  // One that has opened before the service refuses takes everything back.
  let refuse = () => {};
  // The executor runs at once, so refuse holds the real resolver before the route can need it.
  const refusal = new Promise<void>((resolve) => {
    refuse = resolve;
  });
  await page.route('**/summaries', (route) => refusal.then(() => route.fulfill({ status: 500 })), { times: 1 });
  await send(page).click();
  // Leaving and coming back while the request is still open finds an empty form, since the page
  // already counts the order as sent. The refusal then has to put the topic back.
  await menu(page, 'Chats').click();
  await menu(page, 'AI Summary').click();
  expect(await topic(page).inputValue()).toBe('');
  refuse();
  await expect.poll(() => topic(page).inputValue()).toBe('Trail 2.0');
  // Neither of the two routes is left by now, so this click reaches the service.
  await send(page).dblclick();
  await shows(page, 'Summary task created');
  // Three attempts were made, two of them refused in the browser. One recorded request therefore
  // means that the double click sent one.
  const [created, ...others] = await sentTo(service, 'POST', 'summaries');
  expect(created).toMatchObject({
    title: 'Trail 2.0',
    sources: [{ source_id: 'launch' }, { source_id: 'design' }],
    participants: [{ user_id: 'bo' }],
  });
  expect(others).toEqual([]);
});

test('a summary covers what was chosen before a look elsewhere and a reload', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await openCreation(page, service);
  await press(page, 'Track task progress');
  await chooseChats(page, 'Launch');
  await press(page, 'Select participants');
  await boxes(page).filter({ hasText: 'Bo Berg' }).click();
  await press(page, 'OK');
  // Opening another task leaves the creation page with its choices unsent; the reload below then
  // also drops whatever the page holds in memory.
  await chooseTask(page, 'Beta feedback');
  await menu(page, 'AI Summary').click();
  await shows(page, 'Template applied: Track task progress');
  await page.reload();
  await shows(page, 'Template applied: Track task progress');
  await send(page).click();
  await shows(page, 'Summary task created');
  // The chat and the participant were chosen before the detour, so finding them in the request
  // proves that more than the visible template was kept.
  expect(await sentTo(service, 'POST', 'summaries')).toMatchObject([
    { sources: [{ source_id: 'launch' }], participants: [{ user_id: 'bo' }] },
  ]);
  // A successful order ends the draft: the next visit starts without topic and chats.
  await menu(page, 'AI Summary').click();
  await expect.poll(() => topic(page).inputValue()).toBe('');
  expect(await button(page, 'Remove Launch').count()).toBe(0);
});

test('chats that fail to load can be asked for again, and a thread is found under its group', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  await openCreation(page, service);
  // The fault is set before the dialog opens, since the first load has to meet it. It applies
  // once, so Retry succeeds.
  await service.fault({ path: 'summary/api/v1/summary-chat-candidates', status: 500, times: 1 });
  await press(page, 'Select chats');
  await shows(page, 'Failed to load');
  await press(page, 'Retry');
  const search = page.getByRole('searchbox', { name: 'Search groups or contacts' });
  await page.getByRole('tab', { name: 'All groups' }).click();
  await search.fill('press');
  // The texts come from all checkboxes of the dialog, so the option for archived threads is among
  // them. Launch doesn't match "press" but stays as the parent of Press kit; its text runs
  // together with its member count.
  await expect
    .poll(() => boxes(page).allTextContents())
    .toEqual(['Include archived threads', 'Launch2 people', 'Press kit']);
  // This thread is archived, so the search finds nothing until the option is ticked.
  await search.fill('office');
  await shows(page, 'No data');
  await page.getByRole('checkbox', { name: 'Include archived threads' }).click();
  await shows(page, 'Archived');
});

test('beside a chat, that chat is the source', async ({ newProfile, service }) => {
  await service.summary({ capabilities: { enabled: false } });
  const page = await newProfile({ user: 'ann' });
  await open(await start(page), '全员');
  await page.getByRole('region', { name: '全员', exact: true }).getByRole('button', { name: 'AI Summary' }).click();
  await topic(page).fill('This week');
  expect(await button(page, 'Select documents').count()).toBe(0);
  // Without its chip the chat is no longer a listed source, and the request expected below has no
  // sources. It still names the chat as its origin.
  await press(page, 'Remove 全员');
  // Whoever goes back meanwhile finds the new summary in the chat's list.
  const release = await holdRequests(page, '**/api/v1/summaries');
  // The request is held until after Back, so the list is already open when the new summary comes
  // into being.
  await send(page).click();
  await press(page, 'Back');
  release();
  await page.getByRole('article').getByText('This week', { exact: true }).waitFor();
  await expect
    .poll(() => sentTo(service, 'POST', 'summaries'))
    .toEqual([
      {
        topic: 'This week',
        title: 'This week',
        summary_mode: 2,
        origin_channel_id: 'everyone',
        origin_channel_type: 1,
      },
    ]);
});

test('documents take the place of chats, at most ten of them and only while they are switched on', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  await openCreation(page, service);
  await press(page, 'Select documents');
  await page.getByRole('tab', { name: 'My documents' }).click();
  const rows = page.getByRole('dialog').getByRole('listitem');
  // The set size gives the number of loaded rows: 50 at first, and 60 after one more page.
  await expect.poll(() => rows.first().getAttribute('aria-setsize')).toBe('50');
  // Indexes 0 to 9 make ten documents, so index 10, the eleventh, is the first that has to be
  // blocked.
  for (let index = 0; index < 10; index++) await boxes(page).nth(index).click();
  expect(await boxes(page).nth(10).getAttribute('aria-disabled')).toBe('true');
  // Load more belongs to the end of the list, so the list is scrolled down before it is pressed.
  await page
    .getByRole('dialog')
    .locator('.vz-long-list')
    .evaluate((list) => list.scrollTo(0, list.scrollHeight));
  await press(page, 'Load more');
  await expect.poll(() => rows.first().getAttribute('aria-setsize')).toBe('60');
  await press(page, 'OK');
  // Participants can't be chosen for a summary of documents.
  await button(page, 'Select participants').waitFor({ state: 'detached' });

  await topic(page).fill('All notes');
  // Documents are switched off after they were chosen, so the form still holds them when it is
  // sent.
  await service.appconfig({ docs_on: 0 });
  // The page asks again when it gets the focus, but only once in five seconds.
  await page.clock.setSystemTime(Date.now() + 60_000);
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await button(page, 'Select documents').waitFor({ state: 'detached' });
  await send(page).click();
  await shows(page, 'Document summaries are currently disabled. Remove documents and try again.');
  // The page itself turns the order down, and nothing reaches the service.
  expect(await sentTo(service, 'POST', 'summaries')).toEqual([]);
});
