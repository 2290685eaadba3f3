// The text of HTML mails depends on the browser's parser, so the function runs in one.
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { beforeAll, expect } from 'vitest';
import type { getMessageText } from '@/mail/messageText';
import { test } from '../support/journey';

/**
 * Only var makes the name a property of globalThis for the type checker; let or const would not.
 */
declare global {
  var mailText: { getMessageText: typeof getMessageText };
}

/**
 * Filled once before the tests and put into the page of each by textsOf.
 */
let script = '';

// Bundles the function as a script that assigns its exports to the global mailText, because code
// run by page.evaluate cannot reach the imports made here. configFile: false keeps the project's
// Vite settings out, and write: false returns the result in memory instead of on disk.
beforeAll(async () => {
  const entry = fileURLToPath(new URL('../../page/mail/messageText.ts', import.meta.url));
  const lib = { entry, name: 'mailText', formats: ['iife' as const] };
  const [built] = (await build({ configFile: false, logLevel: 'error', build: { lib, write: false } })) as {
    output: Rolldown.OutputChunk[];
  }[];
  script = built?.output[0]?.code ?? '';
});

/**
 * The callback runs in the browser and sees nothing of this scope, so the bodies are handed over
 * as an argument. Each mail also gets the preview 'preview', which must come back when its HTML
 * has no visible text.
 */
async function textsOf(page: Page, bodies: string[]): Promise<string[]> {
  await page.addScriptTag({ content: script });
  return page.evaluate(
    (list) =>
      list.map((bodyHtml) =>
        globalThis.mailText.getMessageText({ bodyHtml, preview: 'preview' } as Parameters<typeof getMessageText>[0]),
      ),
    bodies,
  );
}

/**
 * Outside preformatted text, breaks are limited to one empty line: 'a<br><br><br>b' gives
 * 'a\n\nb', while a pre keeps all four of its line feeds. The last pair holds text that looks like
 * internal markers and must come out as text; the parser drops a raw NUL there and turns &#0; into
 * U+FFFD.
 */
const CASES: [html: string, text: string][] = [
  ['<p>Hello</p><p>World</p>', 'Hello\nWorld'],
  ['a<br><br><br>b', 'a\n\nb'],
  ['<div>a<br></div><div>b</div>', 'a\nb'],
  ['  one \n two&nbsp; three  ', 'one two three'],
  [
    '10<sup>3</sup> or <math><msup><mn>10</mn><mrow><mo>−</mo><mn>3</mn></mrow></msup><mspace/><mfrac><mn>1</mn><mn>2</mn></mfrac></math>',
    '10³ or 10⁻³1/2',
  ],
  ['<ul><li>a</li>\n<li>b</li></ul><table><tr><td>c</td><td>d</td></tr></table>', 'a\nb\nc\nd'],
  ['<pre>  if (x)\n   y()</pre>', '  if (x)\n   y()'],
  ['<p>Run</p><pre>  a\n\n\n\n  b</pre><p>now</p>', 'Run\n  a\n\n\n\n  b\nnow'],
  [
    '<pre>x <b style="white-space: normal">a   \n b</b>  <i style="white-space:pre-line">c   d\ne</i></pre>',
    'x a b  c d\ne',
  ],
  ['<div style="white-space:pre-wrap"><div>a  b</div><div>c</div></div>', 'a  b\nc'],
  ['<textarea>  typed\n  text</textarea>', '  typed\n  text'],
  [
    'a<span style="display:none">x</span><b hidden>x</b><style>b{}</style><script>x</script><template>x</template>b',
    'ab',
  ],
  ['<p style="visibility:hidden">x<b style="visibility:visible">shown</b><br>x</p>', 'shown'],
  ['<style>p { display: none }</style><p>shown</p>', 'shown'],
  ['<!--[if mso]><p>x</p><![endif]--><p hidden>x<p>a<table><tr><td hidden>x<td>b</table>', 'a\nb'],
  ['<b><p>one</b> two</p><p title="a > b" class=\'c"\'>it’s</p> 1 <2 <<!-- -->b>', 'one two\nit’s\n1 <2 <b>'],
  ['<style>a{}</style> <script>1</script> &nbsp;<p> </p>', 'preview'],
  ['\0zuno-mail-pre-0\0<pre> a</pre>&#0;zuno-mail-br&#0;', 'zuno-mail-pre-0\n a\n\uFFFDzuno-mail-br\uFFFD'],
];

/** Tags that are never closed, or whose ends don't count, each of which would take the parser minutes. */
const ENDLESS: string[] = [
  '<div>'.repeat(200_000),
  '<div><table><td></div></td></table>'.repeat(30_000),
  '<template>'.repeat(100_000) + '</template>'.repeat(100_000),
  `<p>${Array.from({ length: 2000 }, (_, place) => `<b a${place}>`).join('')}</p>${'<p></p>'.repeat(50_000)}`,
  `<a ${'="'.repeat(200_001)}">`,
];

// Each run of tags stands between two paragraphs. Finding both words with nothing but white space
// between them shows that reading got through to the end, within the time limit of the test.
test('a mail is read whose tags never end', async ({ newProfile }) => {
  const texts = await textsOf(
    await newProfile(),
    ENDLESS.map((tags) => `<p>First</p>${tags}<p>Last</p>`),
  );
  expect(texts).toEqual(ENDLESS.map(() => expect.stringMatching(/^First\s+Last$/)));
});

test('an HTML mail reads as a reader expects, and hides what a browser would', async ({ newProfile }) => {
  const texts = await textsOf(
    await newProfile(),
    CASES.map(([html]) => html),
  );
  // Each text is paired with its HTML again, so a failure shows which source it came from.
  expect(CASES.map(([html], index) => [html, texts[index]])).toEqual(CASES);
});
