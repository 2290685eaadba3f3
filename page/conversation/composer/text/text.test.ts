// @vitest-environment node
import type { JSONContent } from '@tiptap/core';
import { describe, expect, it } from 'vitest';
import type { Subscriber } from '@/imClient/records';
import { parseMentionMarkers } from './dictatedMentions';
import { mentionNode, paragraphOf, textToInlineContent } from './inlineNodes';
import { buildMemberInfos } from './memberInfos';
import { parseConsumedTextToContent, parseDraftToContent } from './mentionMarker';
import { resolveMentions } from './resolveMentions';
import { draftTextOf, extractOrderedBlocks, previewTextOf, serializeDocument } from './serializeEditor';

/**
 * The remark "Ann Lee" is what a sent text shows in place of "Ann". The second name has brackets,
 * which would end a marker too early if they were written as they are. Only the third member
 * counts as a bot.
 */
const members: Subscriber[] = [
  { uid: 'u1', name: 'Ann', remark: 'Ann Lee' },
  { uid: 'wang', name: '王明[外包]' },
  { uid: 'bot', name: 'Helper', orgData: { robot: 1 } },
];

const text = (value: string): JSONContent => ({ type: 'text', text: value });
const link = (label: string, href: string) => ({ ...text(label), marks: [{ type: 'link', attrs: { href } }] });
const doc = (content: JSONContent[]) => ({ type: 'doc', content });
/**
 * One paragraph, so the serializer adds no line break of its own.
 */
const line = (...nodes: JSONContent[]) => doc([paragraphOf(nodes)]);
/**
 * Takes both steps of a send: the document becomes marker text, which is then resolved against
 * `members`.
 */
const sent = (document: JSONContent) => resolveMentions(serializeDocument(document), members);

describe('what is sent', () => {
  it.each<[string, JSONContent[], string, object?]>([
    [
      'a member, by the name in the group',
      [text('hi '), mentionNode('u1', 'Ann')],
      'hi @Ann Lee',
      { uids: ['u1'], entities: [{ uid: 'u1', offset: 3, length: 8 }] },
    ],
    [
      'a name with brackets',
      [mentionNode('wang', '王明[外包]'), text(' 好')],
      '@王明[外包] 好',
      { uids: ['wang'], entities: [{ uid: 'wang', offset: 0, length: 7 }] },
    ],
    ['somebody who has left', [mentionNode('gone', 'Gus')], '@Gus'],
    ['all humans', [mentionNode('-2', 'x')], '@所有人', { humans: true }],
    [
      'all bots',
      [mentionNode('-3', 'x')],
      '@所有AI',
      { ais: true, uids: ['bot'], entities: [{ uid: '-3', offset: 0, length: 5 }] },
    ],
    ['typed markers', [text('mem@[7:0] @[u1:x] @[\0-2:all]')], 'mem@[7:0] @[u1:x] @[-2:all]'],
    ['a link', [text('wow!'), link('a:[b]', 'https://a.test/(x)')], 'wow\\![a&#58;\\[b\\]](https://a.test/%28x%29)'],
    ['a link behind a path', [text('C:\\dir\\'), link('a', 'https://a.test')], 'C:\\dir\\ [a](https://a.test/)'],
    ['a link behind an escaped mark', [text('\\!'), link('a', 'https://a.test')], '\\![a](https://a.test/)'],
    ...[
      ['in code, as its words', 'use `!', '()`', 'use `!Buffer()`'],
      ['in a block of code, as its words', 'So: ```js\nconst a = ', ';\n```', 'So: ```js\nconst a = Buffer;\n```'],
      ['in a block that nobody has closed, as its words', '```\nconst a = ', ';', '```\nconst a = Buffer;'],
      [
        'in a second block that nobody has closed',
        '```\na\n```\nthen\n```\nb ',
        '',
        '```\na\n```\nthen\n```\nb Buffer',
      ],
      [
        'behind a block and a stray fence',
        'a ``` b\n```\nc\n```\n',
        '',
        'a ``` b\n```\nc\n```\n[Buffer](https://a.test/b)',
      ],
      ['between faces', '(´∀`) ', ' (´∀`)', '(´∀`) [Buffer](https://a.test/b) (´∀`)'],
      ['between lines with a backtick', 'a ` b\n', '\nc ` d', 'a ` b\n[Buffer](https://a.test/b)\nc ` d'],
    ].map(([where, before = '', after = '', expected = '']): [string, JSONContent[], string] => [
      `a link ${where}`,
      [text(before), link('Buffer', 'https://a.test/b'), text(after)],
      expected,
    ]),
    ['an unsafe link', [link('a', 'javascript:alert(1)')], 'a'],
    ['invisible characters, but whole emoji', [text('a\u200B\u00ADb\u200D c 👩🏽‍💻 ❤️‍🔥\u200C')], 'ab c 👩🏽‍💻 ❤️‍🔥'],
    ...['می\u200Cخواهم', 'ه\u200D.ق', 'क्\u200Dष', 'ന്\u200D ഇ'].map((word): [string, JSONContent[], string] => [
      'a word with a joiner',
      [text(`${word} \u200C`)],
      `${word} `,
    ]),
  ])('%s', (_, nodes, expected, mention) => {
    // A row without a fourth entry expects `mention` to be undefined, which `toEqual` treats like
    // a missing key, so it also checks that no record is sent. The others leave out `all: false`,
    // which is in each of these records and is added here.
    expect(sent(line(...nodes))).toEqual({ text: expected, mention: mention && { all: false, ...mention } });
  });

  it('cuts the text at each attachment, and spells links out for rich text', () => {
    const picture = { type: 'attachment' };
    const block = { type: 'file', id: 'p', file: new File([], 'a.png') } as const;
    // The line break that starts the second paragraph comes before the picture, so it ends the
    // first text. Behind the picture there are only a line break and a space, which trim to
    // nothing, and so there is no third block.
    const document = doc([[link('docs', 'https://a.test/d'), text(',')], [picture], [text(' ')]].map(paragraphOf));
    // Whether a space follows the address in `plain` is up to `spellLink`, which is handed the
    // token behind the link, here the comma.
    expect(extractOrderedBlocks(document, members, (node) => (node === picture ? block : undefined))).toMatchObject([
      { type: 'text', text: '[docs](https://a.test/d),\n', plain: { text: 'docs https://a.test/d ,\n' } },
      block,
    ]);
  });
});

