/*
 * Draws chat messages with MarkdownContent and compares the resulting page with the text that was
 * sent. Pasted texts must keep their signs, and the later cases fix which marks in a line, blocks,
 * fences, tables and aligned blanks take effect. These checks go through the whole component, so
 * they hold whatever steps it uses inside. The last test instead hands a tree made by hand to
 * nothingLostPlugin, to reach a state that correct reading should not produce.
 */
import { render } from '@testing-library/react';
import type { Element, Root } from 'hast';
import { expect, it } from 'vitest';
import { htmlNodeText } from '@/framework/markdown/htmlNodeText';
import { MarkdownContent } from '../MarkdownContent';
import { nothingLostPlugin } from './nothingLost';
import { PASTED_TEXTS } from './pastedTexts';
import { readText } from './readText';
import { asLetters } from './typedSigns';

/**
 * Takes the element of the message itself, without the container around it. Every call mounts into
 * a container of its own, so several draws in one test don't mix. The cast hides the null that an
 * empty rendering would give.
 */
const draw = (content: string) =>
  render(<MarkdownContent content={content} />).container.firstElementChild as HTMLElement;
/**
 * Blanks are dropped on both sides because a line break may become an element without text. A lost
 * or added sign is found this way, a changed blank is not. Null becomes undefined and so never
 * equals a string.
 */
const signsOf = (text: string | null) => text?.replace(/\s/g, '');

it.each(Object.entries(PASTED_TEXTS))('shows %s as typed, alone and one after the other', (_, texts) => {
  for (const text of texts) {
    expect(signsOf(draw(text).textContent)).toBe(signsOf(text));
    expect(signsOf(readText(text))).toBe(signsOf(text));
  }
  // In one message, a mark left open in one text could pair with one in a later text, which
  // drawing them singly can't show. The word between blank lines keeps their blocks apart. Texts
  // without a Latin letter or digit are left out.
  const together = texts.filter((text) => /[a-z\d]/i.test(text)).join('\n\nand\n\n');
  expect(signsOf(draw(together).textContent)).toBe(signsOf(together));
});

// Many rows hold marks that count beside signs that don't, as "foo-_(bar)_" or "~there~" next to
// "~~Hi~~", so a rule that is too strict or too loose fails in the same line.
it.each([
  [
    '*foo bar*, _foo_ **foo** __foo__ ***foo***',
    '<em>foo bar</em>, <em>foo</em> <strong>foo</strong> <strong>foo</strong> <em><strong>foo</strong></em>',
  ],
  ['*(**foo**)* **foo [bar](https://a.io)**', '<em>(<strong>foo</strong>)</em> <strong>foo <a>bar</a></strong>'],
  [
    '**U**nited, **a**/**b**, 这是**重点**内容',
    '<strong>U</strong>nited, <strong>a</strong>/<strong>b</strong>, 这是<strong>重点</strong>内容',
  ],
  ['这是*重点*内容，请*务必*注意', '这是<em>重点</em>内容，请<em>务必</em>注意'],
  ['她*非常*喜欢**年**度报告', '她<em>非常</em>喜欢<strong>年</strong>度报告'],
  ['Hello *world*, foo-_(bar)_', 'Hello <em>world</em>, foo-<em>(bar)</em>'],
  [
    'plain *italic* text, open *Settings* > *Voice*',
    'plain <em>italic</em> text, open <em>Settings</em> &gt; <em>Voice</em>',
  ],
  ['执行 `SELECT a FROM b`，再看 `c`', '执行 <code>SELECT a FROM b</code>，再看 <code>c</code>'],
  ['"*a*" is *very*-nice [*b*](https://a.io)', '"<em>a</em>" is <em>very</em>-nice <a><em>b</em></a>'],
  [
    'git is a *good* tool; with x = 5, `a` *or* `b`',
    'git is a <em>good</em> tool; with x = 5, <code>a</code> <em>or</em> <code>b</code>',
  ],
  [
    'Pick `a` from the `SQL` menu. SELECT is *new*',
    'Pick <code>a</code> from the <code>SQL</code> menu. SELECT is <em>new</em>',
  ],
  ['非常**非常**重要，**年**度', '非常<strong>非常</strong>重要，<strong>年</strong>度'],
  ['**负责人：**@Li，**价格：**$5', '<strong>负责人：</strong>@Li，<strong>价格：</strong>$5'],
  ['*Status:* open | *Owner:* Li', '<em>Status:</em> open | <em>Owner:</em> Li'],
  ['> 90% *of* **all**', '&gt; 90% <em>of</em> <strong>all</strong>'],
  ['~~Hi~~ Hello, ~there~ world!', '<del>Hi</del> Hello, ~there~ world!'],
  ['Use `npm i -f` with *all* of `` a`b ``', 'Use <code>npm i -f</code> with <em>all</em> of <code>a`b</code>'],
  ['[a](https://a.io "b") <https://a.io> <li@a.io>', '<a>a</a> <a>https://a.io</a> &lt;<a>li@a.io</a>&gt;'],
  // As the composer writes the words of a pasted link.
  [String.raw`[Q&amp;A&#58; \[x\]](https://a.io) a&amp;b &#58;`, '<a>Q&amp;A: [x]</a> a&amp;amp;b &amp;#58;'],
  [String.raw`Look\![Q&amp;A \*](https://a.io)`, 'Look!<a>Q&amp;A *</a>'],
  ['Https://a.io, [a](HTTP://a.io)', '<a>Https://a.io</a>, <a>a</a>'],
  ['[foo][bar] [bar]\n\n[bar]:\n  https://a.io', '<a>foo</a> <a>bar</a>'],
  [String.raw`\*a\* \_a\_ a\_b \[a](/b) \<br/> 5\*3 \$5`, '*a* _a_ a_b [a](/b) &lt;br/&gt; 5*3 $5'],
  [String.raw`\*a\*.`, '*a*.'],
  [String.raw`1\. a`, '1. a'],
  [String.raw`\# a`, '# a'],
  ['a\\\nb  \nc', 'a<br>b<br>c'],
  [`\`a ${asLetters('[b]')}\nc\``, '<code>a [b]c</code>'],
])('reads %j as it is meant', (content, html) => {
  // Links lose their attributes so that the expected text can say just <a>. Line breaks go too:
  // the code in the last row holds one between "[b]" and "c", yet is expected as "a [b]c". The
  // paragraph around it all proves that no other block came about.
  expect(
    draw(content)
      .innerHTML.replace(/<a [^>]*>/g, '<a>')
      .replaceAll('\n', ''),
  ).toBe(`<p>${html}</p>`);
});

