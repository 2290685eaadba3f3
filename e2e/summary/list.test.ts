/*
 * The list of summaries is tested as a whole: what its cards and its menu badge say, how it is
 * searched, filled, kept up to date and left. Most tests start from `openList` and then compare
 * the page with the requests it made, since a wrong number of requests wouldn't show on the
 * screen. Counts and ids rest on the sample data, in which Ann has eight summaries. Where the
 * service has to be slow or refuse, it is told so before the step that depends on it.
 */
import { expect } from 'vitest';
import { test } from '../support/journey';
import { chooseInSwitcher, heading, loginForm, shows, typeAtOnce } from '../support/steps';
import { chooseTask, orderSummary } from './detailSteps';
import { askedLists, badge, card, chooseInMenu, list, loadedTitles, openList } from './listSteps';

test('the list shows what waits, and is searched and filtered', async ({ newProfile, service }) => {
  const ann = await openList(await newProfile({ user: 'ann' }));
  await expect.poll(() => list(ann).getByRole('article').count()).toBe(8);
  expect(await badge(ann)).toBe('2');
  const launch = card(ann, 'Launch status');
  for (const text of ['Bot', 'From Launch and 2 other chats']) await launch.getByText(text, { exact: true }).waitFor();
  // One dot on this card and two in the whole list, so that a dot on every card would fail.
  expect([
    await launch.locator('.vz-badge--dot').count(),
    await ann.locator('.vz-summary-task .vz-badge--dot').count(),
  ]).toEqual([1, 2]);

  await typeAtOnce(list(ann).getByRole('searchbox'), 'route');
  await expect.poll(() => loadedTitles(ann)).toEqual(['Route card decisions']);
  // Lists asked for without a keyword are dropped. The one that remains shows that the word was
  // searched once, and not letter by letter.
  expect((await askedLists(service)).map(({ keyword }) => keyword).filter(Boolean)).toEqual(['route']);
  await list(ann).getByRole('searchbox').clear();
  await list(ann).getByRole('combobox').selectOption('Failed');
  await expect.poll(() => loadedTitles(ann)).toEqual(['Press coverage']);
  // The filter's label goes out as a status code, a string because it is read from the query.
  expect((await askedLists(service)).at(-1)).toMatchObject({ status: '4' });

  await list(ann).getByRole('combobox').selectOption('All statuses');
  await chooseInSwitcher(ann, 'Blue Lab');
  await shows(ann, 'No summaries yet');
  // The badge belongs to the space: in one without summaries it has no number at all, rather than
  // 0.
  expect(await badge(ann)).toBeUndefined();
});

test('an invitation is answered from its card', async ({ newProfile, service }) => {
  const ann = await openList(await newProfile({ user: 'ann' }));
  const report = card(ann, 'Weekly report');
  await report.getByText('Pending', { exact: true }).waitFor();
  await report.getByRole('button', { name: 'more' }).click();
  // Someone who is merely invited gets neither "Delete" nor other actions on the summary.
  expect(await ann.getByRole('menuitem').allInnerTexts()).toEqual(['Leave']);
  await ann.keyboard.press('Escape');

  await report.getByRole('button', { name: 'Reject' }).click();
  await shows(ann, 'Rejected');
  // Two were waiting at first; the answered invitation no longer counts.
  await expect.poll(() => badge(ann)).toBe('1');
  const answers = await service.requests('summary/api/v1/summaries/3/respond');
  expect(answers.map(({ body }) => body)).toEqual([{ action: 'reject' }]);
  expect(await ann.getByRole('heading', { name: 'Weekly report', level: 2 }).count()).toBe(0);
});

test('a list that grows while it is read shows every summary once', async ({ newProfile, service }) => {
  await service.summaryTasks({ uid: 'ann', count: 45 });
  const ann = await openList(await newProfile({ user: 'ann' }));
  await list(ann).getByRole('article').first().waitFor();
  // Comes in after the first cards are shown and before the end is reached, so later loads meet a
  // list that has shifted.
  await service.summaryTasks({ uid: 'ann', count: 1 });
  await expect
    .poll(async () => {
      // Called for its scrolling, not its titles: each round goes to the end of what is loaded,
      // which brings in more, until the list says that it is complete.
      await loadedTitles(ann);
      return list(ann).getByText('No more').count();
    })
    .toBe(1);
  // 8 from the sample, 45 and 1 more make 54. A summary listed twice would raise the number, a
  // lost one lower it.
  expect(await list(ann).locator('li').last().getAttribute('aria-setsize')).toBe('54');
});

