/*
 * Covers the market as a visitor uses it: paging, filters and search, a failed page, the detail
 * dialog, handing a skill to a bot, and a change of space. The tests compare what the cards show
 * with the list queries that the service received, in their order, which also reveals requests
 * that should not have been sent. One test changes the service's data directly, to show content
 * and a deletion that the page doesn't expect.
 */
import { attachmentsOf } from '@service/market/attachments';
import { plugins } from '@service/market/plugins';
import { expect } from 'vitest';
import { holdRequests, log } from '../chat/steps';
import { test } from '../support/journey';
import { button, chooseInSwitcher, heading, press, shows, typeAtOnce } from '../support/steps';
import { askedFor, card, cards, MARKET, openMarkets, scrollToEnd } from './steps';

test('skills come page by page, and are filtered by category, order, tags and words', async ({
  newProfile,
  service,
}) => {
  const ann = await openMarkets(await newProfile({ user: 'ann' }));
  expect(await cards(ann).count()).toBe(20);
  const categories = ann.getByRole('group', { name: 'Skill categories' });
  expect(await categories.getByText('Finance').count()).toBe(0);
  // Read from the number in the label of the "All" button. It has to lie between 41 and 60 for the
  // three pages of 20 that are expected below.
  const total = Number((await categories.getByRole('button', { name: /^All/ }).innerText()).match(/\d+/)?.[0]);
  for (const count of [40, total]) {
    await scrollToEnd(ann);
    await expect.poll(() => cards(ann).count()).toBe(count);
  }
  expect((await askedFor(service, 'plugins')).map((query) => query.get('page'))).toEqual(['1', '2', '3']);

  await press(ann, 'Latest');
  // The second press changes nothing and must not ask again: the filtered queries below start with
  // a single one for "newest" without tags.
  await press(ann, 'Latest');
  await expect.poll(() => cards(ann).count()).toBe(20);
  await button(ann, 'Tags').click();
  const tags = ann.getByRole('listbox', { name: 'Tags' });
  for (const tag of ['trail', 'maps']) await tags.getByRole('option', { name: tag }).click();
  await card(ann, 'Trail grades').waitFor();
  await expect.poll(() => cards(ann).count()).toBe(3);
  // Skips the three queries of the scrolling. What follows is one query for each change of the
  // filter, with the tags adding up.
  const filtered = (await askedFor(service, 'plugins')).slice(3);
  expect(filtered.map((query) => [query.get('sort'), query.getAll('tag')])).toEqual([
    ['newest', []],
    ['newest', ['trail']],
    ['newest', ['trail', 'maps']],
  ]);

  // Inside the search bar a press leaves the popover open, outside it doesn't.
  const search = ann.getByRole('searchbox', { name: 'Search name or description...' });
  await typeAtOnce(search, 'gpx');
  await expect.poll(() => cards(ann).count()).toBe(1);
  expect(await tags.count()).toBe(1);
  await heading(ann, 'Skills').click();
  expect(await tags.count()).toBe(0);
  // Three pages and three filter changes come before, so index 6 is the search. The three letters
  // typed in a row lead to one query, not to one per letter.
  expect((await askedFor(service, 'plugins')).slice(6).map((query) => query.get('q'))).toEqual(['gpx']);
  await search.fill('nothing like it');
  await shows(ann, 'No data');
});

test('a failed page stops the scrolling until the list is asked for again', async ({ newProfile, service }) => {
  const ann = await openMarkets(await newProfile({ user: 'ann' }));
  // The list itself would succeed; the categories fail. Planted after the first page is in, the
  // fault meets the next load and fails it as a whole.
  await service.fault({
    path: `${MARKET}plugin_categories`,
    status: 500,
    body: { error: { message: 'Closed for lunch' } },
    times: 1,
  });
  await scrollToEnd(ann);
  await shows(ann, 'Closed for lunch');
  const asked = (await askedFor(service, 'plugins')).length;
  await press(ann, 'Retry');
  await expect.poll(() => cards(ann).count()).toBe(20);
  // Retry starts over at page 1. The list has a single entry, so nothing was asked between the
  // failure and the press either.
  expect((await askedFor(service, 'plugins')).slice(asked).map((query) => query.get('page'))).toEqual(['1']);
});