it('strikes what is done, what was corrected and a former price', () => {
  // The square brackets around "~~" belong to the test, not to the message: they mark what must be
  // struck. "[x]" stays in the message, as no tilde follows its bracket.
  const texts = [
    ...[
      '- [~~买牛奶~~]\n- 交报告',
      '- [x] [~~我去买菜~~]',
      '待办：[~~打印纸~~]、[~~墨盒~~]、订书机',
      '✅[~~写周报~~]',
      '[~~此方案作废~~]',
    ],
    ...[
      '[~~周三~~]周四开会',
      '会议改到[~~周三~~]周四',
      '今天下午[~~3点~~]4点开会',
      '地点在[~~三楼~~]五楼',
      '请联系[~~张三~~]李四',
    ],
    ...['负责人是[~~经理~~]总监', '今晚吃[~~火锅~~]烧烤', '我[~~不~~]同意', '部署到[~~测试环境~~]生产环境'],
    ...[
      '现价99，原价[~~199~~]',
      '原价[~~￥1,299~~]现价￥999',
      '原价[~~100元~~]80元',
      'Now $15 [~~$20~~]',
      'on [~~Friday~~] Monday',
      '- [~~Buy milk~~] done',
    ],
  ];
  // "[~~周三~~]周四开会" is drawn as "~~周三~~周四开会". The struck "周三" is then wrapped again, to be compared
  // with the notation above.
  const struckIn = (text: string) =>
    [...draw(text.replace(/\[(~~.*?~~)\]/g, '$1')).querySelectorAll('del')].map(
      ({ textContent }) => `[~~${textContent}~~]`,
    );
  // Compares number and order of the struck parts as well. Each text needs at least one marked
  // part, since match gives null without any, which differs from an empty list.
  expect(texts.map(struckIn)).toEqual(texts.map((text) => text.match(/\[~~.*?~~\]/g)));
});

it.each([
  ['# a\nb\n\nA\n===\n## c ##', 'h1 p h1 h2'],
  ['# Menu\npizza margherita', 'h1 p'],
  ['# Build 42\nstatus: passed', 'h1 p'],
  ['# 通知\ngit 仓库已迁移', 'h1 p'],
  ['Two\nlines\n===', 'h1'],
  ['```\n#!/bin/sh\ncat <<EOF\n```\n- a', 'div ul'],
  ['```a\nb```\nc\n```\nd\n```\n- e', 'div p div ul'],
  ['See: ```js\na\n\nb\n```\nc和```\nd\n```', 'p div p div'],
  ['End it with ```\n\n```\na\n```\nb', 'p div p'],
  ['> a\n> b\n\n>c', 'blockquote blockquote'],
  ['> Coming?\nNo\n> - a\n> > b\nc', 'blockquote p blockquote p'],
  ['- a\n- b\n\n1) a\n2) b\n\n* [x] a', 'ul ol ul'],
  ['+ a\n+ b', 'ul'],
  ['a\n\n---\n\nb\n***\nc', 'p hr p hr p'],
  ['Run:\n\n    npm test', 'p div'],
  ['a | b\n:-: | -\n1 | 2', 'div'],
  ['```\n```', 'div'],
])('keeps the blocks of %j', (content, tags) => {
  // Looks only at the direct children of the message, so a list within a quotation doesn't appear.
  // Code and tables both show up as "div".
  expect([...draw(content).children].map(({ localName }) => localName).join(' ')).toBe(tags);
});

