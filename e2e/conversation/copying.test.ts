import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { distanceToEnd, duringOutage, log, message, open, start, texts, topOf } from '../chat/steps';
import { card, scrollBackTo } from '../messages/showcaseSteps';
import { test } from '../support/journey';
import { highlighted, quote, quoting, SHOWCASE, sayInShowcase } from './viewSteps';

const said = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, at) => `Message ${first + at}${(first + at) % 50 ? '' : ' is $x^2$'}`);

async function copied(page: Page): Promise<string[]> {
  await page.keyboard.press('Control+C');
  const text = await page.evaluate(() => navigator.clipboard.readText());
  return text.split('\n').filter((line) => line.startsWith('Message '));
}

async function copiedByMenu(page: Page, text: Locator): Promise<string> {
  const read = () => page.evaluate(() => navigator.clipboard.readText());
  await page.evaluate(() => navigator.clipboard.writeText(''));
  await text.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Copy', exact: true }).click();
  await expect.poll(read).not.toBe('');
  return read();
}

/** As plain text and as HTML. */
const clipboard = (page: Page) =>
  page.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    return Promise.all((item?.types ?? []).map(async (type) => (await item?.getType(type))?.text()));
  });

test('what is selected is copied whole, also where it has left the view', async ({ newProfile, service }) => {
  const all = said(1, 201);
  service.seedMessages({ from: 'sam', ...SHOWCASE, count: 201, payload: (at) => ({ type: 1, content: all[at - 1] }) });
  await service.call(await service.signIn('tess'), 'PUT', 'conversation/clearUnread', { ...SHOWCASE, unread: 0 });
  const tess = await start(await newProfile({ user: 'tess', permissions: ['clipboard-read', 'clipboard-write'] }));
  await open(tess, 'Showcase');
  const textOf = (number: number) => message(tess, `Message ${number}`).locator('.vz-msg-text');

  // Up to where the list scrolls by itself, and loads more.
  await textOf(201).hover();
  await tess.mouse.down();
  const { x = 0, y = 0 } = (await log(tess).boundingBox()) ?? {};
  await tess.mouse.move(x + 200, y - 20, { steps: 3 });
  await textOf(185).waitFor({ state: 'detached' });
  await tess.mouse.move(x + 200, y + 200, { steps: 3 });
  await tess.mouse.up();
  const dragged = await copied(tess);
  expect(dragged.length).toBeGreaterThan(40);
  expect(dragged).toEqual(all.slice(-1 - dragged.length, -1));

  // Of everything, not even what is loaded meanwhile is missing, and few rows stay drawn for it.
  await log(tess).focus();
  await tess.keyboard.press('Control+A');
  await scrollBackTo(tess, textOf(61));
  const place = await topOf(textOf(61));
  expect(await copied(tess)).toEqual(expect.arrayContaining(said(61, 201)));
  expect(await topOf(textOf(61))).toBeCloseTo(place ?? 0, 0);
  await expect.poll(async () => (await texts(tess)).length).toBeLessThan(60);

  const toEnd = () => log(tess).evaluate((list) => list.scrollTo(0, list.scrollHeight));
  await toEnd();
  // The first click only ends the selection.
  await textOf(201).click();
  // Let go above the list, another ends with what is in view, not with all that is loaded.
  for (const left of [84, 200, 820]) {
    await toEnd();
    await textOf(201).click();
    await textOf(201).hover();
    await tess.mouse.down();
    await tess.mouse.move(x + left, y - 20, { steps: 3 });
    await tess.mouse.up();
    const [first = ''] = await copied(tess);
    expect(await topOf(message(tess, first))).toBeGreaterThan(y - 50);
  }

  // Three clicks reach to the next message, but mean the one.
  await toEnd();
  await textOf(199).click({ clickCount: 3 });
  expect(await copiedByMenu(tess, textOf(199))).toBe('Message 199');
  // Another message's menu copies that one, though macOS selects the word under a right click.
  await textOf(199).dblclick();
  await tess.evaluate(() => {
    const selectWord = () => getSelection()?.modify('extend', 'forward', 'word');
    window.addEventListener('contextmenu', selectWord, { capture: true, once: true });
  });
  expect(await copiedByMenu(tess, textOf(201))).toBe('Message 201');

  await toEnd();
  await textOf(198).click();
  await textOf(198).click();
  await (await scrollBackTo(tess, textOf(61))).click({ modifiers: ['Shift'] });
  expect(await copied(tess)).toEqual(said(62, 197));

  // The menu of any of them copies the same, also where neither end is in view.
  const byKeyboard = await clipboard(tess);
  await toEnd();
  await copiedByMenu(tess, await scrollBackTo(tess, textOf(130)));
  expect(await clipboard(tess)).toEqual(byKeyboard);

  // The keyboard goes on from where the selection ends, not from what is in view.
  await toEnd();
  await textOf(201).waitFor();
  await tess.keyboard.press('Shift+ArrowUp');
  expect(await copied(tess)).toEqual(said(61, 197));

  // The list is loaded anew, without the older rows. What is left of the selection must not pass for the whole.
  await duringOutage(service, [tess]);
  await expect.poll(() => tess.evaluate(() => String(getSelection()))).toBe('');
});

