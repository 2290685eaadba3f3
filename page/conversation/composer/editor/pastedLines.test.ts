/*
 * Checks how clipboard HTML becomes lines of text, and which links outlive the change. The first
 * test runs one table of named pages through pastedLines and compares the text of the returned
 * elements, where an empty string stands for a blank line. The second looks only at the anchors
 * left inside those elements. The cases share no state, since each call parses its own page and
 * writes it with a new LineWriter. The reader tests nodes against HTMLElement and Text, so a DOM
 * must be present when this runs.
 */
import { expect, it } from 'vitest';
import { pastedLines } from './pastedLines';

/**
 * Backslashes reach the parser as written: in the slide case the style keeps its "numbullet3\,1",
 * which a plain template would shorten to "numbullet3,1". Substitutions are still filled in, as
 * the long list start needs.
 */
const html = String.raw;

// Each row holds the name put in place of %s, the source and the expected lines. Line breaks and
// indentation inside a template belong to the input, so re-indenting one can change a case that
// keeps its blanks. Marks set the indent of what lies below: "3. " is three characters wide, hence
// three spaces before "- rope". In the Word case the level 2 item keeps only the first outer mark,
// "1. ", and its bullet "o" becomes "- ", which gives "   - inner". A start of 400 digits is too
// large to count from, and the list is expected to begin at "a.".
it.each<[string, string, string[]]>([
  [
    'a web page',
    html`<meta charset="utf-8"><h2>Plan</h2><p>First  <b>we</b>
      meet&nbsp;&amp; talk.</p><p>Then<br>we&nbsp;go.</p>
      <ol start="3"><li>Pack<ul><li>rope</li><li><p>tent</p></li></ul></li><li value="7">Leave</li></ol><div>Bye</div><br class="Apple-interchange-newline">`,
    [
      'Plan',
      '',
      'First we meet & talk.',
      '',
      'Then',
      'we go.',
      '',
      '3. Pack',
      '   - rope',
      '   - tent',
      '7. Leave',
      '',
      'Bye',
    ],
  ],
  [
    'a page whose style says what it looks like',
    html`<ul style="list-style: none; margin: 0"><li>Home</li><li>About</li></ul>
      <ol style="list-style-type: lower-alpha"><li>x</li><li>y</li></ol><ol type="I" start="9"><li>z</li></ol>
      <ol type="a" start="${'9'.repeat(400)}"><li>u</li></ol>`,
    ['Home', 'About', '', 'a. x', 'b. y', '', 'IX. z', '', 'a. u'],
  ],
  [
    'code with blank lines, of a page and of an editor',
    html`<pre><code>def f():
    a  = 1

    return a
</code></pre><div style="white-space: pre;"><div><span>if</span><span> (a)</span></div><br><div>  b()</div></div>`,
    ['def f():', '    a  = 1', '', '    return a', '', 'if (a)', '', '  b()'],
  ],
  [
    'code whose lines are made by a style sheet',
    html`<pre><code style="display: grid;"><span>a()</span><span> </span>
<span>  b()</span></code></pre><pre><span style="display: flex;"><span>c</span><span>()
</span></span><span style="display: block;">d()</span></pre>`,
    ['a()', '', '  b()', '', 'c()', 'd()'],
  ],
  [
    'a page whose style sheet makes rows, columns and boxes',
    html`<div style="display: flex; gap: 8px;"><svg></svg><span>Total</span><b>12.50</b></div><div><a style="display: block;">Home</a><a>Help</a></div>
      <div style="display: flex; flex-direction: column;"><span>One</span><span>Two</span></div>
      <div>H<sub style="display: inline-block;">2</sub>O<i style="position: absolute; display: block;">, water</i>.</div>
      <div>Hi <a style="display: inline-flex;"><span style="display: block;">@</span><b style="display: flex;">Ann</b></a>, see it.</div>`,
    ['Total 12.50', 'Home', 'Help', 'One', 'Two', 'H₂O, water.', 'Hi @Ann, see it.'],
  ],
  [
    'a rule, and a table that holds lines of code',
    html`<p>a</p><hr><table><tr><td>1</td><td style="white-space: pre">  b()</td></tr></table>`,
    ['a', '', '---', '', '1\t  b()'],
  ],
  [
    'quotations, which end where they end',
    html`<blockquote><p>One</p><p>Two</p></blockquote><div>Three</div><blockquote style="margin: 0">Four</blockquote>Five`,
    ['> One', '>', '> Two', '', 'Three', '> Four', '', 'Five'],
  ],
  [
    'a sheet',
    html`<style>td { mso-number-format: General }</style><table><colgroup><col></colgroup><tr><td> name </td><td>a<br>b</td>
      <td></td></tr><tr><td></td><td><p>12</p></td><td>3</td></tr><tr><td><p>x</p></td><td>4</td></tr></table>`,
    ['name\ta b\t', '\t12\t3', 'x\t4'],
  ],
  [
    'a word processor',
    html`<style>p.MsoNormal {margin-bottom:8.0pt;}</style><p class=MsoNormal>Intro<o:p></o:p></p>
      <p class=MsoNormal><o:p>&nbsp;</o:p></p>
      <p class=MsoListParagraphCxSpFirst style='mso-list:l0 level1 lfo1'><![if !supportLists]><span
      style='mso-list:Ignore'>1.<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp; </span></span><![endif]>One</p>
      <p class=MsoListParagraphCxSpMiddle style='mso-list:l0 level2 lfo1'><span style='font-family:"Courier New"'><span
      style='mso-list:Ignore'>o<span>&nbsp;&nbsp; </span></span></span>inner</p>
      <p class=MsoListParagraphCxSpLast style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>2.</span>Two</p>
      <p class=MsoNormal>End</p>`,
    ['Intro', '', '1. One', '   - inner', '2. Two', '', 'End'],
  ],
  [
    'a mail program, where each line is a paragraph',
    html`<style>p.MsoNormal, li.MsoNormal {margin:0cm; font-size:11.0pt}</style><p class=MsoNormal>Hi</p>
      <p class=MsoNormal>there</p>`,
    ['Hi', 'there'],
  ],
  [
    'the notes of a Mac',
    html`<style>p.p1 {margin: 0.0px 0.0px 0.0px 0.0px; font: 13.0px Helvetica}
      p.p2 {margin: 0.0px 0.0px 0.0px 0.0px; min-height: 15.0px}</style><p class="p1">One</p><p class="p1">Two</p>
      <p class="p2"><br></p><p class="p1">Three</p>`,
    ['One', 'Two', '', 'Three'],
  ],
  [
    'another text of a Mac, whose paragraphs are apart',
    html`<style>p.p1 {margin: 0.0px 0.0px 0.0px 0.0px}
      p.p2 {margin: 0.0px 0.0px 12.0px 0.0px}</style><p class="p1">Title</p><p class="p2">One</p><p class="p2">Two</p>`,
    ['Title', '', 'One', '', 'Two'],
  ],
  [
    'a slide',
    html`<p>Snakes</p><p><span><span style="mso-special-format:bullet;font-family:Wingdings">l</span></span><span>adder</span></p>
      <p><span style="mso-special-format:bullet">ü</span>lemon</p><p><span style='mso-special-format:"numbullet3\,1"'>1.</span>First</p>
      <p>Page <span style="mso-special-format:slidenumber">7</span></p>`,
    ['Snakes', '', '- adder', '- lemon', '1. First', '', 'Page 7'],
  ],
  [
    'an online document',
    html`<b style="font-weight:normal"><p style="margin-top:0pt;margin-bottom:0pt;"><span>One</span></p>
      <p style="margin-top:0pt;margin-bottom:0pt;"><span style="white-space:pre-wrap;">Two  </span></p><br>
      <ul style="margin-top:0;margin-bottom:0;"><li><p style="margin-top:0pt;margin-bottom:0pt;">a</p></li>
      <ul style="margin-top:0;margin-bottom:0;"><li>b</li></ul></ul></b>`,
    ['One', 'Two  ', '', '- a', '  - b'],
  ],
  [
    'an online document, of which the selection begins in a lower list',
    html`<ul><ul><ul><li aria-level="3"><p>a</p></li><ul><li aria-level="4">b</li></ul></ul><li aria-level="2">c</li></ul>
      <li aria-level="1">d</li><ul><ul><ul><li aria-level="4">e</li></ul></ul></ul></ul>`,
    ['- a', '  - b', '- c', '- d', '  - e'],
  ],
  [
    'a web page, of which the selection begins in a lower list',
    html`<ol start="3"><li><ul><li>a</li><li>b</li></ul></li><li>c<ul><li>d</li></ul></li></ol>`,
    ['- a', '- b', '4. c', '   - d'],
  ],
  [
    'this client',
    html`<ul><li><input type="checkbox" checked disabled> done</li></ul>
      <p>See <a href="https://a.test/" data-zuno-autolink="true">a.test</a> <img class="vz-emoji" alt="[OK]">👍<img alt="A photo"></p>`,
    ['- [x] done', '', 'See a.test [OK]👍'],
  ],
  [
    'another editor, whose paragraphs are apart',
    html`<p data-pm-slice="1 1 []">a  b</p><p>c</p><p></p><ul><li><p>d</p><ul><li><p>e</p></li></ul></li><li><p>f</p></li></ul>`,
    ['a  b', '', 'c', '', '- d', '  - e', '- f'],
  ],
  [
    'a field like ours, where a paragraph is a line',
    html`<p style="margin: 0" data-pm-slice="1 1 []">a</p><p style="margin: 0">  b</p><p style="margin: 0"></p>`,
    ['a', '  b', ''],
  ],
])('reads the lines of %s', (_, source, lines) => {
  // Order and number of lines count, blank ones included: two paragraphs of a mail must touch,
  // while those of a web page need an empty string between them. The end matters too. The break
  // behind "Bye" adds no line, but the last empty paragraph of a field like ours does. Only text
  // is compared, so a lost link or attribute would pass here.
  expect(pastedLines(source).map(({ textContent }) => textContent)).toEqual(lines);
});

