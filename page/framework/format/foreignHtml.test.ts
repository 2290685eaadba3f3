/*
 * Checks that hostile markup is bounded before the browser's parser sees it, and that raised or
 * lowered text stays readable once only the text is kept.
 */
import { expect, it, vi } from 'vitest';
import { parseForeignHtml } from './foreignHtml';

it.each([
  ['a tag that never ends', `<p ${'a="b" '.repeat(2_000_000)}`],
  ['more tags than a mail has', '<ul><li>'.repeat(300_000)],
])('reads what stands before %s', (_name, rest) => {
  // The browser's own parser isn't what is tried here.
  const parseFromString = vi.fn((_html: string) => document.implementation.createHTMLDocument());
  // The stub catches the paired string, and its empty document gives the later steps a body to
  // work on.
  vi.stubGlobal(
    'DOMParser',
    class {
      parseFromString = parseFromString;
    },
  );
  parseForeignHtml(`<p>Dear customer</p>${rest}`);
  const paired = parseFromString.mock.lastCall?.[0] ?? '';
  expect(paired).toMatch(/^<body><p>Dear customer<\/p>/);
  // At full depth each further `<ul>` is dropped, while each `<li>` closes the last one and takes
  // its place. So the tag limit ends the count, just under 50,000.
  expect(paired.match(/<li>/g)?.length ?? 0).toBeLessThan(100_000);
});

// Characters that all have signs are replaced; otherwise a term gets `^` or `_`, with brackets if
// longer than one character.
it.each([
  ['10<sup>3</sup> kg, 10<sup>−3</sup>, H<sub>2</sub>O, e<sup>ix</sup>', '10³ kg, 10⁻³, H₂O, eⁱˣ'],
  ['x<span style="font-size: 0.6em; vertical-align:super;"><b>n+1</b></span>', 'xⁿ⁺¹'],
  ['A<sup>T</sup>, 2<sup>3/2</sup>, 2<sup>2<sup>3</sup></sup>, v<sub>MAX</sub>', 'A^T, 2^(3/2), 2^(2³), v_(MAX)'],
  [
    '<span class="katex"><span class="katex-mathml"><math><semantics><mrow><msup><mn>10</mn><mn>3</mn></msup><mo>=</mo><mfrac><mi>a</mi><mrow><mi>b</mi><mo>+</mo><msubsup><mi>c</mi><mn>1</mn><mn>2</mn></msubsup></mrow></mfrac></mrow><annotation encoding="application/x-tex">10^3</annotation></semantics></math></span><span class="katex-html" aria-hidden="true">103=b+c1a</span></span>',
    '10³=a/(b+c₁²)',
  ],
  ['The 1<sup>st</sup> of May<sup>[1]</sup><sup><a href="#2">2</a></sup>', 'The 1st of May[1]²'],
])('keeps the meaning of raised and lowered text: %s', (html, text) => {
  expect(parseForeignHtml(html).body.textContent).toBe(text);
});
