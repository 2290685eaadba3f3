/*
 * Follows the connectors of the market as a visitor sees them: paging, filters, failures, copying
 * and a change of space. Each journey starts from a list that has loaded, and many checks compare
 * the cards with the queries that the service received. Failures are set to happen once, so that
 * the following retry gets a proper answer.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, chooseInSwitcher, press, shows } from '../support/steps';
import { askedFor, card, cards, MARKET, marketEntry, marketPage, openMarkets } from './steps';

const searchField = (page: Page) => page.getByRole('searchbox', { name: 'Search name or description...' });

async function openConnectors(page: Page): Promise<Page> {
  await openMarkets(page);
  await marketEntry(page, 'MCP').click();
  await marketPage(page, 'Connectors').waitFor();
  // Waiting for a card, and not just for the page, means that the first list has arrived before a
  // journey sets a fault or counts anything.
  await card(page, 'Trail Notes').waitFor();
  return page;
}

/**
 * Other kinds of plugin are asked for at the same path, so the queries are narrowed to connectors.
 * They stay in the order of arrival, and the last one is the newest.
 */
const connectorQueries = async (service: Parameters<typeof askedFor>[0]) =>
  (await askedFor(service, 'plugins')).filter((query) => query.get('plugin_type') === 'connector');

test('connectors fill a large window, and their filters survive a reload', async ({ newProfile, service }) => {
  const chen = await openConnectors(await newProfile({ user: 'chen', viewport: { width: 2400, height: 2400 } }));
  // Nothing is scrolled: the end stays in view until there is no further page.
  await shows(chen, "You've reached the end");
  // A full page of 20 and a second one with the remaining 4.
  expect(await cards(chen).count()).toBe(24);
  const [first, second] = await connectorQueries(service);
  expect(`${first}`).toMatch(/&sort=comprehensive&page_size=20&page=1$/);
  expect(second?.get('page')).toBe('2');
  const categories = chen.getByRole('group', { name: 'Category' });
  expect(await categories.getByRole('button').allInnerTexts()).not.toContain(expect.stringContaining('Design'));

  await button(chen, 'Tags').click();
  // The two choices are made in one opening of the list. Together they narrow the cards to one,
  // and both must be in a single query.
  for (const tag of ['maps', 'notes']) await chen.getByRole('option', { name: tag, exact: true }).click();
  await expect.poll(() => cards(chen).count()).toBe(1);
  expect((await connectorQueries(service)).at(-1)?.getAll('tag')).toEqual(['maps', 'notes']);
  await chen.reload();
  await card(chen, 'Trail Notes').waitFor();
  expect(await cards(chen).count()).toBe(1);
  // After the reload the page has to ask with both tags by itself, as nothing was chosen again.
  expect((await connectorQueries(service)).at(-1)?.getAll('tag')).toEqual(['maps', 'notes']);
});

test('a failed list says why, and a failed further page keeps what is there', async ({ newProfile, service }) => {
  // The window is low enough that the end of the first 20 cards is out of view, so the second page
  // waits for scrolling.
  const chen = await openConnectors(await newProfile({ user: 'chen', viewport: { width: 960, height: 600 } }));
  const failOnce = () => service.fault({ path: `${MARKET}plugins`, status: 500, times: 1 });
  await failOnce();
  // Another order asks for the list anew, and this request meets the fault.
  await press(chen, 'Latest');
  await shows(chen, 'The service is temporarily unavailable. Try again later.');
  await press(chen, 'Retry');
  await expect.poll(() => cards(chen).count()).toBe(20);

  // Set before the scrolling, since that is what sends the request for the second page.
  await failOnce();
  await cards(chen).last().scrollIntoViewIfNeeded();
  await shows(chen, 'The service is temporarily unavailable. Try again later.');
  // The message about the failure must not replace the 20 cards. Retry then adds the 4 that were
  // lacking.
  expect(await cards(chen).count()).toBe(20);
  await press(chen, 'Retry');
  await expect.poll(() => cards(chen).count()).toBe(24);
});

test('what is copied from a connector names its secrets and shows none', async ({ newProfile, service }) => {
  // Without these permissions the page could not be made to read the clipboard back below.
  const chen = await openConnectors(
    await newProfile({ user: 'chen', permissions: ['clipboard-read', 'clipboard-write'] }),
  );
  // The card's own button doesn't open the connector.
  await card(chen, 'Trail Notes').getByRole('button', { name: 'Add to Bot' }).click();
  await chen.getByRole('dialog', { name: 'Add to Bot' }).getByText('`trail-notes`').waitFor();
  await chen.keyboard.press('Escape');

  // The fault has to be in place before the card is opened, because opening it asks for the
  // detail.
  await service.fault({ path: `${MARKET}plugins/detail`, status: 500, times: 1 });
  await card(chen, 'Trail Notes').click();
  await press(chen, 'Retry');

  const detail = chen.getByRole('dialog', { name: 'Trail Notes' });
  await detail.getByRole('tab', { name: 'JSON' }).click();
  await detail.getByRole('button', { name: 'Copy' }).click();
  await shows(chen, 'Copied to clipboard');
  const copied = await chen.evaluate(() => navigator.clipboard.readText());
  // The key in the address and the Authorization header are replaced by a text telling the user to
  // fill them in. X-Region is an ordinary setting and keeps its value.
  expect(JSON.parse(copied)).toEqual({
    mcpServers: {
      'trail-notes': {
        type: 'streamable_http',
        url: 'https://notes.example/mcp?key=<把这里换成你的 key>',
        headers: { Authorization: '<把这里换成你的 Authorization>', 'X-Region': 'eu' },
      },
    },
  });
  // What is shown and what is copied must be the same text, or one of them could reveal what the
  // other hides.
  expect(await detail.locator('pre').innerText()).toBe(copied);
  await detail.getByRole('tab', { name: 'Prompt' }).click();
  expect(await detail.innerText()).not.toContain('abc123');
  // Exactly one view is counted, although the detail was asked for twice and the dialog for a bot
  // was opened before.
  expect((await service.requests(`${MARKET}metrics/track`)).map(({ body }) => body)).toEqual([
    { resource_type: 'plugin', resource_id: 'trail-notes', event_type: 'view' },
  ]);
});

test('a change of space keeps the words and shows nothing of the space before', async ({ newProfile, service }) => {
  const ann = await openConnectors(await newProfile({ user: 'ann' }));
  // The delay keeps the answer for the first space under way while the space is changed. If it
  // were still accepted on arrival, it would put foreign cards into the list.
  await service.fault({ path: `${MARKET}plugins`, delayMs: 1500, times: 1 });
  await searchField(ann).fill('t');
  // The space may be changed only once this query has gone out; otherwise there would be no late
  // answer to ignore.
  await expect.poll(async () => (await connectorQueries(service)).at(-1)?.get('q')).toBe('t');
  await chooseInSwitcher(ann, 'Blue Lab');
  await card(ann, 'Map Tiles').waitFor();
  // The three are the first list, the search for t and the same search in the other space.
  await expect.poll(async () => (await connectorQueries(service)).length).toBeGreaterThan(2);
  expect(await searchField(ann).inputValue()).toBe('t');
  expect(await cards(ann).count()).toBe(1);
});
