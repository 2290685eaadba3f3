/*
 * Cards are posted as Pilot, or as a person, and the tests look at what the page makes of them. A
 * card is either drawn by a renderer that is fetched when first needed, or shown as plain text.
 * The tests cover which cards are drawn, what a drawn card may reach, how much work it may cause,
 * how its words and dates look, and what happens to tables and progress cards. Checks that
 * something is absent follow a wait for something that came later, since a count of 0 proves
 * nothing on a page that is still loading.
 */
import { cardPayload, inKilnLook, progressCard } from '@service/bots/pilotCards';
import { expect } from 'vitest';
import { log, open, start } from '../chat/steps';
import { test } from '../support/journey';
import { shows } from '../support/steps';
import { askPilot, buttonIn, cardWith, OPS, openChat, pilotWrites } from './steps';

const HINT = "This card isn't supported in your current version. Please update the client to view it.";

/**
 * What is in more comes last, so it can add an id or a colour and also replace the other fields.
 */
const text = (words: string, more = {}) => ({ type: 'TextBlock', text: words, ...more });

test('only a sound card of a bot is drawn, and only then is the renderer fetched', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'uma' });
  const fetched: string[] = [];
  // Listens before the chat is opened, so that no early fetch of the renderer goes unnoticed.
  page.on('request', (request) => fetched.push(request.url()));
  await openChat(page, 'Ops');
  // Fields in more go over those of the finished payload, outside the card itself. That is how a
  // post gets another card_version or a forwarding sender.
  const post = (from: string, plain: string, more = {}, body = [text('Drawn')]) =>
    service.message({ from, ...OPS, payload: { ...cardPayload(plain, { body }), ...more } });

  await post('tom', 'From Tom');
  await post('tom', 'Forwarded', { forwarded_from_uid: 'pilot' });
  await post('pilot', 'Too new', { card_version: '1.7' });
  await post('pilot', 'Too large', {}, Array(201).fill(text('Drawn')));
  await cardWith(page, 'Too new').getByText(HINT).waitFor();
  await cardWith(page, 'Too large').waitFor();
  // The four are the card of Tom, the forwarded one, the one too new and the one too large. The
  // hint to update belongs to the one too new alone.
  expect(await log(page).locator('.vz-interactive-card__plain').count()).toBe(4);
  expect(await log(page).getByText(HINT).count()).toBe(1);
  expect(fetched.filter((url) => url.includes('renderZunoCard'))).toEqual([]);

  // The first fetch of the renderer fails. The card shows its plain text meanwhile and has to be
  // drawn by a later attempt.
  await page.route('**/renderZunoCard*.js', (route) => route.abort(), { times: 1 });
  await post('pilot', 'From Pilot');
  await cardWith(page, 'From Pilot').waitFor();
  await cardWith(page, 'Drawn').waitFor();
  // With the renderer loaded, the four earlier cards must still be plain. The large one alone
  // would add 201 matches.
  expect(await log(page).getByText('Drawn').count()).toBe(1);
});

test('a hostile card reaches nothing outside itself, and a lavish one loses nothing', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ivy' });
  // The list ends with a card, which is to be drawn as soon as its chat is opened.
  const renderer = page.waitForRequest(/renderZunoCard/);
  await start(page);
  await renderer;
  await open(page, 'Pilot');
  const requested: string[] = [];
  // Requests are noted before they are aborted, so the list holds each attempt. The quote and the
  // brackets in the background address must arrive escaped, as %27, %29 and %28. Otherwise they
  // would end the address and begin a second one that leads to the leak.
  await page.route(/\.invalid|leak/, (route) => {
    requested.push(route.request().url());
    return route.abort();
  });
  const leak = `${service.origin}/leak`;
  const svg = `data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg" onload="alert(1)"/>')}`;
  // Each block tries another way out: a script link, raw HTML, a Markdown picture, ids that are
  // names on window, pictures, and a background that breaks out of its CSS. The table starts
  // hidden, so that the buttons have something to show.
  const body = [
    text(`**Bold** [bait](javascript:alert(1)) <img src="${leak}" onerror="alert(1)"> ![](${leak})`, { id: 'ipc' }),
    { type: 'RichTextBlock', inlines: [{ type: 'TextRun', text: 'Run', id: '__POWERED_DESKTOP__' }] },
    { type: 'Image', url: leak },
    { type: 'Image', url: svg },
    { type: 'Container', backgroundImage: `https://a.invalid/x'),url('${leak}`, items: [text('On a picture')] },
    text('Passed', { id: 'zuno-badge-good-1' }),
    { type: 'Table', id: 'more', isVisible: false, columns: [{}], rows: [{ cells: [{ items: [text('Secret')] }] }] },
  ];
  // Seven buttons that all toggle the same table, one of them secondary. The first and the seventh
  // are pressed below, so neither the number nor the mode may cost a card its buttons.
  const actions = [1, 2, 3, 4, 5, 6, 7].map((number) => ({
    type: 'Action.ToggleVisibility',
    title: `Toggle ${number}`,
    targetElements: ['more'],
    mode: number === 1 ? 'secondary' : 'primary',
  }));
  await pilotWrites(service, inKilnLook(cardPayload('Hostile', { body, actions })));

  const card = cardWith(page, 'On a picture');
  await buttonIn(card, 'Toggle 7').click();
  await card.getByText('Secret').waitFor();
  // Copy comes with the table and has to go with it when the table is hidden again.
  await buttonIn(card, 'Copy').waitFor();
  await buttonIn(card, 'Toggle 1').click();
  await card.getByText('Secret').waitFor({ state: 'hidden' });
  expect(await buttonIn(card, 'Copy').count()).toBe(0);

  expect(await card.locator('strong').innerText()).toBe('Bold');
  // The words of the link stay although the link itself is dropped, as the next count shows.
  expect(await card.getByText('bait').count()).toBe(1);
  // The one source that a picture may have is the empty "data:,". Any other picture, the SVG
  // included, and any link would be counted.
  expect(await card.locator('a, img:not([src="data:,"])').count()).toBe(0);
  // Browsers make an element with an id available as a property of window, so an id taken over
  // from the card would show up here.
  expect(await page.evaluate(() => ['ipc', '__POWERED_DESKTOP__'].filter((name) => name in window))).toEqual([]);
  const badge = card.locator('.ac-textBlock', { hasText: 'Passed' });
  expect(await badge.evaluate((element) => getComputedStyle(element).borderRadius)).toBe('999px');
  // Once to look at it, and once to draw it where nobody may look.
  await expect.poll(() => [...new Set(requested)]).toEqual([`https://a.invalid/x%27%29,url%28%27${leak}`]);
});

