/*
 * Tests how message text is drawn, mostly by comparing the resulting HTML, text or links with what
 * is expected for a typed string. The first group covers the Markdown dialect, links, footnotes,
 * code colouring and streamed text; the second covers mentions and emoji. Many cases guard the
 * same rule: what someone typed must not vanish because it happens to look like markup.
 */
import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { ComponentProps } from 'react';
import { describe, expect, it, vi } from 'vitest';
import { Markdown } from '@/framework/markdown/Markdown';
import { MarkdownContent } from './MarkdownContent';
import { isPlainLine } from './plainLine';
import { splitIntoSections } from './sections';

/**
 * Returns the outermost element of the drawn message, so that the tests can compare its inner HTML
 * without the container.
 */
function draw(content: string, props: Partial<ComponentProps<typeof MarkdownContent>> = {}): HTMLElement {
  return render(<MarkdownContent content={content} {...props} />).container.firstElementChild as HTMLElement;
}

const textsOf = (root: Element, selector: string) =>
  [...root.querySelectorAll(selector)].map((each) => each.textContent);

describe('Markdown', () => {
  // Where this dialect departs from common Markdown: a line break is kept, dashes under a line
  // draw a rule and make no heading, and HTML appears as typed. List items carry their typed
  // numbers when these don't simply count on, as in 4, 6, 7, 2. Bold also closes between
  // full-width punctuation and a letter, where the standard rules would leave the asterisks.
  it.each([
    ['a\nb', '<p>a<br>b</p>'],
    ['~~a~~ ~b~', '<p><del>a</del> ~b~</p>'],
    ['Title\n---\nbody', '<p>Title</p><hr><p>body</p>'],
    ['<b>x</b>', '<p>&lt;b&gt;x&lt;/b&gt;</p>'],
    ['<iframe>\n</iframe>', '<p>&lt;iframe&gt;<br>&lt;/iframe&gt;</p>'],
    ['![plan](data:image/png,x)', '<p><span class="vz-markdown__unsafe-image">plan</span></p>'],
    [
      '4. a\n6. b\n7. c\n2. d',
      '<ol start="4"><li value="4">a</li><li value="6">b</li><li value="7">c</li><li value="2">d</li></ol>',
    ],
    [
      '**注意：**请看**“a”**和`**b：**了`',
      '<p><strong>注意：</strong>请看<strong>“a”</strong>和<code>**b：**了</code></p>',
    ],
    [
      '**版本：**2，**作者：**Li，CPU**（高）**',
      '<p><strong>版本：</strong>2，<strong>作者：</strong>Li，CPU<strong>（高）</strong></p>',
    ],
    ['1. a\n1. b', '<ol><li>a</li><li>b</li></ol>'],
  ])('draws %j', (content, html) => {
    expect(draw(content).innerHTML.replaceAll('\n', '')).toBe(html);
  });

  it.each([
    ...['2024.', '#', '>_<', 'Regards\n--\n\nLi', 'd*mn, d*mn', '2*3=6, 30*20*10, 2**8 or 3**8', 'steps[i](event)'],
    ...['> 5 people', '[Plan]: https://a.io', 'See\n\n[Plan]: b', '[Li]: ok~~~\n[Wu]: ok\n[Li]: bye'],
  ])('loses nothing of %j', (typed) => {
    // Runs of line breaks count as one, because paragraphs don't reproduce the blank lines between
    // them.
    const lines = (text: string | null) => text?.split(/\n+/);
    expect(lines(draw(typed).textContent)).toEqual(lines(typed));
  });

  // The fence is left open on purpose, as it is while the text is still arriving.
  it('leaves code alone that looks like a footnote, also while it is written', () => {
    const member = '[key: string]: number;\n';
    for (const fence of ['```', '~~~']) expect(textsOf(draw(`${fence}\n${member}`), 'code')).toEqual([member]);
  });

  it.each([
    ['[a](https://a.io/x) <mailto:b@a.io>', ['https://a.io/x', 'mailto:b@a.io']],
    ['[a](javascript:alert(1)) [a](//h/s) [a](../x) [a](?sid=1) [a](irc://h) [a](#top) [a](https:x)', []],
    ['https://a.io/x请看www.b.io。', ['https://a.io/x bare', 'http://www.b.io bare']],
    ['官网：www.a.example/x，请看', ['http://www.a.example/x bare']],
    ['**https://a.io/x。**请看', ['https://a.io/x bare']],
    ['`https://a.io` <https://a.io/x,>', ['https://a.io/x,']],
    ['看www.a.io/x吧，xwww.b.io xhttps://b.io', ['http://www.a.io/x bare']],
  ])('links only what is safe in %j', (content, expected) => {
    const links = [...draw(content).querySelectorAll('a')];
    expect(links.map((a) => a.getAttribute('href') + (a.dataset.zunoAutolink ? ' bare' : ''))).toEqual(expected);
    for (const link of links) expect([link.target, link.rel]).toEqual(['_blank', 'noopener noreferrer']);
  });

  // The address inside the tag belongs to markup that is shown as text; only the one behind it
  // becomes a link.
  it('makes no link of what stands in the markup of a document', () => {
    const text = draw('<img src="https://a.io/x"> www.b.io', { allowSingleDollarMath: true });
    expect(textsOf(text, 'a')).toEqual(['www.b.io']);
  });

  it('shows mail addresses as typed in the desktop program, which can’t open them', () => {
    vi.stubGlobal('__POWERED_DESKTOP__', true);
    const typed = 'Ask li@a.io, <wu@a.io> or [Bo](mailto:bo@a.io)';
    const message = draw(`${typed} [here](https://a.io)`);
    // Even the labelled mail link keeps its brackets and address, while the ordinary link beside
    // it shows just its label.
    expect([message.textContent, textsOf(message, 'a')]).toEqual([`${typed} here`, ['here']]);
  });

  it('leads each message to its own footnote, and back', async () => {
    // Both messages use the label 1 in the same page, so ids that weren't kept apart would lead
    // the second reference to the first note.
    const [, second] = ['first', 'second'].map((note) => draw(`See[^1]\n\n[^1]: ${note}`));
    const [reference, back] = second?.querySelectorAll('a') ?? [];
    await userEvent.click(reference as Element);
    expect(document.activeElement).toHaveTextContent('second');
    await userEvent.click(back as Element);
    expect(reference).toHaveFocus();
    // The jump moves the focus but leaves the page's address alone, and the reference opens no new
    // tab.
    expect([location.hash, reference?.target]).toEqual(['', '']);
  });

  it('colours only code that names a known language and is not too long, and leaves its rules and blank lines alone', async () => {
    // In order: a known language with 10,005 characters of code, a short known one, an unknown
    // one, and none at all. Only the 1 of the second may be coloured.
    const blocks = ['json\n2'.padEnd(10_010), 'json5\n{"a": 1}', 'klingon\nif 1', '\na\n---\n\n\n\nb'];
    const text = draw(blocks.map((block) => `\`\`\`${block}\n\`\`\``).join('\n'));
    // Colouring may come later than the first drawing, so the test waits for it.
    await waitFor(() => expect(textsOf(text, 'code span.hljs-number')).toEqual(['1']), { timeout: 15_000 });
    expect(textsOf(text, 'code').at(-1)).toBe('a\n---\n\n\n\nb\n');
  });

  // A bold title makes a card when the next line is a link with that same title or nothing but an
  // address. Another label or a further word prevents it.
  it.each([
    ['**Plan**\n[Plan](https://a.io)', 1],
    ['**Plan**\nhttps://a.io/d/1', 1],
    ['**Plan**\n[here](https://a.io)', 0],
    ['**Plan**\nhttps://a.io/d/1 please', 0],
  ])('knows a forwarded document: %j', (content, cards) => {
    expect(draw(content).querySelectorAll('.vz-markdown__forward-card')).toHaveLength(cards);
  });

  it('takes the short way only for lines that the parser leaves as they are', () => {
    // Each pair of pieces is tried at the start of a line, inside a word and before a host name,
    // so that markup formed by two neighbours is found.
    const pieces = [...'a1 .:)(-+#>=!|/\\@_*~`[]<&$"', 'www', 'http', '://', 'b.io', '你'];
    const lines = pieces.flatMap((a) => pieces.flatMap((b) => [`${a}${b} x`, `x${a}${b}`, `${a}${b}b.io`]));
    const plain = lines.map((line) => line.trim()).filter(isPlainLine);
    // Keeps the test from passing on next to nothing if `isPlainLine` came to refuse almost
    // everything.
    expect(plain.length).toBeGreaterThan(500);
    const { container } = render(<Markdown text={plain.join('\n\n')} />);
    expect(textsOf(container, ':scope > p')).toEqual(plain);
    // No element inside a paragraph means that the parser, too, found nothing to mark up in these
    // lines.
    expect(container.querySelector('p *')).toBeNull();
  });

  // In the second text three backticks don't close a fence of four, and the open tildes run to the
  // end, which leaves three sections. The last text must stay whole, since its definition gives
  // the link at the top its target.
  it.each([
    ['# A\n\nb\n\n- c\n\n- d\n\n  e\n\nf', 3],
    ['````\na\n\n```\n\nb\n````\n\nc\n\n~~~\nd\n\ne', 3],
    ['a\n\nb\n\n- ```\n  c\n  ```\n\n```\nd\n\ne\n```', 2],
    ['[a]\n\nb\n\n[a]: https://a.io', 1],
  ])('draws a streamed text in sections that look like the whole: %j', (content, sections) => {
    // Line breaks between tags are removed, as they may differ between the two ways without being
    // visible.
    const html = (isStreamed: boolean) => draw(content, { isStreamed }).innerHTML.replaceAll('>\n<', '><');
    expect(splitIntoSections(content)).toHaveLength(sections);
    expect(html(true)).toBe(html(false));
  });

  it('shows a plain text as typed, with its addresses as links', () => {
    const typed = 'Title\n===\n    four &copy; **no** <b>x</b> www.a.io.';
    const text = draw(typed, { enableMarkdown: false });
    expect(text.textContent).toBe(typed);
    expect([...text.querySelectorAll('p *')].map((link) => link.getAttribute('href'))).toEqual(['https://www.a.io']);
  });
});

