/*
 * Checks what leaves through the clipboard and what is accepted back from it. Rich text is turned
 * into HTML and read again from its marker attribute, with and without the asynchronous clipboard.
 * Forged or oversized markers are fed to the reader directly. The last cases build small pages,
 * select parts of them, and look at what a copy event receives or which messages count as
 * selected.
 */
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { createRichTextContent, makeTextBlock } from '../text/richTextContent';
import { copyRichTextToClipboard } from './copyRichText';
import { extractZunoRichTextClipboardPayloadFromHtml as extract } from './payload';
import { buildRichTextHtml } from './richHtml';
import { isSelectedWithOthers } from './selection';
import { withSpelledLinks } from './writtenLinks';

/**
 * Encodes any value as a marker, without the checks of the real builder, so that malformed
 * payloads can be tested too.
 */
const encoded = (payload: unknown) => Buffer.from(JSON.stringify(payload)).toString('base64url');
/**
 * Leaves the tag unclosed, as the reader looks only for the attribute and doesn't parse the HTML.
 */
const readBlocks = (blocks: unknown[]) =>
  extract(`<p data-zuno-richtext="${encoded({ version: 1, blocks })}">`)?.blocks;

describe('a copied rich text', () => {
  // One test assigns `execCommand` straight to the document, where restoring mocks wouldn't remove
  // it.
  afterEach(() => Reflect.deleteProperty(document, 'execCommand'));

  it('is escaped HTML for others, and comes back to us as its blocks with their mentions', () => {
    vi.spyOn(ZERuv.dataSource, 'commonDataSource', 'get').mockReturnValue({
      getImageURL: (path: string) => path,
    } as never);
    const picture = { type: 'image', url: 'https://a.io/"x', name: '<a>', width: 4 };
    // The image without an address has nothing to rebuild, so it shows as a placeholder in the
    // HTML and is missing from the blocks read back.
    const blocks = [makeTextBlock('a<\n@'), { type: 'image' }, picture, { type: 'image', url: 'javascript:x' }];
    const content = createRichTextContent([...blocks, { type: 'file', name: 'a&b' }, makeTextBlock('嗨@Li')]);
    const li = { uid: 'li', offset: content.plain.indexOf('@Li'), length: 3 };
    // The first block is 4 characters long, so a mention from 3 to 6 runs over its end and belongs
    // to no single block. It must disappear, while `li` is kept.
    content.mention = { entities: [{ uid: 'across', offset: 3, length: 3 }, li] };

    const html = buildRichTextHtml(content);
    // The opening tag is cut off because it holds the long encoded payload.
    expect(html.replace(/^<div[^>]*>/, '')).toBe(
      'a&lt;<br>@[图片]<img src="https://a.io/&quot;x" alt="&lt;a&gt;" />[图片][文件] a&amp;b嗨@Li</div>',
    );
    // `toEqual` ignores keys that are undefined, so the absent sizes and names of the rebuilt
    // blocks don't matter. The mention moves from its place in the whole text to 1, right behind
    // the one character that opens its block.
    expect(extract(html)).toEqual({
      version: 1,
      plain: content.plain,
      blocks: [
        blocks[0],
        picture,
        blocks[3],
        content.content[4],
        { ...content.content[5], mentions: [{ ...li, offset: 1 }] },
      ],
    });
  });

  it('goes through a copy event where the clipboard refuses, and leaves nothing in the page', async () => {
    vi.spyOn(navigator.clipboard, 'write').mockRejectedValue(new Error('refused'));
    const clipboardData = new DataTransfer();
    // `dispatchEvent` answers false once a listener has prevented the default. The negation turns
    // that into the true of a successful command.
    document.execCommand = () =>
      !document.dispatchEvent(new ClipboardEvent('copy', { clipboardData, cancelable: true }));
    expect(await copyRichTextToClipboard(createRichTextContent([makeTextBlock('hi')]))).toBe(true);
    // Both flavours must carry the same words: the marker's `plain` is compared with the plain
    // text set beside it.
    expect(extract(clipboardData.getData('text/html'))?.plain).toBe(clipboardData.getData('text/plain'));
    expect(document.querySelector('[data-zuno-richtext]')).toBeNull();
  });
});

// Entities and backslash escapes in the words are resolved, a link whose words are its address is
// written once, and a blank parts two adjoining links. The cases mapped to themselves must come
// back untouched: links in code, pictures, blank words, relative targets, and texts with a heading
// or bold type.
it.each([
  [String.raw`see [Q&amp;A&#58; the \[map\]](https://a.io/m) now`, 'see Q&A: the [map] https://a.io/m now'],
  [
    String.raw`[https&#58;//a.io/log\_1](https://a.io/log_1), wow\![a](https://a.io/a)`,
    'https://a.io/log_1, wow!a https://a.io/a',
  ],
  [String.raw`[a \`b\`](https://a.io/a)[b](https://a.io/b).`, 'a `b` https://a.io/a b https://a.io/b.'],
  ['it`s [a](https://a.io/a), don`t worry', 'it`s a https://a.io/a, don`t worry'],
  ...[
    ...[
      '[ ](https://a.io/a)',
      '`[a](https://a.io/a)`',
      '```\n[a](https://a.io/a)\n```',
      '![a](https://a.io/a)',
      'a[i](x) [a](b.md) b',
    ],
    ...['# About\n\nSee [a](https://a.io/a).', '**New:** [a](https://a.io/a)'],
  ].map((same) => [same, same]),
])('copies the links of %j as their words and addresses', (text, copied) => {
  expect(withSpelledLinks(text)).toBe(copied);
});

