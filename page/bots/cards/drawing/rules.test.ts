/*
 * Feeds typed samples to the helpers that prepare a card for drawing and compares the results with
 * exact expected values. The inline SVG check is tried on data addresses, the sanitizer on card
 * bodies, the Markdown converter on message texts, and the table extractor on nested rows. Each
 * test builds its own input, so no state passes between them and their order doesn't matter.
 */
import { expect, it } from 'vitest';
import { cardMarkdownToSafeHtml } from './cardMarkdown';
import { isSafeInlineImageDataUrl } from './inlineSvg';
import { sanitizeCardTree } from './sanitizeCard';
import { extractTableText } from './tableText';

/**
 * The parameters land between the media type and the comma, so a case can add a charset or
 * misplace the base64 mark. btoa throws on characters beyond Latin-1, so sources must keep to
 * those.
 */
const svg = (source: string, parameters = ';base64') => `data:image/svg+xml${parameters},${btoa(source)}`;

it('takes a plain inline SVG and nothing that could run, load or hide', () => {
  const sound = [
    svg('<svg/>', ';charset=UTF-8;base64'),
    svg('<?xml version="1.0"?>\n<!-- a --> <s:svg xmlns:s="a"><s:rect fill="url(#a)"/></s:svg>'),
    'data:image/svg+xml,%3Csvg%20/%3E',
  ];
  // Each part sits in an otherwise accepted picture, so it alone can cause the refusal. XML allows
  // a space before the equals sign, hence the odd handler.
  const inside = ['<script/>', '<s:foreignObject/>', '<g onload ="a"/>', '<a xlink:href="a"/>', '&#106;'];
  // The padded picture has 4107 characters, which base64 turns into 5476, and is refused for its
  // length alone.
  const unsound = [
    ...inside.map((part) => svg(`<svg>${part}</svg>`)),
    svg('<svg/>', ';base64;charset=utf-8'),
    svg('<!-- <svg/>'),
    svg('<html><svg/>'),
    svg(`<svg>${' '.repeat(4096)}</svg>`),
    'data:image/svg+xml,<svg />',
    "data:image/svg+xml,<svg/>')",
    'data:image/svg+xml,%3Csvg/%3E%',
    `data:image/png;base64,${btoa('<svg/>')}`,
  ];
  // One filter over both lists catches a sound address that is refused as well as an unsound one
  // that is let through.
  expect([...sound, ...unsound].filter(isSafeInlineImageDataUrl)).toEqual(sound);
});

it('drops what the validation never saw and every picture that is not https', () => {
  const body = [
    { type: 'Image', url: 'http://a.test/a.png', fallback: {}, requires: {} },
    { type: 'Container', backgroundImage: { url: "https://a.test/') x", fillMode: 'Repeat' } },
    { type: 'Container', backgroundImage: { url: 'http://a.test' } },
    { type: 'Action.OpenUrl', url: 'http://a.test', iconUrl: 'file:///a.png' },
  ];
  // The strict comparison matters: a refused address must leave no key at all, and toEqual would
  // also accept one that holds undefined. An http link stays on an action, since only pictures are
  // held to https.
  expect(sanitizeCardTree({ body }).body).toStrictEqual([
    { type: 'Image' },
    { type: 'Container', backgroundImage: { url: 'https://a.test/%27%29%20x', fillMode: 'Repeat' } },
    { type: 'Container' },
    { type: 'Action.OpenUrl', url: 'http://a.test' },
  ]);
});

it('makes texts of numbers, where the renderer wants texts', () => {
  const body = [
    { type: 'FactSet', facts: [{ title: 'CPU', value: 95 }] },
    { type: 'Input.Number', value: 5 },
  ];
  // The value of a number input must stay a number, though its key is among those made into texts.
  expect(sanitizeCardTree({ body }).body).toMatchObject([{ facts: [{ value: '95' }] }, { value: 5 }]);
});