test('a skill opens with its text, which runs nothing, and its versions', async ({ newProfile, service }) => {
  const releaseNotes = plugins(service.service).get('release-notes');
  const [skillMd] = releaseNotes ? attachmentsOf(releaseNotes) : [];
  // Three ways to run code: a script element, an event handler and a javascript: link. If one of
  // the first two ran, window.ran would exist; the third must not even become a link.
  const evil = '<script>window.ran=1</script><img src=x onerror="window.ran=1">[go](javascript:window.ran=1)';
  // Changes the attachment in place, so the service hands out this text. Were the attachment
  // missing, the assignment would go to a throwaway object and the wait for "Read me" would fail.
  Object.assign(skillMd ?? {}, {
    raw_content: `---\nname: release-notes\n__proto__: odd\n---\n\n# Read me\n\n${evil}\n`,
  });

  const ann = await openMarkets(await newProfile({ user: 'ann' }));
  await button(ann, 'Release notes Ann Lee').press('Enter');
  const detail = ann.getByRole('dialog', { name: 'Release notes' });
  await detail.getByRole('heading', { name: 'Read me' }).waitFor();
  // A key named __proto__ has to come out as an ordinary row; set carelessly on a plain object, it
  // would vanish.
  await detail.getByRole('row', { name: '__proto__ odd' }).waitFor();
  expect(await detail.getByRole('link').count()).toBe(0);
  expect(await ann.evaluate(() => 'ran' in window)).toBe(false);
  // The market offers no way to change even one's own skill.
  expect(await detail.getByRole('button', { name: /^(Edit|Delete)/ }).count()).toBe(0);
  expect((await service.requests(`${MARKET}metrics/track`)).map(({ body }) => body)).toEqual([
    { resource_type: 'plugin', resource_id: 'release-notes', event_type: 'view' },
  ]);

  await service.fault({ path: `${MARKET}plugins/versions`, status: 500, times: 1 });
  await detail.getByRole('tab', { name: 'Version History' }).click();
  await detail.getByRole('button', { name: 'Retry' }).click();
  const versions = detail.getByRole('list', { name: 'Version History' }).getByRole('listitem');
  expect(await versions.first().innerText()).toMatch(/^v1\.2\.9\s*Latest/);
  await ann.keyboard.press('Escape');

  // Deleted only after the cards have loaded: the page still lists the skill, and the click finds
  // out that it is gone.
  plugins(service.service).delete('map-legend');
  await card(ann, 'Map legend').click();
  await shows(ann, 'Skill does not exist or has been deleted');
});

test('a skill goes to a bot as a prompt that names it, the space and the service', async ({ newProfile, service }) => {
  const ann = await openMarkets(await newProfile({ user: 'ann' }));
  await card(ann, 'Map legend').getByRole('button', { name: 'Add to Bot' }).click();
  const dialog = ann.getByRole('dialog', { name: 'Add to Bot' });
  const prompt = await dialog.locator('pre').innerText();
  expect(prompt.split('\n')).toHaveLength(35);
  for (const value of ['map-legend', service.origin]) expect(prompt).toContain(`\`${value}\``);
  // The button lies inside the card, but pressing it doesn't open the skill, so no view is
  // counted.
  expect(await service.requests(`${MARKET}metrics/track`)).toEqual([]);
  await dialog.getByRole('button', { name: 'Forward the prompt to a Bot to install' }).click();
  await heading(ann, 'Helper').waitFor();
  await log(ann).getByText('map-legend').first().waitFor();
});

test('another space shows its own skills only, also while they load', async ({ newProfile }) => {
  const ann = await openMarkets(await newProfile({ user: 'ann' }));
  // Keeps the new space in its loading state, so the test can see that the cards of the old one
  // are already gone.
  const release = await holdRequests(ann, '**/plugin_categories*');
  await chooseInSwitcher(ann, 'Blue Lab');
  await ann.getByRole('status', { name: 'Loading skills' }).waitFor();
  expect(await card(ann, 'Release notes').count()).toBe(0);
  release();
  await card(ann, 'Style guide').waitFor();
  expect(await card(ann, 'Release notes').count()).toBe(0);
});