it('takes a fence for what it is, and its first line for code where that names no language', () => {
  const code = 'SELECT id FROM users\nWHERE id = 5\n';
  const codeOf = (content: string) => draw(content).querySelector('code')?.textContent;
  // "SELECT id FROM users" stands right behind the fence but is no language, so it has to come
  // back as the first line of the code. The closing fence ends the last line, and the code still
  // gets its final line break.
  for (const fence of ['```', '~~~']) expect(codeOf(`${fence}${code.trimEnd()}${fence}`)).toBe(code);
  expect(codeOf(`\`\`\`sql\n${code}\`\`\``)).toBe(code);
  // Behind words in the same line, the code keeps its break and both blanks but gets no final line
  // break.
  expect(codeOf('see ```a\n  b```')).toBe('a\n  b');
  // The blank before the title is expected as a no-break space. HTML splits class names at
  // ordinary blanks, so only this keeps language and title in one name.
  expect(draw('```js title="a.js"\nb\n```').querySelector('[data-language]')).toHaveAttribute(
    'data-language',
    'js\u00a0title="a.js"',
  );
});

it('reads no long text again for a fence that ends in its line, and loses nothing of it', () => {
  // 5000 times "word " without the last blank are 24,999 characters. No time is measured here,
  // only that the fence in "a```" closes nothing and all of it stays in one block.
  const long = 'word '.repeat(5000).trim();
  const text = draw(`\`\`\`\na\`\`\`\n${long}`);
  expect([text.children.length, text.textContent?.trim()]).toEqual([1, `a\`\`\`\n${long}`]);
});

it('breaks a line in a table’s cell, where nobody can type one', () => {
  const table = draw('|a|b|\n|-|-|\n|1<br>2<BR />3|<b>4|\n\n5<br>6');
  // Cells and the paragraph come in the order of the page. Cells of the head are "th" and so not
  // among them. Only a break counts, in any spelling, and only in a cell: "<b>" and the break
  // below the table show as typed.
  expect([...table.querySelectorAll('td, p')].map(({ innerHTML }) => innerHTML.replaceAll('\n', ''))).toEqual([
    '1<br>2<br>3',
    '&lt;b&gt;4',
    '5&lt;br&gt;6',
  ]);
});

it('shows all cells of a table', () => {
  // The head has two columns and the row four cells, as the escaped bar doesn't divide "3 | 4".
  const table = draw('|a|b|\n|-|-|\n|1|2|3 \\| 4|5|');
  expect([...table.querySelectorAll('td')].map(({ textContent }) => textContent)).toEqual(['1', '2', '3 | 4', '5']);
});

it('keeps the blanks of code and columns, and leaves prose alone', () => {
  // Each aligned line is a span of its own, and a blank line gives none. Prose must therefore have
  // no span at all, even with two blanks behind "One.".
  const alignedIn = (content: string) => [...draw(content).querySelectorAll('span')].map((line) => line.textContent);
  expect(alignedIn('  def f():\n    a = 1\n\n    return  a')).toEqual(['  def f():', '    a = 1', '    return  a']);
  expect(alignedIn('name    age\nbob     5')).toEqual(['name    age', 'bob     5']);
  expect(alignedIn('One.  Two, **three** four\nfive')).toEqual([]);
});

it('shows a block as typed that lacks a sign of it, should a rule miss one', () => {
  const source = '**a** * b\n\n**c** d\n\n[e](https://a.io) d\n\n[e *](https://a.io) d';
  // Finds its place by the first occurrence of the written text, so that must be unique in the
  // source: "**c** d" spans offsets 11 to 18. Line and column are the same for all and say
  // nothing.
  const element = (tagName: string, written: string, children: Element['children']): Element => {
    const [start, end] = [source.indexOf(written), source.indexOf(written) + written.length];
    const position = { start: { line: 1, column: 1, offset: start }, end: { line: 1, column: 1, offset: end } };
    return { type: 'element', tagName, properties: {}, children, position };
  };
  // Cutting two characters leaves the end of the paragraph outside the inner element. For "**a** *
  // b" the element spans "**a** *" but holds only "a", so its second star is lost.
  const block = (tagName: string, written: string, text: string) =>
    element('p', written, [
      element(tagName, written.slice(0, -2), [{ type: 'text', value: text }]),
      { type: 'text', value: ' d' },
    ]);
  const tree: Root = {
    type: 'root',
    children: [
      block('strong', '**a** * b', 'a'),
      block('strong', '**c** d', 'c'),
      block('a', '[e](https://a.io) d', 'e'),
      block('a', '[e *](https://a.io) d', 'e'),
    ],
  };
  nothingLostPlugin()(tree, { value: source });
  // The plugin changes the tree in place. The first and last block lack a star that is no mark of
  // their format and return to their source. The others lack only the marks and the address, which
  // is no loss.
  expect(tree.children.map(htmlNodeText)).toEqual(['**a** * b', 'c d', 'e d', '[e *](https://a.io) d']);
});
