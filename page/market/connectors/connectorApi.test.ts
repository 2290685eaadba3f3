/*
 * Runs the connector operations against a replaced `fetch`, so that the real request code is
 * exercised without a network. A test fills `answers`, calls an operation, then checks both its
 * result and the requests recorded in `sent`. Both are rebuilt before each test, and each test
 * signs in to a space of its own, because categories read in one test would otherwise still be
 * known in the next.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { connectApp, resetApp, signInApp } from '@/framework/testing/testApp';
import { subscribeReviewsChanged } from '../client/reviewChanges';
import {
  buildConnectorReviewContent,
  createMcp,
  deleteMcp,
  fetchMcpDetail,
  fetchMcpList,
  fetchMcpMine,
  listConnectorCategories,
  probeMcpTools,
  trackMcpView,
  updateMcp,
  uploadMcpIcon,
} from './connectorApi';
import type { McpInput } from './connectorPackage';

interface Sent {
  method: string;
  path: string;
  query: string;
  headers: Headers;
  body?: unknown;
}
/**
 * The status is 200 when not given; the other fields become the body of the reply.
 */
type Answer = { status?: number; data?: unknown; error?: object; pagination?: object };

let sent: Sent[];
/** By the last part of the path; what isn't there answers with no data. */
let answers: Record<string, Answer | ((request: Sent) => Answer)>;
/**
 * Isn't reset between tests, so no two of them share a space id.
 */
let spaces = 0;

/**
 * Deliberately out of order, and one has no `plugin_count`: the tests can then see the sorting by
 * `sort_order` and what becomes of a category without plugins.
 */
const categories = [
  { category_id: 'c2', name: 'Data', sort_order: 2, plugin_count: 3 },
  { category_id: 'c3', name: 'Empty', sort_order: 3 },
  { category_id: 'c1', name: 'Search', sort_order: 1, plugin_count: 1 },
];
/**
 * Names its category by the shown name; the requests carry the id, here "c2".
 */
const input: McpInput = {
  name: 'Notes',
  category: 'Data',
  tags: [],
  transport: 'sse',
  url: 'https://a',
  usageExamples: [],
  faqs: [],
  notes: [],
};

beforeEach(() => {
  sent = [];
  answers = { plugin_categories: { data: categories } };
  connectApp('https://api.example/v1/');
  // Categories are kept for a space.
  signInApp({ uid: 'ann', token: 'secret', spaceId: `space-${++spaces}` });
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    const { pathname, search } = new URL(address);
    const body = typeof init.body === 'string' ? JSON.parse(init.body) : init.body;
    const method = init.method ?? 'GET';
    const request = { method, path: pathname, query: search, headers: new Headers(init.headers), body };
    sent.push(request);
    // "/v1/plugins/detail" is looked up as "detail", so paths with the same last part share an
    // answer.
    const answer = answers[pathname.split('/').at(-1) ?? ''] ?? {};
    const { status = 200, ...reply } = typeof answer === 'function' ? answer(request) : answer;
    // `data` comes first so that an answer's own `data` replaces the null.
    return new Response(JSON.stringify({ data: null, ...reply }), { status });
  });
});
afterEach(resetApp);

/**
 * Turns a rejection into a value to check. A promise that is fulfilled gives undefined, which
 * fails the `toMatchObject` that follows.
 */
const failureOf = (pending: Promise<unknown>) =>
  pending.then(
    () => undefined,
    (error: unknown) => error,
  );
const namesOf = (requests: Sent[]) => requests.map(({ path }) => path.split('/').at(-1));

