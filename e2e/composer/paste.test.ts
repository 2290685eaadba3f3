/*
 * Feeds the message field from the clipboard and compares three views of the result: the
 * paragraphs on screen, the payload the service stored, and the text a later copy yields. Two ways
 * of pasting take part. The `paste` helper hands a made-up event to the field and leaves the real
 * clipboard alone, while Control+c, x and v go through the browser's clipboard, which needs the
 * two permissions where a test reads it back. `openShowcase` comes first, and `expectStored` then
 * reads the newest messages of that chat in order.
 */
import { expect } from 'vitest';
import { field, log, message, open, row } from '../chat/steps';
import { chooseInMenu } from '../conversation/viewSteps';
import { test } from '../support/journey';
import { button, shows } from '../support/steps';
import { expectStored, lines, openShowcase, PDF, PNG, paste } from './steps';

test('a web page can paste text, links and pictures, but no mention and no attachment of its own', async ({
  newProfile,
  service,
}) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  // Gathers requests to the outside host from before the first paste, so that a picture fetched
  // merely by being pasted would show up in the check at the end.
  const outside: string[] = [];
  sam.on('request', (request) => request.url().includes('outside.test') && outside.push(request.url()));

  // The stored text keeps the tab and the line break of this table, as the plain text has them.
  await paste(sam, {
    text: 'name\t12\n7',
    html: '<table><tr><td>name</td><td>12</td></tr><tr><td>7</td></tr></table>',
  });
  // Joins on to the 7 before it: the two breaks end that line and leave one empty line before
  // "end".
  await paste(sam, { text: '\n\nend' });
  await paste(sam, {
    html: `<span data-type="mention" data-id="-2" data-label="nice">nice</span>
      <span data-type="mention" data-id="tess" data-label="day">day</span>
      <span data-type="attachment" data-id="x" data-name="x.png" previewurl="https://outside.test/x.png"></span>`,
  });
  await sam.keyboard.press('Enter');
  const [text] = await expectStored(service, { type: 1, content: 'name\t12\n7\n\nend@nice @day [图片]' });
  // `expectStored` tolerates additional properties, so the absence of a mention has to be checked
  // by itself.
  expect(text).not.toHaveProperty('mention');

  await paste(sam, { text: 'docs', html: '<a href="https://outside.test/docs">docs</a>' });
  // The clipboard holds the picture twice, as an outside address and as a file. The file has to
  // win, or its name would not appear as the alternative text and the address would be requested.
  await paste(sam, { html: '<img src="https://outside.test/a.png">', file: PNG });
  await field(sam).getByAltText('a.png').waitFor();
  await paste(sam, { file: PDF });
  await sam.keyboard.press('Enter');
  // The document was pasted last but is stored first, ahead of the message with the words and the
  // picture.
  await expectStored(
    service,
    { type: 8, name: 'plan.pdf' },
    { type: 14, plain: 'docs https://outside.test/docs[图片]' },
  );
  await log(sam).getByRole('link', { name: 'https://outside.test/docs', exact: true }).waitFor();
  expect(outside).toEqual([]);
});

/**
 * Has what plain text lacks: two spaces that HTML shows as one, a list that starts at 2, a nested
 * list, a quote of two paragraphs, and preformatted lines with an empty one among them.
 */
const PAGE = `<h2>Plan</h2><p>Two ways,  see <a href="https://outside.test/map">Q&amp;A: the [map]</a>:</p>
  <ol start="2"><li>Walk<ul><li>rope</li><li>tent &amp; stove</li></ul></li><li>Drive</li></ol><p>She said:</p>
  <blockquote><p>Not on 2*3*4</p><p>or so</p></blockquote><pre>if (a) {
  b();

  c();
}</pre><p>Bye</p>`;
/**
 * One entry per paragraph of the field. The list counts on from its start, so Walk is 2 and Drive
 * is 3, and the nested items are indented by three, the width of "2. ". The gap between the quoted
 * paragraphs becomes a bare ">".
 */
const PASTED = [
  ...['Plan', '', 'Two ways, see Q&A: the [map]:', '', '2. Walk', '   - rope', '   - tent & stove', '3. Drive', ''],
  ...['She said:', '', '> Not on 2*3*4', '>', '> or so', '', 'if (a) {', '  b();', '', '  c();', '}', '', 'Bye'],
];

