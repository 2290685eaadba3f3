/*
 * These tests run the functions that turn search hits into what the result list draws, without
 * rendering anything. A snippet passes through the highlight parser and then the token builder,
 * and both are checked by the one string that the tokens join to. Forwarded histories, file sizes
 * and month blocks are checked by their plain return values.
 */
import { expect, test } from 'vitest';
import { t } from '@/framework/text/i18n';
import type { ForwardInnerMessage, SearchItem } from '../service/searchRecords';
import { compactFileSize } from './fileFacts';
import { forwardLines } from './forwardLines';
import { parseChannelSearchSnippetHighlights } from './highlights';
import { monthBlocks } from './monthBlocks';
import { buildChannelSearchSnippetTokens } from './snippetTokens';

/**
 * The pattern matches both keys but only `:ok:` has a picture, so `:no:` must stay ordinary text
 * that a highlight may cut in two.
 */
const emojis = { emojiRegExp: () => /(:ok:|:no:)/, getImage: (key: string) => (key === ':ok:' ? 'ok.png' : '') };

test.each([
  ['<MARK>a\nb</mark> c <mark>d</mark>', 'c', '[a\nb]| c |[d]'],
  ['<mark>a</mark><mark>b</mark><b>', '', '[ab]|<b>'],
  ['<mark>open', 'mark', '<|[mark]|>open'],
  ['aaAAa', ' aa ', '[aaAA]|a'],
  ['İİ a.c abc', 'A.C', 'İİ |[a.c]| abc'],
  ['a :ok: b :no: c', 'k: b :n', 'a |[ok.png]|[ b :n]|o: c'],
  [':ok:x', 'x', 'ok.png|[x]'],
  ['', 'x', ''],
])('%j searched for %j', (text, keyword, expected) => {
  // In `a :ok: b :no: c` the keyword `k: b :n` covers 4 to 11. The emoji at 2 to 6 overlaps it and
  // so is highlighted whole, and the text goes on from 6.
  const tokens = buildChannelSearchSnippetTokens(parseChannelSearchSnippetHighlights(text, keyword), emojis);
  const drawn = tokens.map(({ text, url = text, highlighted }) => (highlighted ? `[${url}]` : url));
  expect(drawn.join('|')).toBe(expected);
});

test('a forwarded history shows four lines, names each sender once, and counts the rest', () => {
  const getSender = (uid: string) => ({ uid, name: uid === 'bo' ? 'Bo' : uid });
  const inner = (fields: Partial<ForwardInnerMessage>) => ({ messageId: '', type: 1, text: 'hi', ...fields });
  // The second text already opens with its sender's name, and the stranger's name is just a uid,
  // so neither gets a name in front. Four of the ten children are shown, which leaves 6 for the
  // note.
  const innerMessages = [
    inner({ senderUid: 'bo' }),
    inner({ senderName: 'A (x)', text: ' <mark>A</mark> (x) : hi' }),
    inner({ senderUid: 'stranger' }),
    inner({ type: 2, text: '' }),
    inner({}),
  ];
  const image = t('base.channelSearch.forward.placeholder.image');
  expect(forwardLines({ title: '', innerMessages, childCount: 10 }, getSender)).toEqual({
    lines: ['Bo：hi', ' <mark>A</mark> (x) : hi', 'hi', image],
    note: t('base.channelSearch.forward.more', { values: { count: 6 } }),
  });
  expect(forwardLines({ title: '', innerMessages: innerMessages.slice(2) }, getSender).note).toBeUndefined();
  expect(forwardLines({ title: '', childCount: 3 }, getSender).note).toBe(
    t('base.channelSearch.forward.childCount', { values: { count: 3 } }),
  );
});

test('a name of any length, as a sender may write it, costs no more than a long one', () => {
  const senderName = '<mark>'.repeat(12_000);
  const innerMessages = [{ messageId: '', type: 1, text: 'hi', senderName }];
  const [line = ''] = forwardLines({ title: '', innerMessages }, (uid) => ({ uid, name: uid })).lines;
  const { text, ranges } = parseChannelSearchSnippetHighlights(line, 'mark');
  // The name alone fills the 4000 characters, so the text `hi` is cut off. Its tags never close
  // and count as letters, which puts the first `mark` at 1 to 5.
  expect(text).toMatch(/^.{4000}…$/);
  expect(ranges[0]).toEqual({ start: 1, end: 5 });
});

test('sizes are short', () => {
  // One byte below a megabyte still counts in KB, and rounding makes it 1024KB.
  const sizes = [undefined, 1000, 1536, 2048, 2 ** 20 - 1, 2 ** 20];
  expect(sizes.map(compactFileSize)).toEqual(['0B', '1000B', '1.5KB', '2KB', '1024KB', '1MB']);
});

test('pictures gather under the month that came first, with one heading however many they are', () => {
  // May has 13 pictures, split around the one of April. They still form blocks of 12 and 1 ahead
  // of April, and only the first has the heading.
  const months = ['2026-05', '2026-04', ...Array<string>(12).fill('2026-05')];
  const blocks = monthBlocks(months.map((monthBucket) => ({ media: { monthBucket } }) as SearchItem));
  expect(blocks.map(({ heading, items }) => [heading, items.length])).toEqual([
    ['2026-05', 12],
    [undefined, 1],
    ['2026-04', 1],
  ]);
});
