/*
 * Follows text messages through the browser: sending and resending, reading as markdown, streaming
 * from a bot, copying, and opening the menu by key. A test first opens its own profile in the
 * showcase group or the bot's chat. Texts then arrive either from the page itself or through the
 * service, posted as tess, and rows are found again by words they contain. Clicks and waitFor wait
 * for the page, while count() and single reads look at once, so a read of something that changes
 * late is polled or comes after a wait.
 */
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { TYPED_TEXTS } from '@/messages/markdown/reading/typedTexts';
import { conversations, loadedTexts, log, message, rowIn, send, seqOf } from '../chat/steps';
import { test } from '../support/journey';
import { press, shows } from '../support/steps';
import { openShowcase } from './showcaseSteps';
import { heavyCodeFetched, openHelper, rowWith, sayInShowcase } from './textSteps';

/**
 * Page script may read and write the clipboard only with these permissions, and the copying tests
 * do both.
 */
const SAM = { user: 'sam', permissions: ['clipboard-read', 'clipboard-write'] };

const clipboardText = (page: Page) => page.evaluate(() => navigator.clipboard.readText());
const hasFocus = (element: Locator) => element.evaluate((own) => own === document.activeElement);

test('a muted member is told why a text stayed, and sends it once when allowed to', async ({ newProfile, service }) => {
  const owner = await service.signIn('sam');
  // The mute is in place before tess opens the page, so her very first send is refused.
  await service.call(owner, 'PUT', 'groups/showcase/members/tess', { forbidden: 1 });
  const tess = await openShowcase(await newProfile({ user: 'tess' }));
  await send(tess, 'hi');
  await message(tess, 'hi').getByText('You are muted, or all members are muted.').waitFor();

  await service.call(owner, 'PUT', 'groups/showcase/members/tess', { forbidden: 0 });
  await press(tess, 'Send again');
  await tess.getByRole('dialog', { name: 'Resend this message?' }).getByRole('button', { name: 'Yes' }).click();
  // The number has to be there before the alert is counted: count() doesn't wait, and could still
  // see the notice of the refused attempt.
  await expect.poll(() => seqOf(message(tess, 'hi'))).not.toBeNull();
  expect(await message(tess, 'hi').getByRole('alert').count()).toBe(0);

  // A second member sees what the service holds, not tess's own copy. One row proves that the
  // refused attempt and the resend didn't become two messages.
  const sam = await openShowcase(await newProfile(SAM));
  await message(sam, 'hi').waitFor();
  expect(await message(sam, 'hi').count()).toBe(1);
});

test('links end where the sentence goes on, and only safe ones are links', async ({ newProfile, service }) => {
  const page = await openShowcase(await newProfile(SAM));
  // Four cases in one text: an address that ends at a full-width comma, a tag that stays as typed,
  // and two bracketed links, one to a script and one without a scheme.
  await sayInShowcase(service, '官网：www.a.example/x，请看 <b>x</b> [a](javascript:alert(1)) [a](//h/s)');
  const row = rowWith(page, '官网：www.a.example/x，请看 <b>x</b> [a](javascript:alert(1)) [a](//h/s)');
  await row.waitFor();
  const links = await row
    .getByRole('link')
    .evaluateAll((all: HTMLAnchorElement[]) => all.map((a) => [a.text, a.href, a.target, a.dataset.zunoAutolink]));
  expect(links).toEqual([['www.a.example/x', 'http://www.a.example/x', '_blank', 'true']]);
});

test('what is pasted is read as typed: by row, in the list of chats and in a quotation', async ({
  newProfile,
  service,
}) => {
  const page = await openShowcase(await newProfile(SAM));
  // Whitespace is dropped on both sides, so this part compares only the signs and their order. The
  // code below checks line breaks and indents.
  const signsOf = (text: string) => text.replace(/\s/g, '');
  for (const content of TYPED_TEXTS) await sayInShowcase(service, content);
  // The group has older messages too, so only as many texts are taken from the end as were posted.
  const shown = async () => (await loadedTexts(page)).slice(-TYPED_TEXTS.length).map(signsOf);
  await expect.poll(shown, { timeout: 30_000 }).toEqual(TYPED_TEXTS.map(signsOf));

  const code = 'def f():\n    a = 1\n\n    return  a';
  // Read as markdown, the two asterisks of the quotation would pair up as emphasis and vanish.
  await sayInShowcase(service, code, { reply: { from_name: 'Sam', payload: { type: 1, content: 'a.*, b.*' } } });
  await log(page).evaluate((list) => list.scrollTo(0, list.scrollHeight));
  const row = rowWith(page, 'a.*, b.*').last();
  await row.getByText('a.*, b.*').waitFor();
  const text = row.locator('.vz-markdown');
  // The gap between blocks can come out as several line breaks, so runs of them count as one. The
  // blank line in the code is folded likewise, while the indents and the double space before the
  // last a must survive.
  expect((await text.innerText()).replace(/\n+/g, '\n')).toBe(code.replace('\n\n', '\n'));
  // getByText folds whitespace, so the line break and the indent count as single spaces here.
  await rowIn(conversations(page), 'Showcase').getByText('def f(): a = 1').waitFor();
});