// The choice depends on three things: the link's trimmed text, its href and the text of the node
// right behind it. That is why some links here are followed directly by a word or a sign.
it('takes a link that only shows its address for text', () => {
  // With one argument the text is also the address; a second one lets them differ, if only by a
  // closing slash.
  const link = (text: string, href = text) => `<a href="${href}">${text}</a>`;
  const page = [
    `${link('https://a.test/log_1')}, ${link('https://a.test', 'https://a.test/')} ${link('www.a.test', 'https://www.a.test/')}`,
    `${link('docs', 'https://a.test/d')} ${link('https://a.test/x', 'https://b.test/')} ${link('a.test/d', 'https://a.test/d')}`,
    `${link('https://a.test/维基')} ${link('https://a.test/y')}<span>Copy</span>`,
    `${link('https://a.test/log')}をご覧ください ${link('https://a.test/#__init__')} ${link('https://a.test/z')}。`,
  ];
  // The breaks put each row on a line of its own, so no row's text stands directly behind the last
  // link of the row before. A link taken for text leaves no anchor, so it shows by its absence
  // from this list, which follows the order of the page.
  const links = pastedLines(page.join('<br>')).flatMap((line) => [...line.querySelectorAll('a')]);
  expect(links.map(({ textContent }) => textContent)).toEqual([
    ...['docs', 'https://a.test/x', 'a.test/d'],
    ...['https://a.test/维基', 'https://a.test/y'],
    ...['https://a.test/log', 'https://a.test/#__init__'],
  ]);
});
