/*
 * Runs the market's client against a fake `fetch`: a test queues replies in `answers`, calls a
 * client function, and then looks in `sent` for what went out or at the caught error for what came
 * back. Replies are taken in the order of the requests, so a test with several requests has to
 * queue them in that order. Both arrays are emptied and the app is connected and signed in anew
 * before each test, so none depends on what an earlier one left there.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { isCanceled } from '@/framework/rest/normalizeApiError';
import { connectApp, resetApp, signInApp } from '@/framework/testing/testApp';
import { resolveAPIBaseURL, sendMarketRequest } from './marketRequest';
import { approveReview, listReviewRequests, publishPlugin } from './reviewApi';
import { subscribeReviewsChanged } from './reviewChanges';
import { getCategories, getMySkills, getSkills, importBody, pollParse, trackSkillView, updateSkill } from './skillApi';
import { pluginConflictReason, pluginRequiredRole, SkillMarketApiError } from './skillRequest';
import { uploadFile, uploadIcon } from './upload';

/**
 * `text` goes out as it is and wins over `body`, which is turned into JSON.
 */
type Answer = { status?: number; body?: unknown; text?: string };

let sent: { method: string; path: string; headers: Headers; body?: unknown }[] = [];
let answers: Answer[] = [];

beforeEach(() => {
  sent = [];
  answers = [];
  // The path `/v1/` has a purpose: the expected addresses have `/market/api/v1` right after the
  // host, which shows that only the origin of this address is used.
  connectApp('https://api.example/v1/');
  signInApp({ uid: 'ann', token: 'secret', spaceId: 'acme' });
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    // Like the real `fetch`, it rejects for a signal that is already aborted, and does so before
    // anything is recorded. The cancellation test rests on this.
    init.signal?.throwIfAborted();
    // JSON is parsed so that tests can compare objects; a body that isn't text, such as an
    // uploaded Blob, stays as it is.
    const body = typeof init.body === 'string' ? JSON.parse(init.body) : init.body;
    sent.push({ method: init.method ?? 'GET', path: address, headers: new Headers(init.headers), body });
    // With an empty queue the reply is a 200 with `{ data: null }`, so a test that only looks at
    // its request needs to queue nothing.
    const { status = 200, body: reply = { data: null }, text } = answers.shift() ?? {};
    // `Response` throws for a 204 with any body, even an empty text, hence the null. The `??` lets
    // the empty `text` of the 413 case through, where `||` would send the default body.
    return new Response(status === 204 ? null : (text ?? JSON.stringify(reply)), { status });
  });
});
afterEach(resetApp);

/**
 * Turns a rejection into a value, so that one test can look at several failures in turn. A call
 * that succeeds gives undefined, which then fails the expectation.
 */
const failureOf = (pending: Promise<unknown>) =>
  pending.then(
    () => undefined,
    (error: unknown) => error,
  );

describe('the transport', () => {
  it('goes to the origin of the service with the login and the space', async () => {
    await getCategories();
    // The first call falls back to the current space, "acme"; this one names its own, which must
    // win.
    await getCategories({ spaceId: 'first' });
    expect(sent.map(({ path }) => path)).toEqual(
      Array(2).fill('https://api.example/market/api/v1/plugin_categories?scene_code=default&plugin_type=skill'),
    );
    const [first, second] = sent.map(({ headers }) => headers);
    expect([first?.get('token'), first?.get('X-Space-Id'), second?.get('X-Space-Id')]).toEqual([
      'secret',
      'acme',
      'first',
    ]);
  });

  // Compares the whole list of names, because a `token` or `X-Space-Id` with an empty value would
  // be a header as well. `sessionHeaders` has to leave them out.
  it('names neither a login nor a space that there is not', async () => {
    ZERuv.loginInfo.logout();
    ZERuv.shared.currentSpaceId = '';
    await getCategories();
    expect([...(sent[0]?.headers.keys() ?? [])]).toEqual(['Content-Type']);
  });

  it('ends the login at a refusal, but not for a count of views', async () => {
    // Replaced, so that the call is only counted and no real logout runs in the middle of the
    // test.
    const logout = vi.spyOn(ZERuv.shared, 'logout').mockResolvedValue();
    answers = [{ status: 401 }, { status: 401 }];
    // The count of views has to come first: after the other refusal, "not called" could no longer
    // be shown.
    expect(await failureOf(trackSkillView('a'))).toMatchObject({ code: 'http_401' });
    expect(logout).not.toHaveBeenCalled();
    expect(await failureOf(getCategories())).toMatchObject({
      code: 'unauthorized',
      message: 'Session expired, please sign in again',
    });
    expect(logout).toHaveBeenCalledOnce();
  });

  it('sends a repeated name for each element of a list', async () => {
    // Only undefined is left out of the query; `false` is a value and is sent as text.
    await sendMarketRequest({ path: '/x', query: { tag: ['a b', 'c'], none: undefined, flag: false } });
    expect(sent[0]?.path).toMatch(/\/x\?tag=a\+b&tag=c&flag=false$/);
  });

  // The second row is a path without a host, which is resolved against the page's address; the
  // third is empty, so the page's address itself is taken.
  it.each([
    ['https://api.example/v1/', 'https://api.example'],
    ['/api/v1/', 'https://page.example'],
    ['', 'https://page.example'],
  ])('names the service of %j to agents as %s', (configured, origin) => {
    expect(resolveAPIBaseURL(configured, 'https://page.example/markets')).toBe(origin);
  });
});