test('no card holds up the page or buries the chat', async ({ newProfile, service }) => {
  const page = await openChat(await newProfile({ user: 'ivy' }), 'Pilot');
  // The list is used three times in the card, which makes 2,700 items if all of it is drawn as
  // Markdown.
  const list = '- a\n'.repeat(900);
  const facts = { type: 'FactSet', facts: [{ title: list, value: list }] };
  const body = [text('**Costly**'), text(list), facts];
  await pilotWrites(service, cardPayload('Lists', { minHeight: '999999999px', body }));
  const card = cardWith(page, '**Costly**');
  // The card asks for a height of 999,999,999 pixels and must not get it.
  expect(await card.evaluate((element) => element.clientHeight)).toBeLessThan(20_000);
  // Markdown is left undrawn for the whole card, which is also why the card is found by
  // "**Costly**" with its stars.
  expect(await card.locator('li').count()).toBe(0);

  await pilotWrites(service, cardPayload('Next', { body: [text('**Cheap**')] }));
  // The limit counts for one card at a time: the next one has its Markdown drawn again.
  await cardWith(page, 'Cheap').locator('strong').waitFor();
});

test('words stay whole and can be read, and dates speak the card’s language', async ({ newProfile, service }) => {
  const page = await openChat(await newProfile({ user: 'ivy' }), 'Pilot');
  // One word that must not be broken, several that may wrap between them, and one of 50 letters
  // that can't fit.
  const titles = ['Authentication', 'Submitted by all', 'x'.repeat(50)];
  const light = (words: string) => text(words, { color: 'Light' });
  const svg = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`;
  const body = [
    ...titles.map((title) => ({ type: 'FactSet', facts: [{ title, value: 'a long value '.repeat(9) }] })),
    light('Light'),
    { type: 'Container', backgroundImage: svg, items: [light('On a picture')] },
    text('{{DATE(2025-03-31T12:00:00Z)}}, {{DATE(2025-03-31T12:00:00Z, SHORT)}}'),
  ];
  await pilotWrites(service, cardPayload('', { lang: 'de', body }));
  const card = cardWith(page, 'Light');
  // A line is 20 pixels high, so a title of 40 pixels has two lines.
  const [word, words, endless] = await card
    .locator('.ac-fact-title > *')
    .evaluateAll((all) =>
      all.map(({ clientWidth, clientHeight }) => ({ width: clientWidth, lines: clientHeight / 20 })),
    );
  // The endless word is held at a width of 120 pixels instead of pushing the value aside.
  expect([word?.lines, words?.lines, endless?.width]).toEqual([1, 2, 120]);
  const colourOf = (words: string) =>
    card.getByText(words, { exact: true }).evaluate((element) => getComputedStyle(element).color);
  // Light text is white on a picture, while the same colour outside the container must be
  // something else. The first check is polled, since the colour may settle after the words appear.
  await expect.poll(() => colourOf('On a picture')).toBe('rgb(255, 255, 255)');
  expect(await colourOf('Light')).not.toBe('rgb(255, 255, 255)');
  // The first date has no format and the second has SHORT. Noon in UTC falls on the same day in
  // nearly all time zones.
  await card.getByText('31.3.2025, Mo., 31. März 2025').waitFor();
});

test('a table is copied with tabs, and a progress card left running is closed until its agent speaks', async ({
  newProfile,
  service,
}) => {
  // The test reads the clipboard back, which the browser refuses without these permissions.
  const page = await newProfile({ user: 'ivy', permissions: ['clipboard-read', 'clipboard-write'] });
  await openChat(page, 'Pilot');
  await buttonIn(await askPilot(page, '/table'), 'Copy').click();
  await shows(page, 'Copied');
  // The header comes first, cells are parted by tabs and rows by line breaks, with none at the
  // end.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(
    'Service\tVersion\tState\nweb\t2.4.1\tLive\napi\t1.9.0\tRolling out',
  );

  // The id is kept, because the edit below has to replace this very card.
  const { message_id } = await pilotWrites(service, progressCard(1));
  // The agent goes on to write something else while its card still says it is running, and that
  // makes the client close the card.
  await pilotWrites(service, { type: 1, content: 'All done.' });
  const card = cardWith(page, 'Deploying');
  await card.getByRole('status').getByText('Client fallback').waitFor();
  // The s flag lets the dots run across lines, so this checks the order too: first the notice,
  // then the title, then the step that was cut off.
  expect(await card.innerText()).toMatch(/Completed \(no terminal update received\).*⏳ Deploying.*⚠️ Run the tests/s);

  // An edit is word from the agent itself, so the card runs again with its next step and the
  // notice has to go.
  await service.edit(message_id, progressCard(2));
  await card.getByText('⏳ Publish the build').waitFor();
  expect(await card.getByRole('status').count()).toBe(0);
});
