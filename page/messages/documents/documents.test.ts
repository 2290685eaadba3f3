// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { decoded, startCellPage } from '../testing/cellPage';
import { DocumentShareCardContent } from './documentShareCardContent';
import { DocumentPreviewCache } from './previewCache';
import { parsePreview } from './previewParsers';

const BRIEF = { kind: 'doc', docId: 'brief', spaceId: 'A' } as const;
/**
 * Each argument becomes a run of its own within one block: block('p', 'a', 'b') is a single
 * paragraph, read as "ab".
 */
const block = (type: string, ...runs: string[]) => ({ type, content: runs.map((text) => ({ text })) });
/**
 * Keys name sheet, row and column, counted from 0: "B!0:1" is the second cell in the first row of
 * B.
 */
const cells = (values: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(values).map(([key, v]) => [key, { v }]));

it('drops an id that could leave its path, and falls back from unknown values', () => {
  // 129 characters are one more than an id may have.
  const payload = { doc_id: '../x', space_id: 'a'.repeat(129), kind: 'slides', permission: 'owner' };
  const expected = { docId: '', spaceId: '', kind: 'doc', permission: 'reader' };
  expect(decoded(new DocumentShareCardContent(), payload)).toMatchObject(expected);
});

// Only the first heading becomes the heading; later ones count as paragraphs, of which three are
// kept. Sheet B is expected although A has more cells, 4 against 3. A number is no text on a
// board, but the 0 in a sheet is shown.
it.each([
  [
    'doc',
    {
      doc: {
        content: [block('p', 'a', 'b'), block('heading', ' H '), block('p'), ...Array(5).fill(block('heading', 'c'))],
      },
    },
    { type: 'doc', heading: 'H', paragraphs: ['ab', 'c', 'c'] },
  ],
  ['doc', { doc: { content: [block('p', ' '), null] } }, undefined],
  ['board', { scene: { elements: [{ text: ' a ' }, { text: 1 }] } }, { type: 'board', nodes: ['a'] }],
  [
    'sheet',
    { sheetCells: cells({ 'A!0:0': 1, 'A!1:0': 1, 'A!4:0': 1, 'A!0:6': 1, 'B!0:0': 'x', 'B!0:1': 'y', 'B!1:1': 0 }) },
    { type: 'sheet', headers: ['x', 'y'], rows: [['', '0']] },
  ],
  ['html', { preview: { paragraphs: ['', 'p'.repeat(600)] } }, { type: 'doc', paragraphs: ['p'.repeat(500)] }],
] as const)('reads the beginning of a %s', (kind, body, preview) => {
  expect(parsePreview(kind, body)).toEqual(preview);
});

// For a 409 the error in the body decides, and without one the status is "error".
it.each([
  [200, {}, 'empty'],
  [403, {}, 'denied'],
  [410, {}, 'unavailable'],
  [409, { error: 'conflict' }, 'unavailable'],
  [409, { error: 'unsupported_doc_type' }, 'empty'],
  [409, {}, 'error'],
])('takes the answer %i %j for "%s"', async (status, body, expected) => {
  const { fetch } = startCellPage({ '/api/v1/docs/brief/html-preview': () => Response.json(body, { status }) });
  // A new cache for each case, so that no answer is left from the case before.
  expect(await new DocumentPreviewCache().fetch({ ...BRIEF, kind: 'html' })).toEqual({ status: expected });
  expect(fetch.mock.lastCall?.[0]).toMatch(/\?sp=A$/);
});

it('shares a request, keeps its answer for 30 s, and keeps no failure', async () => {
  vi.useFakeTimers();
  // Only the first call fails; the later ones answer with an empty body.
  const getBody = vi.fn(async () => ({})).mockRejectedValueOnce(new Error('down'));
  const cache = new DocumentPreviewCache(getBody, () => 'sam');
  expect(await cache.fetch(BRIEF)).toEqual({ status: 'error' });
  // The failure wasn't kept, so this asks again, as call two. The forced fetch joins the request
  // that is already running instead of sending its own.
  await Promise.all([cache.fetch(BRIEF), cache.fetch(BRIEF, { force: true })]);
  vi.advanceTimersByTime(29_999);
  await cache.fetch(BRIEF);
  expect(getBody).toHaveBeenCalledTimes(2);
  // This completes 30,000 ms, at which the answer is already too old; one millisecond earlier it
  // still served.
  vi.advanceTimersByTime(1);
  await cache.fetch(BRIEF);
  expect(getBody).toHaveBeenCalledTimes(3);
});

it('shows the next viewer nothing of the one before, not even an answer that was on its way', async () => {
  // The cache gets a function, not a name, so it can notice that the viewer has changed.
  let viewer = 'tess';
  const cache = new DocumentPreviewCache(
    async () => ({ doc: { content: [block('p', 'secret')] } }),
    () => viewer,
  );
  // Stores an answer for tess, without which the last check would prove nothing about stored ones.
  await cache.fetch(BRIEF);
  // Forced, so that a request is under way despite the stored answer when the viewer changes.
  const late = cache.fetch(BRIEF, { force: true });
  viewer = 'sam';
  // The body arrives intact, yet sam gets an error, since it was asked for as tess.
  expect(await late).toEqual({ status: 'error' });
  expect(cache.peek(BRIEF)).toBeUndefined();
});
