/*
 * Renders Markdown and compares the texts of all elements that a selector finds, in their order on
 * the page.
 */
import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { Markdown } from './Markdown';

// '已经全部完成，请看' has nine characters, one over the limit for a short cell, so it is missing. A link
// counts by its text, not its address. `g()` is missing because the step doesn't go into `pre`.
it.each([
  [
    'keeps the short cells of a table in one line',
    '|状态|说明|\n|-|-|\n|**已完成**|已经全部完成，请看|\n|`进行中`|[仍需两周](https://a.io/long)|',
    '.vz-markdown__short-cell',
    ['状态', '说明', '已完成', '进行中', '仍需两周'],
  ],
  [
    'parts code and links from words that run from the right',
    'شاهد https://a.io/ و `f()`\n```\ng()\n```',
    '[dir=auto]',
    ['https://a.io/', 'f()'],
  ],
])('%s', (_, text, selector, expected) => {
  const { container } = render(<Markdown text={text} />);
  expect([...container.querySelectorAll(selector)].map(({ textContent }) => textContent)).toEqual(expected);
});
