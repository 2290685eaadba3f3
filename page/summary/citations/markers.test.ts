/*
 * Checks the plain text functions behind the badges: rewriting markers, labelling groups, taking
 * markers out of markdown and merging cited messages. They need no rendering, so input and output
 * are compared directly.
 */
import { describe, expect, it, test } from 'vitest';
import type { SummaryCitation } from '../service/records';
import { formatGroupLabel, normalizeCitationMarkersForDisplay } from './markers';
import { mergeGroupMessages } from './mergeMessages';
import { stripCitationMarkers } from './stripMarkers';

const known = new Set([1, 2, 3, 4]);
const manyKnown = new Set(Array.from({ length: 200 }, (_, index) => index + 1));

// A list or range is rewritten as a whole or not at all: 5 is unknown, so [1-5] stays. [3-1] runs
// backwards, 0 is below the lowest number, and neither a semicolon nor a blank separates numbers.
it.each([
  ['【2】［ ３ ］', '[2][3]'],
  ['【9】 [2](x) 【2】(x)', '【9】 [2](x) 【2】(x)'],
  ['[1-4]', '[1][2][3][4]'],
  ['[3， 1，3]', '[3][1]'],
  ['[ 2 ]', '[2]'],
  ['[1-5] [3-1] [1;2] [1 2] [0-1]', '[1-5] [3-1] [1;2] [1 2] [0-1]'],
])('%j shows as %j', (text, expected) => expect(normalizeCitationMarkersForDisplay(text, known)).toBe(expected));

// All 200 numbers are known here, so only the size can be the reason for refusing [1-129].
test('a range of more than 128 numbers stays as it is written', () => {
  expect(normalizeCitationMarkersForDisplay('[1-129]', manyKnown)).toBe('[1-129]');
  expect(normalizeCitationMarkersForDisplay('[1-128]', manyKnown)).toMatch(/^\[1\].*\[128\]$/);
});

// Up to three numbers keep their order and repeats. Longer lists are sorted and freed of
// duplicates, and only runs of three or more become a range, so 1,2 stays while 4,5,6 turns into
// 4-6.
it.each([
  [[3, 1, 2], '3,1,2'],
  [[1, 2, 3, 4], '1-4'],
  [[1, 2, 4, 5, 6, 9], '1,2,4-6,9'],
  [[2, 2, 2, 2], '2'],
])('%j is labelled %s', (numbers, label) => expect(formatGroupLabel(numbers)).toBe(label));

describe('taking the markers out', () => {
  // A row with undefined expects its text back unchanged, through the default parameter below.
  it.each([
    ['Due [1] on Friday [P2].', 'Due  on Friday .'],
    ['`items[0]` and [2](https://example.test) and https://x.test/[1]', undefined],
    ['[notes [3]](https://x.test/a[1])', '[notes ](https://x.test/a[1])'],
    ['```\nitems[0]\n```\n\n[1]: https://x.test\n\nSee [1]', undefined],
    ['R&amp;[1]D \\[2\\]', 'R&amp;D '],
    ['[1-3] 【2】 [P1234]', undefined],
  ])('of %j', (text, expected = text) => expect(stripCitationMarkers(text)).toBe(expected));

  // The two blanks in "on  Friday" stand before no marker and must survive, as must the
  // indentation of the nested list.
  it('closes the gaps on wish, and keeps every other blank', () => {
    const text = '- Due [1] [2] on  Friday [P2].\n  - [3] Nested[4] list [1]\n    with a line';
    const expected = '- Due on  Friday.\n  - Nested list\n    with a line';
    expect(stripCitationMarkers(text, { closeGaps: true })).toBe(expected);
  });

  it.each([
    ['backticks', '\\``'.repeat(8000)],
    ['blanks', `x${' '.repeat(100_000)}x`],
  ])('takes no time over a stranger’s %s, and still knows code beside them', (_, costly) => {
    const before = performance.now();
    // The text is doubled below, so that one code span comes after a costly part and has to be
    // recognised there too.
    const text = `\`items[0]\` [1]\n\n${costly} [1]\n\n`;
    const stripped = stripCitationMarkers(text + text, { closeGaps: true });
    expect(performance.now() - before).toBeLessThan(1000);
    expect(stripped.match(/`items\[0]`\n/g)).toHaveLength(2);
    expect(stripped).not.toContain('[1]');
  });
});

test('messages cited together are listed once, chat by chat, in their order', () => {
  const cite = (index: number, channel_id: string, seq: number, around: number[] = []): SummaryCitation => ({
    index,
    source: channel_id,
    channel_id,
    sender: 'Bo',
    content: `${channel_id}${seq}`,
    sent_at: '',
    message_seq: seq,
    context_before: around.map((message_seq) => ({
      sender: 'Bo',
      content: `${channel_id}${message_seq}`,
      sent_at: '',
      message_seq,
    })),
  });
  // Chat "b" comes first because it is cited first. Its message 4 arrives as a neighbour and later
  // as a citation, and the cited form must win.
  const merged = mergeGroupMessages([cite(1, 'b', 5, [4]), cite(2, 'a', 9, [8]), cite(3, 'b', 4, [2, 3])]);
  expect(merged.map(({ content, citation }) => content + (citation ? '*' : ''))).toEqual([
    'b2',
    'b3',
    'b4*',
    'b5*',
    'a8',
    'a9*',
  ]);
});