test('a running summary is followed until it has ended', async ({ newProfile, service }) => {
  // Held before the order, or the summary might be finished before the list opens.
  await service.summary({ hold: true });
  const taskId = await orderSummary(service, 'Held back');
  const ann = await openList(await newProfile({ user: 'ann' }));
  await card(ann, 'Held back').getByText('AI is analyzing chat records...').waitFor();
  const asked = async () =>
    (await service.requests('summary/api/v1/summaries/batch-status')).map(
      ({ body }) => (body as { task_ids: number[] }).task_ids,
    );
  // A second request proves that the list keeps asking, and didn't just ask once on opening.
  await expect.poll(async () => (await asked()).length).toBeGreaterThan(1);
  // Besides the new summary just number 3, the unanswered invitation, is asked about. Summaries
  // that have ended cost no requests.
  expect(new Set((await asked()).flat())).toEqual(new Set([taskId, 3]));

  await service.summary({ hold: false });
  await card(ann, 'Held back').getByText('Completed', { exact: true }).waitFor();
});

test('beside the list stands a new summary, unless one is open', async ({ newProfile }) => {
  const ann = await openList(await newProfile({ user: 'ann' }));
  await chooseTask(ann, 'Old notes');
  // The summary is deleted while it is open beside the list, so its place has to be filled by the
  // form for a new one.
  await chooseInMenu(ann, 'Old notes', 'Delete');
  await ann.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await heading(ann, 'Summary assistant').waitFor();
  // The address must have changed as well; a reload would otherwise return to the deleted summary.
  await ann.reload();
  await heading(ann, 'Summary assistant').waitFor();
});

test('a refusal is shown in its own words and costs nothing', async ({ newProfile, service }) => {
  const ann = await openList(await newProfile({ user: 'ann' }));
  const path = 'summary/api/v1/summaries';
  // The refusal comes with HTTP status 200 and is told by the `code` in the body, so a look at the
  // status alone would take it for a success.
  await service.fault({
    method: 'DELETE',
    path: `${path}/6`,
    status: 200,
    body: { code: 40300, message: 'Not yours' },
  });
  await chooseInMenu(ann, 'Old notes', 'Delete');
  await ann.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await shows(ann, 'Not yours');
  // The card may go only when the service agrees.
  expect(await card(ann, 'Old notes').count()).toBe(1);

  // A 401 is different from a refusal: the session has ended, and the login form takes over.
  await service.fault({ method: 'GET', path, status: 401 });
  await ann.reload();
  await loginForm(ann).waitFor();
});

test('without the workbench a new summary begins in one of two ways', async ({ newProfile, service }) => {
  const path = 'summary/api/v1/summary-workbench/capabilities';
  // Ten refusals are at hand, so a repeated question would be refused as well and be seen in the
  // count below, which allows one.
  await service.fault({ method: 'GET', path, status: 404, times: 10 });
  const ann = await openList(await newProfile({ user: 'ann' }));
  await list(ann).getByRole('button', { name: 'New summary' }).click();
  expect(await ann.getByRole('menuitem').allInnerTexts()).toEqual(['Quick summary', 'Agent Summary']);
  expect(await service.requests(path)).toHaveLength(1);
});

test('the back and forward buttons take the summaries away and bring them back', async ({ newProfile }) => {
  const ann = await openList(await newProfile({ user: 'ann' }));
  const assistant = heading(ann, 'Summary assistant');
  await assistant.waitFor();
  // `openList` came here from the start page, so one step back leaves the summaries.
  await ann.goBack();
  await assistant.waitFor({ state: 'detached' });
  await ann.goForward();
  await assistant.waitFor();
});