it('keeps of Markdown only emphasis, lists and web links', () => {
  const html = cardMarkdownToSafeHtml('# Head\n\n*a* `b` <u>c</u> [d](mailto:d@a.test) [e](/e) [f](https://a.test)');
  expect(html).toContain(
    '<p>Head</p>\n<p><em>a</em> b c <span>d</span> [e](/e) <a href="https://a.test" target="_blank" rel="noopener noreferrer">f</a></p>',
  );
  // The filter keeps the texts for which the converter returns nothing. The last three samples do
  // yield HTML and so must drop out.
  const asTyped = ['1.9.0 - live', '*a'.repeat(9000), '-', '>', '---'];
  expect([...asTyped, '1. a', '- a', 'a &amp; b'].filter((text) => !cardMarkdownToSafeHtml(text))).toEqual(asTyped);
});

it('keeps the numbers of a list that skips some', () => {
  // A browser numbers list items one by one, so without its own value the second would show 4.
  expect(cardMarkdownToSafeHtml('3. Oktober\n24. Dezember')).toContain('<li value="24">Dezember</li>');
});

// Each pair holds what was typed and what a reader must see, with ⏎ for a line break. Entities are
// decoded once only: "&amp;lt;" shows as "&lt;", not as "<".
it.each([
  ['> 90%', '> 90%'],
  ['- >=5 **s**', '>=5 s'],
  ['[FIRING]: disk', '[FIRING]: disk'],
  ['30*20*10 `3*4` <https://a.test/1*2>', '30*20*10 3*4 https://a.test/1*2'],
  ['![Plan](https://a.test/1.png) ![](https://a.test/2.png)', 'Plan [Image]'],
  ['```npm i\nls\n```', 'npm i⏎\nls'],
  ['# Daily report\r\n__good so far__, a/__b-c__ and __d__', 'Daily report\ngood so far, a/__b-c__ and __d__'],
  ['__/__/____，共__人，实到__人 **__a b__**', '__/__/____，共__人，实到__人 __a b__'],
  ['[log][1]\n\n[1]: https://a.test', 'log'],
  ['count(*), sum(*): expected <string>', 'count(*), sum(*): expected <string>'],
  [String.raw`C:\Users\_a_ &lt; <font color="red">**5**</font>`, String.raw`C:\Users\_a_ < 5`],
  ['It&#x27;s **up**&hellip; &amp;lt;', "It's up… &lt;"],
  ['it`s <b>up</b>, don`t worry', 'it`s up, don`t worry'],
  ['**状态：**OK，**负责人：**Li', '状态：OK，负责人：Li'],
  ['  CPU: **95**\nDisk: 3<br>Net: 1', 'CPU: 95⏎\nDisk: 3⏎\nNet: 1'],
])('loses no sign of %j, and adds none', (text, shown) => {
  const drawing = document.createElement('div');
  // A br element adds nothing to textContent, so a lost break would go unnoticed without the
  // visible mark.
  drawing.innerHTML = (cardMarkdownToSafeHtml(text) ?? '').replaceAll('<br>', '⏎');
  expect(drawing.textContent?.trim()).toBe(shown);
});

it('copies what shows of a table, each cell on one line and in its column', () => {
  const text = (words: string, more = {}) => ({ type: 'TextBlock', text: words, ...more });
  const row = (...cells: unknown[][]) => ({ cells: cells.map((items) => ({ items })) });
  // The empty fact must leave no gap, and the one without a title no colon: together they read "k:
  // v w".
  const facts = { type: 'FactSet', facts: [{ title: 'k', value: 'v' }, {}, { value: 'w' }] };
  const rows = [
    row([], [text('a\n\tb'), text('c'), text('hidden', { isVisible: false })]),
    { ...row([text('hidden')], []), isVisible: false },
    row([{ type: 'ColumnSet', columns: [{ items: [facts] }] }], [{ type: 'Image', altText: 'd' }]),
  ];
  expect(extractTableText({ rows })).toBe('\ta b c\nk: v w\td');
  // Tabs and line feeds alone count as nothing to copy.
  expect(extractTableText({ rows: [row([], []), row([], [])] })).toBe('');
});
