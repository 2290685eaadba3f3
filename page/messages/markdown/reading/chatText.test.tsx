/*
 * Checks how MarkdownContent draws typed messages, from signs that must stay as they are to marks,
 * blocks, items, fences and tables that must take effect. Most tests compare the page with
 * expected HTML or tag names, and some also compare the one-line form from readText. At the end,
 * random mixtures of marks and words look for letters that vanish, in combinations nobody would
 * list by hand.
 */
import { render, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { createRandom } from '@/im/conversation/testing/seededRandom';
import { MarkdownContent } from '../MarkdownContent';
import { readText } from './readText';
import { TYPED_TEXTS } from './typedTexts';

const draw = (content: string) =>
  render(<MarkdownContent content={content} />).container.firstElementChild as HTMLElement;
/**
 * Expected HTML can be written without addresses, as attributes of links are removed. Line breaks
 * in the HTML are dropped as well, so a break that matters has to be seen as <br>.
 */
const htmlOf = (content: string) =>
  draw(content)
    .innerHTML.replace(/<a [^>]*>/g, '<a>')
    .replaceAll('\n', '');
const signsOf = (text: string | null) => text?.replace(/\s/g, '');

it.each(TYPED_TEXTS)('shows %j as typed, in a message and in one line', (text) => {
  const message = draw(text);
  expect(signsOf(message.textContent)).toBe(signsOf(text));
  // Marks of lists and quotations would already be missing from the text. This also names the
  // blocks that must not arise, while another one, such as a table, is noticed only by its lost
  // signs.
  expect(message.querySelector('ul, ol, blockquote, h1')).toBeNull();
  expect(signsOf(readText(text))).toBe(signsOf(text));
});

// Signs that look like marks stand beside real ones: in "l'*API* d'*Alice* et 'a'*5*" the last
// pair stays as typed. The code over two lines is expected with a blank in "code in lines"; htmlOf
// would have removed a line break, so the blank must come from the drawing.
it.each([
  [
    '这**非常**重要，**注意：**请看**“a”**',
    '这<strong>非常</strong>重要，<strong>注意：</strong>请看<strong>“a”</strong>',
  ],
  [
    '完成了**登录页 重构**和**支付 对接**，要**快、准、狠**',
    '完成了<strong>登录页 重构</strong>和<strong>支付 对接</strong>，要<strong>快、准、狠</strong>',
  ],
  [
    '**✅ Done**/**❌ Open**, 前端/**@王明**, (**"a"**), ["**b**"]',
    '<strong>✅ Done</strong>/<strong>❌ Open</strong>, 前端/<strong>@王明</strong>, (<strong>"a"</strong>), ["<strong>b</strong>"]',
  ],
  ['***so*** and *a **b** c*', '<em><strong>so</strong></em> and <em>a <strong>b</strong> c</em>'],
  ['**🚀 Done** in *$5*, (_draft_)', '<strong>🚀 Done</strong> in <em>$5</em>, (<em>draft</em>)'],
  ['**.env** in C:\\tmp, x = 2: `a`;', '<strong>.env</strong> in C:\\tmp, x = 2: <code>a</code>;'],
  ['**bold\nwords** `code\nin lines`', '<strong>bold<br>words</strong> <code>code in lines</code>'],
  ['**$20** with A_B, or **$79**', '<strong>$20</strong> with A_B, or <strong>$79</strong>'],
  ["l'*API* d'*Alice* et 'a'*5*", "l'<em>API</em> d'<em>Alice</em> et 'a'*5*"],
  [
    'use the --force option *now*, *really* *good*',
    'use the --force option <em>now</em>, <em>really</em> <em>good</em>',
  ],
  ['on ~~Monday~~ Tuesday：~~3点~~ 4点', 'on <del>Monday</del> Tuesday：<del>3点</del> 4点'],
  ['Use `npm i -f` or *all* of `` a`b ``', 'Use <code>npm i -f</code> or <em>all</em> of <code>a`b</code>'],
  [
    'don`t run `a b` in the boys` `Map`, 用`c d`吧',
    'don`t run <code>a b</code> in the boys` <code>Map</code>, 用<code>c d</code>吧',
  ],
  ['步骤1`npm run a`，用git`git add .`提交', '步骤1<code>npm run a</code>，用git<code>git add .</code>提交'],
  ['UPDATE `main` is *green* again', 'UPDATE <code>main</code> is <em>green</em> again'],
  ['[a\nb](HTTPS://a.io "c") <https://a.io>', '<a>a<br>b</a> <a>https://a.io</a>'],
  ['[a][b] [b]\n\n[b]: https://a.io', '<a>a</a> <a>b</a>'],
  [String.raw`\*a\*, a\_b 5 \* 3`, '*a*, a_b 5 * 3'],
  ['`grep "a\\| b"` [`&a`](https://a.io)', '<code>grep "a\\| b"</code> <a><code>&amp;a</code></a>'],
  // As the composer writes the words of a pasted link.
  [String.raw`[Q&amp;A&#58; \[x\_\]](https://a.io)`, '<a>Q&amp;A: [x_]</a>'],
  [String.raw`wow\![a](https://a.io) (b)\![c\_](https://a.io)`, 'wow!<a>a</a> (b)!<a>c_</a>'],
  [
    '**Use** `a\\|b` **now**\n[log](https://a.io)',
    '<strong>Use</strong> <code>a\\|b</code> <strong>now</strong><br><a>log</a>',
  ],
  ['a\\\nb', 'a<br>b'],
  ['见https://a.io/_b_，请**先**看www.b.io吧', '见<a>https://a.io/_b_</a>，请<strong>先</strong>看<a>www.b.io</a>吧'],
  ['**见https://a.io**，[b](https://b.io/文)', '<strong>见<a>https://a.io</a></strong>，<a>b</a>'],
  ['check your `for`s and `map`s', 'check your <code>for</code>s and <code>map</code>s'],
])('reads the marks of %j', (content, html) => {
  expect(htmlOf(content)).toBe(`<p>${html}</p>`);
});

// The same sign may lead to different blocks. "=====" below "**A**" makes a heading, but "-----"
// below "**C**" is a rule, which gives "h1 p hr p". An open fence takes all that follows, so "# a"
// and "- b" stay within one "div".
it.each([
  ['# Menu\n* soup\n\n## Today\nFish', 'h1 ul h2 p'],
  ['- 王五\n请假：李四', 'ul p'],
  ['1. a\n   more\n\n   - b\nc\n2. d', 'ol p ol'],
  ['> Coming?\nNo\n> > a\n> b', 'blockquote p blockquote'],
  ['So:\na | b\n-|-\n1 | 2\nc', 'p div p'],
  ['a | b\n-|-\n1 | ```x```\n3 | ~~~\nc', 'div p'],
  ['a\n---\nb\n\n***', 'p hr p hr'],
  ['Run:\n\n    npm test\n\nNow', 'p div p'],
  ['1. a\n   ```\n   # b\n   ```\n2. c', 'ol'],
  ['```\n# a\n\n- b', 'div'],
  ['So: ```(a\n  b)``` or ```c``` or ```d\n```\n> e ```f\n> g```', 'p div p div blockquote'],
  ['Put ``` around it:\n```\na\n```', 'p div'],
  ['**A**\n=====\nb\n**C**\n-----\nd', 'h1 p hr p'],
  ['-----\n**A**\n-----', 'p'],
  ['- a ```(b\n  c)``` d\n- e', 'ul'],
  ['1. Begin with "```".\n2. Write.\n3. End with "```".', 'ol'],
])('finds the blocks of %j', (content, tags) => {
  expect([...draw(content).children].map(({ localName }) => localName).join(' ')).toBe(tags);
});

// Numbers are kept as written unless they are all 0 or all 1, so two items with 3 both get the
// value 3, and 0 and 1 stay too. A lone "+ bc" among items with "-" remains text of the item above
// it, while two of them form a list.
it.each([
  ['- a\n  > b\n- c', '<ul><li>a<blockquote><p>b</p></blockquote></li><li>c</li></ul>'],
  ['- 设计组\n  - 小李\n  请假：小赵', '<ul><li><p>设计组</p><ul><li>小李</li></ul><p>请假：小赵</p></li></ul>'],
  ['3. May a\n3. May b', '<ol start="3"><li value="3">May a</li><li value="3">May b</li></ol>'],
  ['0. a\n1. b', '<ol start="0"><li value="0">a</li><li value="1">b</li></ol>'],
  ['- a\n\t+ bc\n\t+ **d**', '<ul><li>a<ul><li>bc</li><li><strong>d</strong></li></ul></li></ul>'],
  ['- a\n  + bc\n  - de', '<ul><li>a<br>+ bc<ul><li>de</li></ul></li></ul>'],
  ['- [a]: b\n- [c]: https://a.io', '<ul><li>[a]: b</li><li>[c]: <a>https://a.io</a></li></ul>'],
])('gives each item of %j what is written below it', (content, html) => {
  // No paragraph is put around the expected HTML here, unlike for the marks above, since each
  // message is a list.
  expect(htmlOf(content)).toBe(html);
});

// Each row gives the message, the language and the code. "a" is taken for a language and leaves
// the code, but "ls" with nothing below it is the code itself. Indentation that belongs to the
// list is cut from a fenced block, as before "b" in the second row, while the nested item in the
// last row keeps its two blanks.
it.each([
  ['```npm i\nls\n```', '', 'npm i\nls\n'],
  ['- ~~~{"a": 1,\n  "b": 2}\n  ~~~', '', '{"a": 1,\n"b": 2}\n'],
  ['```a\nb```\n*c*', 'a', 'b\n'],
  ['```ls\n```', '', 'ls\n'],
  ['``` c++ \n*a\n```', 'c++', '*a\n'],
  ['- So: ```  (a `b`\n*c*``` is it', '', '  (a `b`\n*c*\n'],
  ['- a\n  - So: ```(b\n  *c*``` is it', '', '(b\n  *c*\n'],
])('takes only a word behind the fence of %j for a language', (content, language, code) => {
  // The first two children of the code block are its head, which carries the language, and its
  // text. An empty language must be present as an empty attribute, since a missing one would give
  // undefined.
  const [head, text] = draw(content).querySelectorAll<HTMLElement>('.vz-code > *');
  expect([head?.dataset.language, text?.textContent]).toEqual([language, code]);
});

it('breaks a line in a table’s cell, where nobody can type one, and shows all cells', () => {
  // The third cell has no head above it and must still be drawn. An escaped bar loses its
  // backslash even within code, but only in a table: elsewhere in these tests, code keeps it.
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
  // The item moves its lines in by two, so of the four blanks before "npm ci" two remain. "if: a"
  // then has none left and needs no span.
  expect(alignedIn('- run: |\n    npm ci\n  if: a')).toEqual(['  npm ci']);
  expect(alignedIn('name    age\nbob     5')).toEqual(['name    age', 'bob     5']);
  expect(alignedIn('One.  Two, **three** four\nfive')).toEqual([]);
});

it('shows each letter of a text, whatever stands around it', { timeout: 120_000 }, async () => {
  // Formulas appear only after a while. Waiting for one first lets the texts below, which may hold
  // "$" and "\\(", be drawn with formulas at work. The wait may take a minute, hence the longer
  // limit for the whole test.
  const { container } = render(<MarkdownContent content="$x^2$" />);
  await waitFor(() => expect(container.querySelector('.katex')).not.toBeNull(), { timeout: 60_000 });

  // The seed is a constant, so that a text that fails can be made again.
  const { below, pick } = createRandom(1);
  // Split at its blanks, so no piece may contain one. Blanks come from the next list, where a
  // single blank and a line break stand twice to be picked more often.
  const marks =
    '* ** _ ~~ ~~~ ` ``` $ $$ [ ] ]( ]: [^ ( ) < > ! \\ # | |-|- - 1. 3. + = : " & ^ { } / \\( \\) \\[ \\] https://a.io';
  const blanks = [' ', ' ', '\n', '\n', '\n\n', '\n- ', '\n> ', '\n```', '\n~~~', '    ', '\t'];
  const pieces = [...marks.split(' '), ...blanks];
  const words = ['one', 'two', 'six', 'ten', '你好', '谢谢', 'été'];
  // Pieces are joined without anything between them, so words can touch marks and each other:
  // "one" and "two" may become "onetwo".
  const textOf = (length: number) => Array.from({ length }, () => pick(below(3) ? pieces : words)).join('');
  const texts = Array.from({ length: 2000 }, () => textOf(2 + below(12)));

  // All messages share one container and are found by their place, which works only while each
  // draws exactly one element.
  const messages = render(texts.map((text) => <MarkdownContent key={text} content={text} />)).container.children;
  // Addresses are decoded because letters such as "你好" may stand in them as percent codes. None of
  // the pieces has a percent sign of its own, which decodeURI could fail on.
  for (const [place, text] of texts.entries()) {
    // Addresses, their titles and the language of code can be seen too, but are no text of the page.
    const beside = ['href', 'src', 'title', 'data-language'].flatMap((name) =>
      [...(messages[place]?.querySelectorAll(`[${name}]`) ?? [])].map((each) =>
        decodeURI(each.getAttribute(name) ?? ''),
      ),
    );
    for (const shown of [messages[place]?.textContent, readText(text)]) {
      const seen = [shown, ...beside].join(' ');
      // Each run of letters must be seen somewhere unbroken; order and number are not checked. The
      // text stands on both sides only so that a failure prints it beside the missing letters.
      expect([text, text.match(/\p{L}+/gu)?.filter((letters) => !seen.includes(letters)) ?? []]).toEqual([text, []]);
    }
  }
});
