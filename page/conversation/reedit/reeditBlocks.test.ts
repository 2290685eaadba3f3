/*
 * Checks that message contents become composer blocks again with their mentions, links and
 * pictures in place. Two helpers flatten the result into short strings, so that a case can compare
 * a whole message at once.
 */
import { expect, test } from 'vitest';
import { type Mention, type MessageContent, PlainTextContent } from '@/imClient/contents';
import { fakeMessage } from '@/messages/testing/fakeContext';
import { createRichTextContent, makeImageBlock, makeTextBlock } from '@/messages/text/richTextContent';
import { buildInlineContent } from './mentionNodes';
import { getReeditableMessageBlocks } from './reeditBlocks';

/**
 * A mention is written as its id and label in angle brackets, text as itself, and any other node
 * as ⏎, which in these cases is the line break.
 */
const written = (nodes: ReturnType<typeof buildInlineContent>) =>
  nodes
    .map((node) => {
      if (node.type === 'mention') return `<${node.attrs?.id}:${node.attrs?.label}>`;
      return node.type === 'text' ? node.text : '⏎';
    })
    .join('');

const blocksOf = (content: MessageContent) =>
  getReeditableMessageBlocks(fakeMessage(content)).map((block) =>
    block.type === 'content' ? written(block.content) : block.url,
  );

test.each<[string, Mention, string]>([
  ['@所有人 @Ann\n@Bob', { all: true, uids: ['u1', 'u2'] }, '<-2:所有人> <u1:Ann>⏎<u2:Bob>'],
  ['@所有ai @Ann', { ais: true, uids: ['bot'] }, '<-3:所有AI> @Ann'],
  ['@all of you', {}, '@all of you'],
  ['@全体 hi', { entities: [{ uid: '-1', offset: 0, length: 3 }] }, '<-2:全体> hi'],
  ['Ann hi', { entities: [{ uid: 'u1', offset: 0, length: 3 }] }, 'Ann hi'],
])('the mentions of %j come back', (text, mention, expected) => {
  expect(written(buildInlineContent(text, mention))).toBe(expected);
});

test('a rich text comes back block by block, its offsets counted past the picture', () => {
  const content = createRichTextContent([makeTextBlock('hi'), makeImageBlock({ url: 'a.png' }), makeTextBlock('x@Bo')]);
  // Offset 7 is the @, one place into the third block, so that block has to start at 6.
  content.mention = { entities: [{ uid: 'bo', offset: 7, length: 3 }] };
  expect(blocksOf(content)).toEqual(['hi', 'a.png', 'x<bo:Bo>']);
});

test('a pasted link comes back as its words, although the message has its address as a part of its own', () => {
  expect(blocksOf(new PlainTextContent(String.raw`see [log\_1](https://a.io/log_1) now`))).toEqual(['see log_1 now']);
});

test('a text comes back as it was edited or written before it was masked, and a blank one not at all', () => {
  const mention = { humans: true };
  const edited = fakeMessage(Object.assign(new PlainTextContent('@所有人 sea you'), { mention }));
  // The edit has no mention of its own, so the broadcast is found only through the flags of the
  // original content.
  Object.assign(edited.remoteExtra, { isEdit: true, contentEdit: new PlainTextContent('@所有人 see you') });
  const [block] = getReeditableMessageBlocks(edited);
  expect(block?.type === 'content' && written(block.content)).toBe('<-2:所有人> see you');
  expect(blocksOf(Object.assign(new PlainTextContent('so ***'), { unmaskedText: 'so bad' }))).toEqual(['so bad']);
  expect(blocksOf(new PlainTextContent(' '))).toEqual([]);
});
