import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { MarkdownContent } from '../MarkdownContent';
import { readText } from './readText';
import { TYPED_TEXTS } from './typedTexts';

const draw = (content: string) =>
  render(<MarkdownContent content={content} />).container.firstElementChild as HTMLElement;
const htmlOf = (content: string) =>
  draw(content)
    .innerHTML.replace(/<a [^>]*>/g, '<a>')
    .replaceAll('\n', '');
const signsOf = (text: string | null) => text?.replace(/\s/g, '');

it.each(TYPED_TEXTS)('shows %j as typed, in a message and in one line', (text) => {
  const message = draw(text);
  expect(signsOf(message.textContent)).toBe(signsOf(text));
  expect(message.querySelector('ul, ol, blockquote, h1')).toBeNull();
  expect(signsOf(readText(text))).toBe(signsOf(text));
});

it.each([
  [
    '这**非常**重要，**注意：**请看**“a”**',
    '这<strong>非常</strong>重要，<strong>注意：</strong>请看<strong>“a”</strong>',
  ],
  ['***so*** and *a **b** c*', '<em><strong>so</strong></em> and <em>a <strong>b</strong> c</em>'],
  ['**🚀 Done** in *$5*, (_draft_)', '<strong>🚀 Done</strong> in <em>$5</em>, (<em>draft</em>)'],
  ['**.env** in C:\\tmp, x = 2: `a`;', '<strong>.env</strong> in C:\\tmp, x = 2: <code>a</code>;'],
  ['**bold\nwords** `code\nin lines`', '<strong>bold<br>words</strong> <code>code in lines</code>'],
  ['on ~~Monday~~ Tuesday：~~3点~~ 4点', 'on <del>Monday</del> Tuesday：<del>3点</del> 4点'],
  ['Use `npm i -f` or *all* of `` a`b ``', 'Use <code>npm i -f</code> or <em>all</em> of <code>a`b</code>'],
  ['[a\nb](HTTPS://a.io "c") <https://a.io>', '<a>a<br>b</a> <a>https://a.io</a>'],
  ['[a][b] [b]\n\n[b]: https://a.io', '<a>a</a> <a>b</a>'],
  [String.raw`\*a\*, a\_b 5 \* 3`, '*a*, a_b 5 * 3'],
  // As the composer writes the words of a pasted link.
  [String.raw`[Q&amp;A&#58; \[x\_\]](https://a.io)`, '<a>Q&amp;A: [x_]</a>'],
  ['a\\\nb', 'a<br>b'],
])('reads the marks of %j', (content, html) => {
  expect(htmlOf(content)).toBe(`<p>${html}</p>`);
});

it.each([
  ['# Menu\n* soup\n\n## Today\nFish', 'h1 ul h2 p'],
  ['- 王五\n请假：李四', 'ul p'],
  ['1. a\n   more\n\n   - b\nc\n2. d', 'ol p ol'],
  ['> Coming?\nNo\n> > a\n> b', 'blockquote p blockquote'],
  ['So:\na | b\n-|-\n1 | 2\nc', 'p div p'],
  ['a\n---\nb\n\n***', 'p hr p hr'],
  ['Run:\n\n    npm test\n\nNow', 'p div p'],
  ['1. a\n   ```\n   # b\n   ```\n2. c', 'ol'],
  ['```\n# a\n\n- b', 'div'],
])('finds the blocks of %j', (content, tags) => {
  expect([...draw(content).children].map(({ localName }) => localName).join(' ')).toBe(tags);
});

it.each([
  ['- a\n  > b\n- c', '<ul><li>a<blockquote><p>b</p></blockquote></li><li>c</li></ul>'],
  ['- 设计组\n  - 小李\n  请假：小赵', '<ul><li><p>设计组</p><ul><li>小李</li></ul><p>请假：小赵</p></li></ul>'],
  ['0. a\n1. b', '<ol start="0"><li value="0">a</li><li value="1">b</li></ol>'],
])('gives each item of %j what is written below it', (content, html) => {
  expect(htmlOf(content)).toBe(html);
});

it('breaks a line in a table’s cell, where nobody can type one, and shows all cells', () => {
  const table = draw('|a|b|\n|-|-|\n|1<br>2|3 \\| `4\\|5`|6|');
  expect([...table.querySelectorAll('td')].map(({ innerHTML }) => innerHTML.replaceAll('\n', ''))).toEqual([
    '1<br>2',
    '3 | <code>4|5</code>',
    '6',
  ]);
});

it('keeps the blanks of code and columns, and leaves prose alone', () => {
  const alignedIn = (content: string) => [...draw(content).querySelectorAll('span')].map((line) => line.textContent);
  expect(alignedIn('  def f():\n    a = 1\n\n    return  a')).toEqual(['  def f():', '    a = 1', '    return  a']);
  expect(alignedIn('- run: |\n    npm ci\n  if: a')).toEqual(['  npm ci']);
  expect(alignedIn('name    age\nbob     5')).toEqual(['name    age', 'bob     5']);
  expect(alignedIn('One.  Two, **three** four\nfive')).toEqual([]);
});