describe('a list', () => {
  it('is asked for with its filters, after the counts of the categories', async () => {
    answers.plugins = { data: [{ plugin_id: 'a', category_id: 'c2' }], pagination: { total: 45 } };
    const query = { keyword: ' x ', category: 'Data', tags: ['b', 'a'], sort: 'hottest', page: 3 } as const;
    const { items, total, categories: options } = await fetchMcpMine(query);
    // The category's id is needed for the filter, so the categories are read first. The text is
    // trimmed, and "hottest" is sent as "installs".
    expect(sent.map(({ query: text }) => text)).toEqual([
      '?scene_code=default&plugin_type=connector',
      '?scene_code=default&plugin_type=connector&mode=mine&q=x&sort=installs&tag=b&tag=a&page_size=20&page=3&category_id=c2',
    ]);
    // The total is the service's 45, not the one item on this page.
    expect([items[0]?.category, total]).toEqual(['Data', 45]);
    // "All" adds up the counts, 3 + 1 = 4, and "Empty" is left out for want of plugins.
    expect(options).toEqual([
      { key: 'all', label: 'All', count: 4 },
      { key: 'Search', label: 'Search', count: 1 },
      { key: 'Data', label: 'Data', count: 3 },
    ]);
    // The plain list of names does keep "Empty".
    expect(await listConnectorCategories()).toEqual(['Search', 'Data', 'Empty']);
  });

  it('is empty without a request for a category that there is not', async () => {
    expect(await fetchMcpList({ category: 'Gone' })).toMatchObject({ items: [], total: 0 });
    expect(namesOf(sent)).toEqual(['plugin_categories']);
  });

  it.each([
    [401, 'auth'],
    [403, 'forbidden'],
    [404, 'unknown'],
    [503, 'server'],
  ])('fails at a status %i with the kind %s', async (status, kind) => {
    // Keeps the 401 case from really ending the login.
    vi.spyOn(ZERuv.shared, 'logout').mockResolvedValue();
    answers.plugins = { status };
    expect(await failureOf(fetchMcpList())).toMatchObject({ kind });
  });
});

describe('the categories of a space', () => {
  it('are read once for all, and again after a failure', async () => {
    answers.detail = { data: { plugin: { plugin_id: 'a', category_id: 'c1' } } };
    answers.plugin_categories = { status: 500 };
    expect(await failureOf(Promise.all([fetchMcpDetail('a'), fetchMcpDetail('b')]))).toMatchObject({ kind: 'server' });
    answers.plugin_categories = { data: categories };
    expect(await fetchMcpDetail('a')).toMatchObject({ category: 'Search' });
    await fetchMcpDetail('a');
    // Four calls make two reads: the first pair shares the one that failed, the later two share
    // the one that succeeded.
    expect(namesOf(sent).filter((name) => name === 'plugin_categories')).toHaveLength(2);
  });

  it('are read once more for a new name, before a save gives up', async () => {
    answers.upsert = { data: { plugin: { plugin_id: 'new' } } };
    // Gets the categories remembered before "Fresh" is added, so the next save can find that name
    // only by reading again.
    await createMcp(input);
    answers.plugin_categories = { data: [...categories, { category_id: 'c4', name: 'Fresh' }] };
    expect(await createMcp({ ...input, category: 'Fresh' })).toEqual({ id: 'new' });
    expect(sent.at(-1)?.body).toMatchObject({ plugin: { category_id: 'c4', visibility: 'private' } });
    // Neither refused save may add a POST to this number.
    const stored = sent.filter(({ method }) => method === 'POST').length;
    for (const category of ['', 'Gone']) {
      expect(await failureOf(createMcp({ ...input, category }))).toMatchObject({
        message: 'Request payload is invalid',
      });
    }
    expect(sent.filter(({ method }) => method === 'POST')).toHaveLength(stored);
  });
});