test('a price stays a price, and a message typesets 32 formulas at most', async ({ newProfile, service }) => {
  const page = await openShowcase(await newProfile(SAM));
  await sayInShowcase(service, '$x_1$ costs $5 and $6');
  // The powers run from 0 to 39. With 32 of the 40 typeset, 8 must still stand in the row as
  // typed, dollar signs included.
  await sayInShowcase(service, `Powers: ${Array.from({ length: 40 }, (_, power) => `$x^{${power}}$`).join(' ')}`);
  await expect.poll(() => rowWith(page, 'costs $5 and $6').locator('math').count()).toBe(1);
  await expect.poll(() => rowWith(page, 'Powers:').locator('math').count()).toBe(32);
  expect((await rowWith(page, 'Powers:').innerText()).match(/\$x\^\{\d+\}\$/g)).toHaveLength(8);
});

test('texts made to hold up the parser are shown, and the chat goes on', async ({ newProfile, service }) => {
  const page = await openShowcase(await newProfile(SAM));
  // A depth of 2 gives "*a *a word a* a*": every level opens before the word and closes after it.
  const nested = (depth: number, word: string) => `${'*a '.repeat(depth)}${word}${' a*'.repeat(depth)}`;
  const texts = { quoted: `${'>'.repeat(20_000)}quoted`, typed: nested(5000, 'typed'), parsed: nested(999, 'parsed') };
  for (const [word, text] of Object.entries(texts)) {
    await sayInShowcase(service, text);
    await rowWith(page, word).last().waitFor();
  }
  // An ordinary message afterwards proves that the page still takes in and draws new rows.
  await sayInShowcase(service, 'still here');
  await message(page, 'still here').waitFor();
});

test('a bot’s answer grows in one row, and brings the typesetter and highlighter along', async ({
  newProfile,
  service,
}) => {
  // Masked as it comes in, it reads as it does after a reload.
  service.prohibitWord('hello');
  const page = await openHelper(await newProfile(SAM), service);
  // Taken before anything is sent: the greeting is plain, so whatever is fetched later is due to
  // the answer.
  expect(await heavyCodeFetched(page)).toEqual([]);

  // The answer takes a third of a second, so its stages are noted from inside the page.
  const stages = await page.evaluateHandle(() => {
    // Each entry is one combination of parts that stood in the page together, named in the order
    // of the list below. So "code copy" means a block with its button and no cursor, and "cursor
    // code copy" would be a button offered while the text still grows.
    const seen = new Set<string>();
    const parts = { typing: '.vz-msg-typing', cursor: '.vz-stream-cursor', code: 'pre', copy: '.vz-code button' };
    const present = () => Object.entries(parts).flatMap(([name, css]) => (document.querySelector(css) ? name : []));
    new MutationObserver(() => seen.add(present().join(' '))).observe(document.body, {
      childList: true,
      subtree: true,
    });
    // Handed out as a handle, not a copy, so the observer goes on filling the same set until it is
    // read below.
    return seen;
  });
  // Two words of five letters each, which the copied code has to give as 2 and 10.
  await send(page, 'hello world');
  const answer = rowWith(page, 'You asked');
  await answer.getByRole('button', { name: 'Copy code' }).click();
  await shows(page, 'Code copied');
  expect(await clipboardText(page)).toBe('{\n  "words": 2,\n  "letters": 10\n}');
  const seen = await stages.evaluate((all) => [...all]);
  expect(seen).toEqual(expect.arrayContaining(['typing', 'cursor', 'code copy']));
  expect(seen).not.toContain('cursor code copy');

  const finished = async () => {
    // Typesetting and highlighting come late and can change the text of the row, so it is read
    // only after both.
    await Promise.all([answer.locator('math').waitFor(), answer.locator('.hljs-number').first().waitFor()]);
    return answer.innerText();
  };
  const streamed = await finished();
  // Sorted, since either download may end first. It has to be checked before the reload, which
  // starts the page's list of resources anew.
  expect((await heavyCodeFetched(page)).sort()).toEqual(['highlight', 'mathSteps']);
  await page.reload();
  await page.getByRole('list', { name: 'Conversation list' }).getByTitle('Helper', { exact: true }).click();
  expect(await finished()).toBe(streamed);
});