// The service's own code and message go first. Without them the code is built from the status,
// except that 413 has one of its own. The last row is a 200 without `data`, which is a failure
// too, unlike the `{ data: null }` that other tests succeed with.
it.each<[Answer, Partial<SkillMarketApiError>]>([
  [
    { status: 500, body: { error: { code: 'DOWN', message: 'Out' } } },
    { code: 'DOWN', message: 'Out', status: 500 },
  ],
  [
    { status: 502, text: '<html>' },
    { code: 'http_502', message: 'Request failed', details: null },
  ],
  [{ status: 413, text: '' }, { code: 'file_too_large' }],
  [{ body: { items: [] } }, { code: 'invalid_response', message: 'Invalid response', status: 200 }],
])('fails with what the service says: %j', async (answer, expected) => {
  answers = [answer];
  const failure = await failureOf(getCategories());
  expect(failure).toBeInstanceOf(SkillMarketApiError);
  expect(failure).toMatchObject(expected);
});

it('tells a cancellation from a lost connection', async () => {
  expect(isCanceled(await failureOf(getCategories({ signal: AbortSignal.abort() })))).toBe(true);
  // A `TypeError` is how `fetch` reports that no reply came at all. This stub lasts until
  // `beforeEach` puts the recording one back.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  expect(await failureOf(getCategories())).toMatchObject({ code: 'network_error' });
});

it('reads why a plugin cannot be published', async () => {
  const refused = async (details: unknown) => {
    answers = [{ status: 409, body: { error: { code: 'CONFLICT', details } } }];
    const failure = await failureOf(publishPlugin({ pluginId: 'a' }));
    return [pluginConflictReason(failure), pluginRequiredRole(failure)];
  };
  expect(await refused({ conflict_reason: 'review_pending' })).toEqual(['review_pending', undefined]);
  // A reason outside the known ones is dropped rather than passed on, and the role is read
  // independently of it.
  expect(await refused({ conflict_reason: 'odd', required_role: 'admin' })).toEqual([undefined, 'admin']);
  // The message is a known reason here, yet it doesn't count: the reason is taken from the
  // service's details only.
  expect(pluginConflictReason(new Error('review_pending'))).toBeUndefined();
});

describe('lists', () => {
  it('asks for a page with its filters', async () => {
    // "all" stands for no filter and is left out, "latest" goes out as "newest", and the tags keep
    // the order given.
    const query = { q: 'x', categoryId: 'all', tags: ['b', 'a'], sort: 'latest', cursor: '3', limit: 20 } as const;
    await getMySkills(query);
    // `cursorToPage` raises -3 to 1, so an odd cursor leads to the first page.
    await getSkills({ cursor: '-3' }, { pluginType: 'all' });
    expect(sent.map(({ path }) => path.split('?')[1])).toEqual([
      'scene_code=default&plugin_type=skill&mode=mine&q=x&tag=b&tag=a&sort=newest&page=3&page_size=20',
      'scene_code=default&page=1',
    ]);
  });

  // With 20 to a page, page 2 ends at 40: a total of 40 is used up, 41 leaves one for page 3. In
  // the last row the empty page ends the list although the total promises more.
  it.each([
    [40, 1, null],
    [41, 1, '3'],
    [41, 0, null],
  ])('of %i skills, page 2 with %i of them leads to %j', async (total, count, nextCursor) => {
    const data = Array.from({ length: count }, () => ({ plugin_id: 'a' }));
    answers = [{ body: { data, pagination: { page: 2, page_size: 20, total } } }];
    expect(await getSkills({ cursor: '2', limit: 20 })).toMatchObject({ nextCursor, total });
  });

  it('goes on after an empty page of reviews only while the total says so', async () => {
    // The first reply ends the list, as 1 * 20 covers the total of 5. The second goes on, as 1 * 1
    // doesn't, although its page is empty as well.
    answers = [
      { body: { data: [], pagination: { page: 1, page_size: 20, total: 5 } } },
      { body: { data: [], pagination: { page: 1, page_size: 1, total: 5 } } },
    ];
    expect((await listReviewRequests('space')).nextCursor).toBeNull();
    expect((await listReviewRequests('space', { pageSize: 1 })).nextCursor).toBe('2');
  });
});