test('a page is pasted as it looks, read as it was pasted, and copied from its message once more', async ({
  newProfile,
  service,
}) => {
  const permissions = ['clipboard-read', 'clipboard-write'];
  const sam = await openShowcase(await newProfile({ user: 'sam', permissions }), service);
  await paste(sam, { html: PAGE });
  expect(await lines(sam)).toEqual(PASTED);
  await sam.keyboard.press('Enter');
  // The link is stored as Markdown, so characters of its words that could be read as syntax are
  // written as entities or with a backslash. `String.raw` keeps those backslashes. The asterisks
  // in 2*3*4 are stored as they are.
  const link = String.raw`[Q&amp;A&#58; the \[map\]](https://outside.test/map)`;
  const content = PASTED.join('\n').replace('Q&A: the [map]', link);
  await expectStored(service, { type: 1, content });

  const text = log(sam).locator('.vz-markdown').last();
  await text.getByRole('link', { name: 'Q&A: the [map]' }).waitFor();
  // Clicks one pixel inside the left edge of the first text, then Shift-clicks one pixel inside
  // the right edge of the last, so both are selected whole.
  const select = async (first: string, last: string) => {
    await text.getByText(first).click({ position: { x: 1, y: 5 } });
    const { width = 0 } = (await text.getByText(last).boundingBox()) ?? {};
    await text.getByText(last).click({ position: { x: width - 1, y: 5 }, modifiers: ['Shift'] });
  };
  await select('Plan', 'Bye');
  await sam.keyboard.press('Control+c');
  await field(sam).click();
  await sam.keyboard.press('Control+v');
  await expect.poll(() => lines(sam)).toEqual(PASTED);
  // The same round trip once more, now by cutting from the field itself.
  for (const key of ['a', 'x', 'v']) await sam.keyboard.press(`Control+${key}`);
  await expect.poll(() => lines(sam)).toEqual(PASTED);

  // Starts in the middle of the nested list. The copy must still have the indent and the number 3,
  // though the item numbered 2 is not selected.
  await select('rope', 'Drive');
  // The menu is opened on the selection, and its Copy takes the selected part rather than the
  // whole message.
  await text.getByText('Drive').click({ button: 'right' });
  await sam.getByRole('menuitem', { name: 'Copy', exact: true }).click();
  await expect
    .poll(() => sam.evaluate(() => navigator.clipboard.readText()))
    .toBe('   - rope\n   - tent & stove\n3. Drive');

  // The breaks without which an endless run can't be laid out are only drawn.
  const run = 'ก'.repeat(2500);
  await field(sam).fill('');
  await paste(sam, { text: run });
  await sam.keyboard.press('Control+a');
  await sam.keyboard.press('Control+x');
  // Cutting must give the bare run of 2500 letters, with none of the drawn breaks among them.
  expect(await sam.evaluate(() => navigator.clipboard.readText())).toBe(run);
  await sam.keyboard.press('Control+v');
  await sam.keyboard.press('Enter');
  await expectStored(service, { type: 1, content: run });
  await log(sam).getByText('กกก').last().click({ clickCount: 3 });
  await sam.keyboard.press('Control+c');
  // A triple click may take the end of the line along, hence the trim.
  expect((await sam.evaluate(() => navigator.clipboard.readText())).trim()).toBe(run);
});

test('linked words come back as a link from a draft and a recalled message, and are copied with their address', async ({
  newProfile,
  service,
}) => {
  const permissions = ['clipboard-read', 'clipboard-write'];
  const sam = await openShowcase(await newProfile({ user: 'sam', permissions }), service);
  const link = (text: string, page: string) => `<a href="https://outside.test/${page}">${text}</a>`;
  // Three kinds of link: words that are themselves the address, words full of Markdown syntax, and
  // words that directly follow a Chinese comma.
  await paste(sam, {
    html: `See ${link('https://outside.test/log_1', 'log_1')} and ${link('Q&amp;A: the [map]', 'q_a')}，${link('项目_文档', 'd')}`,
  });
  const pasted = 'See https://outside.test/log_1 and Q&A: the [map]，项目_文档';
  // Just two anchors are expected, because the first link's words equal its address and stay plain
  // text. The wait comes first, since the field may fill a moment after the chat opens.
  const isWhole = async () => {
    await field(sam).getByText('项目_文档').waitFor();
    expect(await lines(sam)).toEqual([pasted]);
    expect(await field(sam).locator('a').allTextContents()).toEqual(['Q&A: the [map]', '项目_文档']);
  };
  await open(sam, 'Packing list');
  await row(sam, 'Showcase').getByText(`[Draft] ${pasted}`).waitFor();
  await open(sam, 'Showcase');
  await isWhole();

  await field(sam).press('Enter');
  await chooseInMenu(message(sam, '项目_文档'), 'Copy');
  // The address follows the linked words after a space, but is not repeated where the words are
  // the address already.
  await expect
    .poll(() => sam.evaluate(() => navigator.clipboard.readText()))
    .toBe(
      'See https://outside.test/log_1 and Q&A: the [map] https://outside.test/q_a，项目_文档 https://outside.test/d',
    );
  await chooseInMenu(message(sam, '项目_文档'), 'Recall');
  await log(sam).getByRole('button', { name: 'Re-edit' }).last().click();
  await isWhole();
});

test('a picture and a mention can be cut and pasted within the field, and in another chat', async ({
  newProfile,
  service,
}) => {
  const sam = await openShowcase(
    await newProfile({ user: 'sam', permissions: ['clipboard-read', 'clipboard-write'] }),
    service,
  );
  await open(sam, 'Packing list');
  await sam.keyboard.type('@');
  await sam.getByRole('option', { name: 'Tess Vale' }).click();
  await paste(sam, { file: PNG });
  // The cut happens in the chat that the previous round left open. The first round pastes back
  // into Packing list, the second carries "for " and the rest over to Showcase, which is why the
  // stored text begins with "for for".
  for (const chat of ['Packing list', 'Showcase']) {
    await sam.keyboard.press('Control+a');
    await sam.keyboard.press('Control+x');
    await open(sam, chat);
    await sam.keyboard.type('for ');
    await sam.keyboard.press('Control+v');
    await field(sam).getByAltText('a.png').waitFor();
  }
  await sam.keyboard.press('Enter');
  // Unlike the imitated spans of a web page, a mention cut from the field keeps its user.
  await expectStored(service, { type: 14, plain: 'for for @Tess Vale [图片]', mention: { uids: ['tess'] } });
});

test('a secret is stopped before it enters the field, as is what a middle click elsewhere pastes', async ({
  newProfile,
  service,
}) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  await paste(sam, { text: `the key is sk-${'a'.repeat(20)}` });
  await shows(sam, 'Secret not pasted');
  await button(sam, 'Save in Secrets').waitFor();
  await row(sam, 'Packing list').click({ button: 'middle' });
  // The event is sent by hand to stand for the paste that a middle click on the chat list sets
  // off.
  await paste(sam, { text: 'as Firefox does' });
  expect(await lines(sam)).toEqual(['']);
});
