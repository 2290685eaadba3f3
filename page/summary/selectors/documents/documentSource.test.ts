/*
 * Checks how replies of the document service become pages of documents, with the network call
 * replaced by a fixed reply. The table covers when a further page is offered and which cursor
 * leads to it. The other test covers which records are kept and how their fields are read.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { listDocuments } from './documentSource';

afterEach(() => vi.restoreAllMocks());

const answers = (reply: unknown) => vi.spyOn(ZERuv.apiClient, 'get').mockResolvedValue(reply);
const records = (count: number) => Array.from({ length: count }, (_, index) => ({ docId: `d${index}` }));

// A page holds 50 records. Without a total, 50 records on page 1 lead to cursor 2, and 49 on page
// 2 end the list. A known total decides alone: 2 times 50 isn't below 100, so nothing follows,
// although the page is full.
it.each([
  ['a full page without a total', 'mine', { items: records(50) }, undefined, '2'],
  ['a short page without a total', 'mine', { items: records(49) }, '2', undefined],
  ['the last page of a known total', 'mine', { items: records(50), total: 100 }, '2', undefined],
  // Records that no summary can read fill a page, too.
  ['a full page of sheets', 'mine', { items: records(50).map((sheet) => ({ ...sheet, docType: 'sheet' })) }, '2', '3'],
  ['another cursor', 'recent', { items: [], nextCursor: 'b' }, 'a', 'b'],
  ['the same cursor', 'recent', { items: [], nextCursor: 'a' }, 'a', undefined],
  ['an empty cursor', 'recent', { items: [], nextCursor: '' }, undefined, undefined],
] as const)('after %s', async (_case, source, reply, cursor, nextCursor) => {
  answers(reply);
  expect(await listDocuments(source, '', cursor)).toMatchObject({ hasMore: nextCursor !== undefined, nextCursor });
});

// A blank title gives way to the id. A blank id, an unsupported type or a null costs only that
// record. The time of `c` is text made of digits, so it isn't parsed as a date and ends as null.
it('reads what can be read', async () => {
  const get = answers({
    items: [
      { docId: 'a', title: ' ', updatedAt: 1_700_000_000 },
      { docId: 'b', title: 'B', docType: 'html', updatedAt: '2026-01-02T03:04:05Z' },
      { docId: 'c', updatedAt: '1700000000000' },
      { docId: ' ' },
      { docId: 'd', docType: 'board' },
      null,
    ],
  });
  const { items } = await listDocuments('recent', '  ');
  expect(items).toEqual([
    { docId: 'a', title: 'a', docType: 'doc', updatedAt: null },
    { docId: 'b', title: 'B', docType: 'html', updatedAt: Date.UTC(2026, 0, 2, 3, 4, 5) },
    { docId: 'c', title: 'c', docType: 'doc', updatedAt: null },
  ]);
  // A keyword of blanks is sent as undefined, not as an empty search.
  expect(get.mock.lastCall?.[1]?.param).toMatchObject({ q: undefined, type: ['doc', 'html'] });
  // A bare array has no `items`, so the whole reply is refused, unlike a single bad record.
  answers([]);
  await expect(listDocuments('mine', '')).rejects.toThrow('Invalid document list response');
});