describe('mentions and emoji', () => {
  it('give namesakes their uids in order, once each, and the longer name its due', async () => {
    const onMentionClick = vi.fn();
    const names = { li1: '@Li', li2: '@Li', lisa: '@Lisa', all: '@所有人' };
    const mentions = Object.entries(names).map(([uid, name]) => ({ uid, name }));
    const text = draw('@Li @所有人\n\n- @Lisa\n  - @Li, **@Li**', { mentions, onMentionClick });
    for (const mention of text.querySelectorAll('.vz-mention')) await userEvent.click(mention);
    expect(onMentionClick.mock.calls.flat()).toEqual(['li1', 'lisa', 'li2', 'li2']);
    // The mention of everybody has no role, and its click reports no uid.
    expect(textsOf(text, '.vz-mention:not([role])')).toEqual(['@所有人']);
  });

  it('stay out of code blocks, so that these are copied whole', async () => {
    // `setup` also installs the clipboard that is read at the end, so it comes before the click.
    const user = userEvent.setup();
    const text = draw('- 👍\n  ```\n  @Li 👍\n  ```', { mentions: [{ name: '@Li', uid: 'li' }] });
    // The one match is the emoji in front of the code; the mention and emoji inside stay text.
    expect(text.querySelectorAll('img, .vz-mention')).toHaveLength(1);
    await user.click(screen.getByRole('button', { name: 'Copy code' }));
    expect(await navigator.clipboard.readText()).toBe('@Li 👍');
  });

  it('are bounded in number, and lose no text', () => {
    const text = draw('👍'.repeat(2100));
    // Of 2100 emoji, 2000 become images, which add nothing to the text content, and the other 100
    // remain as characters.
    expect([text.querySelectorAll('img').length, text.textContent]).toEqual([2000, '👍'.repeat(100)]);
  });
});