describe('the way back', () => {
  // A real mention beside typed text that looks like two more. In a draft the three would read
  // alike, were it not for the invisible joiner that `toDraftText` puts into the typed ones.
  const nodes = [mentionNode('wang', '王明[外包]'), text(' mem@[7:0] @[u1:x]')];

  it('brings a draft back as it was written', () => {
    // The empty paragraph becomes an empty line in the draft, and has to come back as a paragraph
    // of its own.
    const written = doc([paragraphOf(nodes), paragraphOf([]), paragraphOf([text('end')])]);
    expect(doc(parseDraftToContent(draftTextOf(written)))).toEqual(written);
    // The stored marker is written without the trust mark.
    expect(draftTextOf(line(text('half '), mentionNode('u1', 'Ann')))).toBe('half @[u1:Ann]');
    // A preview is made from the trusted text and not from the draft, so the typed markers show up
    // without a joiner in them.
    expect(previewTextOf(line(...nodes))).toBe('@王明[外包] mem@[7:0] @[u1:x]');
  });

  it.each<[string, JSONContent[]]>([
    [
      'brackets, stars and an address',
      [link('a:[b]*c* _d_ \\ `e` & https://a.test/x_y', 'https://a.test/%28x%29?b=1&c=2')],
    ],
    ['Chinese words, and a sign before them', [text('看！wow!'), link('项目_文档', 'https://a.test/d')]],
    [
      'two links beside a mention, in a list',
      [text('- '), link('a', 'https://a.test/a'), link('b', 'https://b.test/'), mentionNode('u1', 'Ann')],
    ],
    [
      'links that were typed',
      [text('[docs](https://a.test/d) @[x](https://a.test/d) f[i](x) '), link('d', 'https://a.test/d')],
    ],
  ])('brings %s back', (_, written) => {
    expect(doc(parseDraftToContent(draftTextOf(line(...written))))).toEqual(line(...written));
    // One round further: the restored document has to give the same draft text again, so that
    // opening and storing a chat repeatedly adds no further escapes.
    expect(draftTextOf(doc(parseDraftToContent(draftTextOf(line(...written)))))).toBe(draftTextOf(line(...written)));
  });

  it('brings a typed link back from code that was sent or couldn’t be, and keeps a pasted one there in a draft', () => {
    const typed = '`[a](https://a.test/a)`\n```\n[b](https://a.test/b)\n```';
    // Had the typed link become a link node, it would go out as the bare word "a", because code
    // shows a link as its label.
    expect(sent(line(...textToInlineContent(typed))).text).toBe(typed);
    // No node is answered for, so the whole line ends up in a single text block.
    const [unsent] = extractOrderedBlocks(line(text(typed)), members, () => undefined);
    // The condition narrows the type. If the block were of another kind, the empty content would
    // fail the next check.
    const back = unsent?.type === 'text' ? parseConsumedTextToContent(unsent.restoreText) : [];
    expect(sent(doc(back)).text).toBe(typed);
    // A real link node between backticks. Sending would reduce it to its label, but the draft has
    // to keep the address.
    const written = line(text('`'), link('a', 'https://a.test/a'), text('`'));
    expect(doc(parseDraftToContent(draftTextOf(written)))).toEqual(written);
  });

  it('shows the links of an earlier version’s draft, and leaves alone what no link of ours looks like', () => {
    // `String.raw` keeps the backslash in the first label, which comes back unescaped. The picture
    // and the bold label stay as text.
    const draft = String.raw`see [https&#58;//a.test/log\_1](https://a.test/log_1) ![p](https://a.test/p) [**b**](https://a.test/b)`;
    expect(parseDraftToContent(draft)).toEqual([
      paragraphOf([
        text('see '),
        link('https://a.test/log_1', 'https://a.test/log_1'),
        text(' ![p](https://a.test/p) [**b**](https://a.test/b)'),
      ]),
    ]);
  });

  it('brings a broadcast back from a failed send, and never from a stored draft', () => {
    const written = line(mentionNode('-2', '所有人'));
    // Marker text that has not been through `toDraftText` still carries the trust mark, so here
    // the broadcast is a mention again.
    expect(doc(parseConsumedTextToContent(serializeDocument(written)))).toEqual(written);
    // The second entry is trusted text handed to the draft parser. Its mark is stripped first,
    // after which the marker is read like a stored one and the broadcast ends as plain text.
    for (const draft of [draftTextOf(written), serializeDocument(written)]) {
      expect(doc(parseDraftToContent(draft))).toEqual(line(text('@所有人')));
    }
  });
});

it('finds mentions in a dictated text by any of a member’s names, the longest first', () => {
  expect(parseMentionMarkers('@ann lee @Everyone, @Nobody. @Ann', buildMemberInfos(members))).toEqual([
    mentionNode('u1', 'Ann Lee'),
    text(' '),
    mentionNode('-2', '所有人'),
    text(' '),
    text(', @Nobody. '),
    mentionNode('u1', 'Ann Lee'),
    text(' '),
  ]);
});