test('a selection is copied with its emoji, and a rich text with its blocks', async ({ newProfile, service }) => {
  const page = await openShowcase(await newProfile(SAM));
  await sayInShowcase(service, '👍很好👍谢谢👍 and the rest');
  const text = rowWith(page, 'and the rest').getByRole('paragraph');
  // The offsets count child nodes, not characters: three emoji and the two words between them make
  // five, and the rest of the sentence stays outside.
  await text.evaluate((line) => getSelection()?.setBaseAndExtent(line, 0, line, 5));
  // The click lands near the start of the line, within the selection, so that it isn't given up.
  await text.click({ button: 'right', position: { x: 30, y: 10 } });
  await page.getByRole('menuitem', { name: 'Copy', exact: true }).click();
  await expect.poll(() => clipboardText(page)).toBe('👍很好👍谢谢👍');

  await rowWith(page, 'The poster is back').getByText('The order for the frames').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Copy', exact: true }).click();
  await expect.poll(() => clipboardText(page)).toContain('printer:[图片]The order');
  const html = () =>
    page.evaluate(async () => (await (await navigator.clipboard.read())[0]?.getType('text/html'))?.text());
  expect(await html()).toMatch(/data-zuno-richtext="[\w-]+".*<img src="http/);

  // Word processors leave out what stands in a button, and underline what has a rule about gaps of its own.
  await rowWith(page, 'and the rest').evaluate((row) => getSelection()?.selectAllChildren(row));
  await page.keyboard.press('ControlOrMeta+C');
  // The clipboard still holds the HTML of the copy before, so the new one is awaited by the
  // sender's name. Only then does the missing style mean anything.
  await expect.poll(html).toContain('Tess Vale</span>');
  expect(await html()).not.toContain('text-autospace');
});

test('formulas are copied as they were typed, by the menu and by the browser', async ({ newProfile, service }) => {
  const page = await openShowcase(await newProfile(SAM));
  const typed = 'Some $10^3$ of them 👍, and\n\n- $x_1$\n- one';
  await sayInShowcase(service, `${typed}\n\nmore`);
  const text = rowWith(page, 'of them').locator('.vz-markdown');
  await text.locator('math').last().waitFor();
  const select = () =>
    text.evaluate((own) => {
      // From the start of the first paragraph to the end of the last list item, which leaves out
      // the closing "more".
      const [first, last] = [own.querySelector('p'), own.querySelector('li:last-child')];
      if (first && last) getSelection()?.setBaseAndExtent(first, 0, last, last.childNodes.length);
    });
  const clean = async () => (await clipboardText(page)).replace(/\n+/g, '\n');

  await select();
  await page.keyboard.press('ControlOrMeta+C');
  await expect.poll(clean).toBe(typed.replace(/\n+/g, '\n'));
  // Emptied in between, or the check of the menu would pass on what the keyboard copied.
  await page.evaluate(() => navigator.clipboard.writeText(''));
  await text.locator('li').last().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Copy', exact: true }).click();
  await expect.poll(clean).toBe(typed.replace(/\n+/g, '\n'));

  // From inside the drawn form.
  await text.evaluate((own) => {
    // Only the first piece of the drawn formula is selected, yet its whole source is expected.
    const digits = own.querySelector('.katex-html .mord')?.firstChild;
    if (digits) getSelection()?.setBaseAndExtent(digits, 0, digits, 1);
  });
  await page.keyboard.press('ControlOrMeta+C');
  await expect.poll(clean).toBe('$10^3$');
});

test('the keyboard reaches a message’s menu, which stays inside the window', async ({ newProfile, service }) => {
  const page = await openShowcase(await newProfile(SAM));
  await sayInShowcase(service, 'by key');
  const row = message(page, 'by key');
  const body = row.getByRole('group');
  // The sender's button comes just before the message body in the tab order, so one Tab reaches
  // the body.
  await row.getByRole('button', { name: 'Tess Vale', exact: true }).focus();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+F10');

  const [menu, items] = [page.getByRole('menu'), page.getByRole('menuitem')];
  await expect.poll(() => hasFocus(items.first())).toBe(true);
  const [opened, anchor] = [await menu.boundingBox(), await body.boundingBox()];
  // A missing box turns into NaN, which is not less than 32, so the check fails then too.
  expect(Math.abs(Number(opened?.x) - Number(anchor?.x))).toBeLessThan(32);
  // Up from the first item goes round to the last.
  await page.keyboard.press('ArrowUp');
  expect(await hasFocus(items.last())).toBe(true);
  await page.keyboard.press('Escape');
  await menu.waitFor({ state: 'hidden' });
  expect(await hasFocus(body)).toBe(true);

  await row.evaluate((own) => {
    // One pixel from the corner, where a menu opening to the right and down would leave the
    // window. It has to be moved back until 8 pixels are free on both sides.
    own.dispatchEvent(
      new MouseEvent('contextmenu', { bubbles: true, clientX: innerWidth - 1, clientY: innerHeight - 1 }),
    );
  });
  const gaps = () =>
    menu.evaluate((own) => {
      const { right, bottom } = own.getBoundingClientRect();
      return [innerWidth - right, innerHeight - bottom].map(Math.round);
    });
  await expect.poll(gaps).toEqual([8, 8]);
  await page.mouse.click(10, 400, { button: 'right' });
  await menu.waitFor({ state: 'hidden' });
});
