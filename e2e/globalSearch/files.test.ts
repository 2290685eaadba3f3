/*
 * Covers the Files, Docs and Drive tabs of the global search. The filter test changes one filter
 * after another and compares the last request's filters with the file names listed, since a filter
 * has to reach the service and change the list too. The second test opens a document in its own
 * tab, reads the drive across its pages and then switches the drive search off while its tab is
 * selected.
 */
import { expect } from 'vitest';
import { chooseTab, scrollToEnd, searchesOf } from '../search/channelSteps';
import { test } from '../support/journey';
import { button, press, shows } from '../support/steps';
import { dialog, keywordField, namesIn, openSearch, panel } from './steps';

test('files are listed without a keyword, and every filter applies at once', async ({ newProfile, service }) => {
  const page = await openSearch(await newProfile({ user: 'ann' }));
  // Looks at the latest file search only, so it is polled after a change and used once a first
  // list has been shown.
  const sent = async () =>
    ((await searchesOf(service, 'messages/_search_global_files')).at(-1) as { filters: object }).filters;
  const tick = (name: string) => page.getByRole('checkbox', { name }).click();
  await chooseTab(page, 'Files');
  await expect.poll(() => namesIn(panel(page))).toContain('tokens.json');

  await service.fault({ path: 'messages/_search_file_types', status: 500, times: 1 });
  await press(page, 'Filters');
  await page.getByRole('group', { name: 'File type' }).getByText('Search failed. Please try again later.').waitFor();
  // Closing and reopening the filters asks for the file types again; the fault is spent, so they
  // can be ticked below.
  await press(page, 'Filters');
  await press(page, 'Filters');
  await page.keyboard.press('Tab');
  await page.getByRole('group', { name: 'Sender' }).locator(':focus').waitFor();
  await page.keyboard.press('Escape');
  // Ticking Data twice takes it off again, so only the spreadsheet extensions are sent and
  // `tokens.json` drops out.
  for (const name of ['Spreadsheets', 'Data', 'Data']) await tick(name);
  await expect.poll(sent).toEqual({ file_exts: ['xls', 'xlsx', 'csv'] });
  await expect.poll(() => namesIn(panel(page))).toContain('sign-ups.csv');
  await expect.poll(() => namesIn(panel(page))).not.toContain('tokens.json');
  // Three extensions still count as one filter.
  await button(page, 'Filters 1').waitFor();

  // Typed key by key, the value passes through "1.", which a field that rewrote its text as a
  // number would lose.
  await page.getByRole('spinbutton', { name: 'Min' }).pressSequentially('1.25');
  expect(await page.getByRole('spinbutton', { name: 'Min' }).inputValue()).toBe('1.25');
  await expect.poll(sent).toMatchObject({ file_size_min: 1024 });
  // Far beyond the integers a number holds exactly; it must give an empty result, not an error.
  await page.getByRole('spinbutton', { name: 'Min' }).fill('9'.repeat(23));
  await shows(page, 'No related files found');
  await press(page, 'Reset');
  await expect.poll(sent).toEqual({});
  expect(await page.getByRole('spinbutton', { name: 'Min' }).inputValue()).toBe('');

  await page.getByRole('combobox', { name: 'Search groups or threads' }).fill('laun');
  await page.getByRole('option', { name: 'Launch' }).click();
  await page.getByRole('group', { name: 'Sender' }).getByRole('combobox').click();
  await page.getByRole('option', { name: 'Ann Lee' }).click();
  // `toEqual` also proves that nothing of the filters before the reset is left.
  await expect.poll(sent).toEqual({ sender_ids: ['ann'], channel_ids: [{ channel_id: 'launch', channel_type: 2 }] });
  await expect.poll(() => namesIn(panel(page))).toEqual(['launch-checklist.md']);
  // `sign-ups.csv` exists but does not meet these filters, so the keyword narrows them and does
  // not replace them.
  await keywordField(page).fill('sign-ups');
  await shows(page, 'No related files found');
});

test('documents open in a tab of their own, and the drive is read to its end', async ({ newProfile, service }) => {
  const page = await openSearch(await newProfile({ user: 'ann' }));
  await chooseTab(page, 'Docs');
  await keywordField(page).fill('Route');
  await expect.poll(() => namesIn(panel(page))).toEqual(['Route card brief']);
  const opening = page.context().waitForEvent('page');
  await panel(page).getByRole('button', { name: 'Route card brief' }).click();
  const tab = await opening;
  await tab.getByRole('heading', { name: 'Route card brief' }).waitFor();
  // A null `opener` means that the new tab has no way back to the page that opened it.
  expect(await tab.evaluate(() => [location.pathname, window.opener])).toEqual(['/d/route-card-brief', null]);
  await tab.close();

  await keywordField(page).fill('Trail map');
  await shows(page, 'No related docs found');
  await chooseTab(page, 'Drive');
  await panel(page).getByText('01.pdf').waitFor();
  await expect
    .poll(async () => {
      await scrollToEnd(page);
      return panel(page).getByText('All 25 results shown').count();
    })
    .toBe(1);
  // Drive pages count from 0, whereas `search/global` starts at 1. The 25 results take exactly two
  // requests.
  expect(await searchesOf(service, 'drive/search')).toMatchObject([{ page_index: 0 }, { page_index: 1 }]);

  await service.appconfig({ drive_search_on: 0 });
  await expect
    .poll(async () => {
      // Fired anew in each round until the page has taken in the changed setting and fallen back
      // from Drive to All.
      await page.evaluate(() => dispatchEvent(new Event('focus')));
      return dialog(page).getByRole('tab', { selected: true }).textContent();
    })
    .toBe('All');
});
