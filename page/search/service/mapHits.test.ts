/*
 * Hits in the service's form go through `mapCombinedHit`, and the resulting items are compared
 * only in the fields that a case names. The fake assets put `image:` or `file:` before a path,
 * which shows both the resolver that was chosen and the path it was given. The Markdown cases
 * depend on the text reader, which is loaded before the first test.
 */
import { beforeAll, expect, test } from 'vitest';
import { textReader } from '@/messages/digest/textReader';
import { mapCombinedHit } from './mapHits';

const assets = { image: (path: string) => `image:${path}`, file: (path: string) => `file:${path}` };
/**
 * The hit is stored under the key that its type names. `more` is spread last, so it can add
 * `sorted_at` or replace `result_type`.
 */
const map = (type: string, hit: object, more = {}) =>
  mapCombinedHit({ result_type: type, [type]: hit, ...more }, { channelId: 'g', channelType: 2 }, assets);

/**
 * Only the first can be cut out of a text: the second starts before it and the third has no
 * length.
 */
const entities = [
  { uid: 'bo', offset: 0, length: 3 },
  { uid: 'bo', offset: -1, length: 3 },
  { uid: 'bo', offset: 0, length: 0 },
];

// Until there is a reader, `readFound` hands the text back with its Markdown.
beforeAll(textReader.load);

// Dates lie in the middle of a month, so that the local month is the same in every time zone. The
// empty `url` is passed over for `video_url`, and `DATA:x` counts as a full address despite its
// capitals.
test.each([
  [
    'message',
    { snippet: '**<mark>Rel</mark>ease** `plan` r`n`<mark>r</mark>\n这**<MARK>很</MARK>重要**吗' },
    { text: '<mark>Rel</mark>ease plan r`n`<mark>r</mark>\n这<mark>很</mark>重要吗' },
  ],
  [
    'message',
    { snippet: '**a** [b](https://a.io/<mark>c</mark>)' },
    { text: '**a** [b](https://a.io/<mark>c</mark>)' },
  ],
  [
    'message',
    { message_seq: 42, sender_id: 'bo', snippet: '&lt; [A\\_b](https://a.io/x)', message_kind: 'poll' },
    { id: '42', channelId: 'g', channelType: 2, kind: 'text', text: '&lt; A_b', sender: { name: 'bo' } },
  ],
  [
    'message',
    {
      channel_id: 'g____t',
      channel_type: 5,
      rich_text: { content: [{ type: '' }], plain: 'a', mention: { entities } },
    },
    { channelId: 'g____t', channelType: 5, text: 'a', richText: { content: [], mention: { entities: [entities[0]] } } },
  ],
  [
    'message',
    { message_kind: 'forward', outer_preview: { title: 7, child_count: 9 }, inner_messages: [{ type: 2 }] },
    {
      kind: 'merge_forward',
      forward: { title: '', childCount: 9, innerMessages: [{ type: 2, timestamp: undefined }] },
    },
  ],
  ['message', { snippet: 'a_b_ **c**', rich_text: { plain: 'a_b_ **c** d' } }, { text: 'a_b_ **c**' }],
  [
    'message',
    { message_kind: 'forward', inner_messages: [{ type: 1, search_text: '**<mark>Rel</mark>ease**' }] },
    { forward: { innerMessages: [{ text: '<mark>Rel</mark>ease' }] } },
  ],
  [
    'message',
    { message_kind: 'video', thumb_url: '/a.png', duration_ms: 1500 },
    { kind: 'video', media: { thumbUrl: 'image:a.png', url: undefined, duration: 2 } },
  ],
  [
    'media',
    { media_kind: 'video', url: '', video_url: '//a.mp4', thumb_url: 'DATA:x', sent_at: '2026-05-15T00:00Z' },
    { kind: 'video', media: { url: 'file:a.mp4', thumbUrl: 'DATA:x', monthBucket: '2026-05' } },
  ],
  [
    'file',
    { download_url: 'd', name_highlight: '&amp;lt;<mark>&#34;&lt;</mark>' },
    { kind: 'file', file: { url: 'd', size: 0, nameHighlight: '&lt;<mark>"<</mark>', contentSnippet: undefined } },
  ],
])('a %s hit %j', (type, hit, item) => {
  expect(map(type, hit)).toMatchObject(item);
});

test('the time that a hit is sorted by wins, and a hit of no known kind or without its payload is dropped', () => {
  const times = map('message', { sent_at: '2026-01-01T00:00Z' }, { sorted_at: '1970-01-01T00:01:00.900Z' });
  // 60.9 seconds are rounded down, and `sent_at` is overruled.
  expect(times?.timestamp).toBe(60);
  expect(map('poll', {})).toBeUndefined();
  // The type now says `message` while the payload lies under `file`, so none is found.
  expect(map('file', {}, { result_type: 'message' })).toBeUndefined();
});