it('saves into the space in which the save began, and submits a version without saving it', async () => {
  answers.detail = { data: { plugin: { plugin_id: 'a', icon: 'kept', visibility: 'space' } } };
  // Sends the saved plugin back as the reply, so the result shows what was sent. The input has no
  // icon, hence "kept" can only come from the stored plugin.
  answers.upsert = ({ body }) => ({ data: body });
  expect(await updateMcp('a', input, { spaceId: 'first' })).toMatchObject({
    name: 'Notes',
    category: 'Data',
    icon: 'kept',
  });
  // The signed-in space has another id, so a request that fell back to it would show up here.
  expect(sent.map(({ headers }) => headers.get('X-Space-Id'))).toEqual(['first', 'first', 'first']);
  // What is listed without a category can have a new version, too.
  const uncategorized = { ...input, category: '' };
  const { manifestJson } = await buildConnectorReviewContent('a', uncategorized, { spaceId: 'first' });
  // The single POST is the save from above; building the content for a review adds none.
  expect([manifestJson.name, sent.filter(({ method }) => method === 'POST').length]).toEqual(['notes', 1]);
});

// A known code gets a text of its own, a long message is cut to 200 characters and an ellipsis,
// and a reply without a message shows its code.
it.each<[Answer, string]>([
  [{ status: 409, error: { code: 'DUPLICATE', message: 'x' } }, 'This name is already taken'],
  [{ status: 409, error: { code: 'CONFLICT', message: 'y'.repeat(300) } }, `${'y'.repeat(200)}…`],
  [{ status: 400, error: { code: 'ODD' } }, 'ODD'],
])('fails to delete with a text to show: %j', async (answer, message) => {
  const listener = vi.fn();
  const stop = subscribeReviewsChanged(listener);
  answers.delete = answer;
  expect(await failureOf(deleteMcp('a'))).toMatchObject({ message });
  // Listeners are told even though the deletion failed, since it may have changed something.
  expect(listener).toHaveBeenCalledOnce();
  // The listeners outlive a test, so this one is removed before the next case.
  stop();
});

it('counts a view without a word about a failure', async () => {
  const logout = vi.spyOn(ZERuv.shared, 'logout').mockResolvedValue();
  answers.track = { status: 401 };
  // A failure that was passed on would reject here and fail the test.
  await trackMcpView('a');
  expect(logout).not.toHaveBeenCalled();
});

it('has only remote servers probed', async () => {
  const local = { transport: 'stdio', command: 'x', args: [], env: {} } as const;
  expect(await probeMcpTools(local)).toMatchObject({ ok: false, error: { code: 'command_not_found' } });
  // A local command is answered without any request.
  expect(sent).toEqual([]);
  // A null list of tools must come out as an empty one.
  answers._probe = { data: { is_ok: true, tools: null } };
  expect(await probeMcpTools({ transport: 'sse', url: 'https://a', headers: {} })).toMatchObject({
    ok: true,
    tools: [],
  });
});

describe('an icon', () => {
  const file = new File(['png'], 'a.png', { type: 'image/png' });

  it('goes to the address that the service names, with its headers alone', async () => {
    // Plain http is accepted here for the loopback address; the cases below show it refused for
    // another host.
    const ticket = {
      presigned_url: 'http://127.0.0.1:9/put',
      download_url: 'https://a/i.png',
      headers: { 'X-Sig': '1' },
    };
    answers.mcp_icon_uploads = { data: ticket };
    expect(await uploadMcpIcon(file)).toBe('https://a/i.png');
    expect(sent[0]?.body).toEqual({ file_name: 'a.png', file_size: 3, content_type: 'image/png' });
    // The signature header alone arrives: neither the login nor the space is sent to the storage
    // address.
    expect([...(sent[1]?.headers.keys() ?? [])]).toEqual(['X-Sig']);
  });

  it.each(['http://evil.example/put', 'file:///etc/x', ''])('doesn’t go to %j', async (presigned_url) => {
    answers.mcp_icon_uploads = { data: { presigned_url, download_url: 'https://a/i.png' } };
    expect(await failureOf(uploadMcpIcon(file))).toMatchObject({ message: 'Icon upload failed, please try again' });
    // Only the request for the ticket went out, so the address was refused before any bytes were
    // sent.
    expect(sent).toHaveLength(1);
  });
});