test('the name of a file between two texts is copied whole, and drawn as before', async ({ newProfile, service }) => {
  const name = 'Everything to check before the launch, version 12.md';
  const content = [
    { type: 'text', text: 'Read' },
    { type: 'file', name },
    { type: 'text', text: 'today' },
  ];
  await service.message({ from: 'sam', ...SHOWCASE, payload: { type: 14, content } });
  const tess = await start(await newProfile({ user: 'tess', permissions: ['clipboard-read', 'clipboard-write'] }));
  await open(tess, 'Showcase');
  const [read, today] = [log(tess).getByText('Read', { exact: true }), log(tess).getByText('today', { exact: true })];
  const drawn = await card(tess, name).boundingBox();
  await read.hover({ position: { x: 0, y: 5 } });
  await tess.mouse.down();
  await today.hover();
  await tess.mouse.up();
  await tess.keyboard.press('Control+C');
  expect((await clipboard(tess))[0]).toContain(`\n${name}\n`);
  expect(await copiedByMenu(tess, today)).toContain(`\n${name}\n`);
  expect(await card(tess, name).boundingBox()).toEqual(drawn);
});

test('what is selected or clicked at the end stays under the mouse while somebody writes, which shows after the release', async ({
  newProfile,
  service,
}) => {
  service.seedMessages({ from: 'sam', ...SHOWCASE, count: 60 });
  const asked = await sayInShowcase(service, 'sam', 'who comes?');
  await sayInShowcase(service, 'sam', 'I do', quoting(asked, 'who comes?'));
  await service.call(await service.signIn('tess'), 'PUT', 'conversation/clearUnread', { ...SHOWCASE, unread: 0 });
  const tess = await start(await newProfile({ user: 'tess' }));
  await open(tess, 'Showcase');
  const hear = async (content: string) => {
    await sayInShowcase(service, 'sam', content);
    await message(tess, content).waitFor();
  };
  const isAtEnd = () => expect.poll(() => distanceToEnd(tess)).toBeLessThan(2);

  // The row that shows who is typing is higher than the message that takes its place.
  const param = { ...SHOWCASE, from_uid: 'helper', from_name: 'Helper' };
  await service.command({ to: 'tess', cmd: 'typing', param });
  await log(tess)
    .getByRole('img', { name: /Helper/ })
    .waitFor();
  await isAtEnd();
  const { x = 0, y = 0, width = 0 } = (await message(tess, 'I do').locator('.vz-msg-text').boundingBox()) ?? {};
  await tess.mouse.move(x + 1, y + 5);
  await tess.mouse.down();
  await hear('me too');
  await tess.mouse.move(x + width / 2, y + 5);
  for (const content of ['and me', 'and Bo']) await hear(content);
  await tess.mouse.move(x + width + 5, y + 5);
  await tess.mouse.up();
  expect(await tess.evaluate(() => String(getSelection()))).toBe('I do');
  await isAtEnd();

  // A menu of the system has taken the release.
  await tess.mouse.down();
  await hear('wait');
  expect(await distanceToEnd(tess)).toBeGreaterThan(2);
  await tess.evaluate(() => document.dispatchEvent(new MouseEvent('mousemove')));
  await isAtEnd();
  await tess.mouse.up();

  await quote(tess, 'who comes?').hover();
  await tess.mouse.down();
  await hear('not me');
  await tess.mouse.up();
  await highlighted(tess).getByText('who comes?').waitFor();

  // Whoever has gone back meanwhile stays there.
  await log(tess).press('End');
  await isAtEnd();
  await tess.mouse.down();
  await tess.mouse.wheel(0, -200);
  await expect.poll(() => distanceToEnd(tess)).toBe(200);
  await tess.mouse.up();
  await hear('last one');
  expect(await distanceToEnd(tess)).toBeGreaterThan(200);
});