describe('an update without a new package', () => {
  // The tags are stored as JSON text but must be sent as a list. Of the four attachments only
  // `SKILL.md` may go back; `toMatchObject` also compares the length of a list, so one more would
  // fail the test.
  const stored = {
    plugin_id: 'a',
    plugin_name: 'Demo',
    icon: 'icons/1',
    category_id: 'tools',
    tags: '["x"]',
    visibility: 'space',
    manifest_json: { name: 'demo', description: 'Text', examples: [1] },
    plugin_json: {
      attachments: ['manifest.json', 'SKILL.md', '/etc/x', 'a/../b'].map((path) => ({ path, content_type: 'raw' })),
    },
  };

  // An absent `iconUrl` keeps the stored icon, while an empty one removes it.
  it.each([
    [{}, 'icons/1'],
    [{ iconUrl: '' }, ''],
  ])('with the patch %j has the icon %j and keeps the rest', async (patch, icon) => {
    // One reply for reading the stored plugin and one for the write, which is `sent[1]`. Both
    // requests must name the space given, even if the user has moved to another.
    answers = [{ body: { data: { plugin: stored } } }, { body: { data: { plugin: stored } } }];
    await updateSkill('a', { displayName: 'New', ...patch }, { spaceId: 'first' });
    expect(sent.map(({ headers }) => headers.get('X-Space-Id'))).toEqual(['first', 'first']);
    expect(sent[1]?.body).toMatchObject({
      plugin: {
        plugin_name: 'New',
        category_id: 'tools',
        tags: ['x'],
        icon,
        visibility: 'space',
        manifest_json: { name: 'demo', plugin_name: 'New', description: 'Text', labels: ['x'], examples: [1] },
        plugin_json: { attachments: [{ path: 'SKILL.md' }] },
      },
      relations: [],
    });
  });

  it('leaves the icon of an import out only where one is stored', () => {
    expect(importBody({ name: 'demo' })).toMatchObject({ plugin_name: 'demo', icon: '', visibility: 'private' });
    // An undefined field drops out of the JSON, so the stored icon isn't overwritten with an empty
    // one.
    expect(importBody({ name: 'demo' }, 'a').icon).toBeUndefined();
  });
});

// The first subscriber throws, and the second must still be told; the error is only logged.
it('tells of a review that may have changed, once and also after a failure', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const second = vi.fn();
  const stops = [
    subscribeReviewsChanged(() => {
      throw new Error('broken');
    }),
    subscribeReviewsChanged(second),
  ];
  answers = [{ status: 403 }];
  // The request is refused, yet the subscribers hear of it. The slash in the id must be escaped,
  // or it would split the path.
  expect(await failureOf(approveReview('r/1'))).toMatchObject({ status: 403 });
  expect(sent[0]?.path).toMatch(/\/plugins\/review_requests\/r%2F1\/approve$/);
  expect([second.mock.calls.length, error.mock.calls.length]).toEqual([1, 1]);
  // Otherwise the subscriber that throws would stay registered after this test.
  for (const stop of stops) stop();
});

describe('uploads', () => {
  it('go where the service says, without the login', async () => {
    const ticket = {
      presigned_url: 'https://store.example/put?sig=1',
      object_key: 'icons/2',
      headers: { 'X-Sig': '1' },
    };
    // Only the ticket is queued; the PUT that follows gets the default 200.
    answers = [{ body: { data: ticket } }];
    expect(await uploadIcon(new Blob(['png']))).toBe('icons/2');
    const [, put] = sent;
    expect([put?.method, put?.path, put?.headers.get('X-Sig')]).toEqual(['PUT', ticket.presigned_url, '1']);
    // The store is another origin, and the signed address with the ticket's headers is all it
    // needs.
    expect(put?.headers.has('token') || put?.headers.has('X-Space-Id')).toBe(false);
  });

  it('refuse any other scheme and tell the status of a failure', async () => {
    expect(await failureOf(uploadFile('file:///etc/x', new Blob()))).toMatchObject({ code: 'invalid_response' });
    expect(await failureOf(uploadFile('/relative', new Blob()))).toMatchObject({ message: 'Invalid URL' });
    // Both addresses were refused before any request was made.
    expect(sent).toEqual([]);
    answers = [{ status: 403 }];
    expect(await failureOf(uploadFile('https://store.example/', new Blob()))).toMatchObject({
      message: 'Upload failed: HTTP 403',
    });
  });
});

describe('a parse task', () => {
  // The sixty reads would take about two minutes of real time.
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it('is read sixty times at most', async () => {
    // More replies than reads, so that it is the limit and not an empty queue that ends the
    // polling.
    answers = Array.from({ length: 99 }, () => ({ body: { data: { status: 'running' } } }));
    const failure = failureOf(pollParse('t'));
    // Sixty reads have 59 pauses of two seconds between them: the first read comes at once, and a
    // pause after the last would leave the test hanging.
    await vi.advanceTimersByTimeAsync(59 * 2000);
    expect(await failure).toMatchObject({ code: 'parse_timeout' });
    expect(sent).toHaveLength(60);
  });

  it('fails with its own message', async () => {
    answers = [
      { body: { data: { status: 'failed', error: { code: 'no_skill_md', message: 'No SKILL.md' } } } },
      { body: { data: { status: 'failed' } } },
    ];
    // No time is advanced here, so a failed task has to end the polling at its first read.
    expect(await failureOf(pollParse('t'))).toMatchObject({ code: 'no_skill_md', message: 'No SKILL.md' });
    expect(await failureOf(pollParse('t'))).toMatchObject({ code: 'parse_failed', message: 'Parse failed' });
  });
});