describe('what a paste brings', () => {
  // A payload without blocks is still valid, so the cases below fail or pass by the form of the
  // attribute alone.
  const marker = encoded({ version: 1, blocks: [] });

  // Case, blanks around the equals sign and the kind of quotes make no difference. A longer
  // attribute name that merely ends in ours, a character outside the URL-safe alphabet and another
  // version are each refused.
  it.each([
    [`<div DATA-ZUNO-RICHTEXT = '${marker}'>`, true],
    [`<div data-zuno-richtext=${marker}>`, true],
    [`<div x-data-zuno-richtext="${marker}">`, false],
    [`<div data-zuno-richtext="${marker}+">`, false],
    ['<div data-zuno-richtext="bm90IGpzb24">', false],
    [`<div data-zuno-richtext="${encoded({ version: 2, blocks: [] })}">`, false],
  ])('is ours only when it says so properly: %s', (html, ours) => {
    expect(extract(html) !== undefined).toBe(ours);
  });

  it('is bounded in size, blocks, images and text', () => {
    // Base64 grows 200,000 characters to over 266,000, past the limit of 256,000 for a marker, so
    // nothing is decoded at all.
    expect(readBlocks([makeTextBlock('x'.repeat(200_000))])).toBeUndefined();
    expect(readBlocks(Array(150).fill({ type: 'file' }))).toHaveLength(100);
    // Of 25 images 20 are kept, and the file behind them still counts: surplus images are skipped
    // without ending the loop.
    expect(readBlocks([...Array(25).fill({ type: 'image', url: 'u' }), { type: 'file' }])).toHaveLength(21);

    // Rounded down, these become offsets 0, 9 and -1 with length 3. Only the first fits into the
    // five characters that remain of the text.
    const mentions = [0.9, 9, -1].map((offset) => ({ uid: 'li', offset, length: 3.5 }));
    const crossing = { type: 'text', text: '@Li and more', mentions };
    const blocks = [makeTextBlock('x'.repeat(19_995)), null, crossing, { type: 'image', url: 'u', width: '4' }];
    // With the budget spent, the late text ends the reading, so even the file after it is missing.
    expect(readBlocks([...blocks, makeTextBlock('late'), { type: 'file' }])?.slice(1)).toEqual([
      { type: 'text', text: '@Li a', mentions: [{ uid: 'li', offset: 0, length: 3 }] },
      { type: 'image', url: 'u' },
    ]);
  });
});

// From the table the link and the formulas' source survive, while ids, classes, the picture and
// the icon button go. A copy that starts in the input is left alone, so both flavours stay empty.
// Text shown as typed gives no HTML.
it.each([
  [
    'td',
    'tr',
    'it: $x^2$\\(x\\)',
    '<table><tbody><tr><td><a href="https://a.io/">it</a>: </td><td>$x^2$\\(x\\)</td></tr></tbody></table>',
  ],
  ['input', 'tr', '', ''],
  ['pre', 'pre', 'a b\n  c', ''],
])('a copy from <%s>, with <%s> selected in the page, takes "%s"', (from, selected, text, html) => {
  const page = document.body.appendChild(document.createElement('main'));
  onTestFinished(() => page.remove());
  const [link, hidden] = ['<a href="https://a.io/" id="a">it</a>', '<img src="/a.png"><button><svg></svg></button>'];
  const drawn = (tex: string) => `<span class="katex"><i>x</i><annotation>${tex}</annotation></span>`;
  const row = `<tr class="a"><td>${link}: </td><td>${drawn('x^2')}${drawn('x')}${hidden}</td></tr>`;
  const asTyped = '<pre class="vz-markdown vz-markdown--plain">a\u00a0b\n  c</pre>';
  page.innerHTML = `<div class="vz-markdown"><p>See</p><table><tbody>${row}</tbody></table></div>${asTyped}<input>`;
  // Only the contents of the row are selected, yet the expected HTML has the table around it,
  // since cells alone would lose their structure when pasted.
  getSelection()?.selectAllChildren(page.querySelector(selected) as Element);
  // It has to bubble, because it is dispatched on an inner element and the listener sits further
  // out.
  const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer(), bubbles: true, cancelable: true });
  page.querySelector(from)?.dispatchEvent(event);
  expect(['text/plain', 'text/html'].map((type) => event.clipboardData?.getData(type))).toEqual([text, html]);
});

it.each([
  ['up to its text, as three clicks on the one above do', 'p', [false, true]],
  ['up to its second line', 'p + p', [true, true]],
])('a selection that reaches %s', (_, end, held) => {
  const page = document.body.appendChild(document.createElement('main'));
  onTestFinished(() => page.remove());
  const message = (text: string) => `<article><time>9:41</time><div class="vz-markdown">${text}</div></article>`;
  page.innerHTML = message('<b>one</b>') + message('<p>two</p><p>three</p>');
  const [above, below] = page.children;
  // Offset 0 ends the selection before the paragraph's first character. At the first paragraph the
  // lower message has only its time covered, so it isn't held; at the second, `two` is covered and
  // both are.
  getSelection()?.setBaseAndExtent(page.querySelector('b') as Element, 0, page.querySelector(end) as Element, 0);
  expect([below, above].map((each) => isSelectedWithOthers(each as Element))).toEqual(held);
});
