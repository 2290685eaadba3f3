// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { APIClient } from '@/framework/rest/apiClient';
import { SpaceService } from './spaceService';

/** A service whose requests wait until the test answers them. */
function setUp() {
  // Requests stand in the order in which fetch was called, and the tests address them by that
  // index.
  const requests: { path: string; answer(body: unknown, status?: number): void }[] = [];
  const api = new APIClient({
    fetch: (url) =>
      new Promise((resolve) => {
        const path = String(url).replace('http://service.test/v1/', '');
        // Without a status Response.json answers 200, so only a refusal has to name one.
        requests.push({ path, answer: (body, status) => resolve(Response.json(body, { status })) });
      }),
  });
  api.config.apiURL = 'http://service.test/v1/';
  // A request reaches fetch some asynchronous steps after the call, so the test polls until it is
  // there.
  const request = (index: number) => vi.waitUntil(() => requests[index], { interval: 1 });
  return { spaces: new SpaceService(api), requests, request };
}

const members = (count: number) => Array.from({ length: count }, (_, index) => ({ uid: `u${index}` }));

it('loads a roster once for all who ask, page by page, and an abort ends one wait only', async () => {
  const { spaces, requests, request } = setUp();
  const impatient = new AbortController();
  const aborted = spaces.getRoster('s1', { signal: impatient.signal });
  // Even maxAgeMs: 0 joins the load that is already under way. Otherwise the final check would
  // find more than two requests.
  const both = Promise.all([spaces.getRoster('s1'), spaces.getRoster('s1', { maxAgeMs: 0 })]);
  impatient.abort();
  await expect(aborted).rejects.toMatchObject({ name: 'AbortError' });
  // A page of 10,000 entries is full, so the loader asks for another. The single entry on page 2
  // falls short of the limit and ends the loop, which makes 10,001.
  (await request(0)).answer(members(10_000));
  (await request(1)).answer(members(1));

  const [first, second] = await both;
  expect(first).toHaveLength(10_001);
  // Callers who shared one load still get separate arrays, so one may sort its list without
  // disturbing the other.
  expect(second).not.toBe(first);
  expect(await spaces.getRoster('s1')).toHaveLength(10_001);
  expect(requests.map(({ path }) => path)).toEqual([1, 2].map((page) => `space/s1/members?page=${page}&limit=10000`));
});

it('asks again after 30 seconds, and shows the old roster until then', async () => {
  const { spaces, request } = setUp();
  const loaded = spaces.getRoster('s1');
  (await request(0)).answer(members(1));
  await loaded;
  // The age is now at least 30,000 ms, which is the roster's whole lifetime, so the next call has
  // to load again.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 30_000);

  const reloaded = spaces.getRoster('s1');
  expect(spaces.peekRoster('s1')).toHaveLength(1);
  // The service may answer null for an empty list, and the caller must get [] and no error.
  (await request(1)).answer(null);
  expect(await reloaded).toEqual([]);
});

it('never keeps a roster that was asked for before a change', async () => {
  const { spaces, request } = setUp();
  const before = spaces.getRoster('s1');
  // The removal starts and finishes while the first roster request is still open, so that answer
  // may still contain the removed member.
  const removal = spaces.removeMembers('s1', ['u1']);
  (await request(1)).answer({});
  await removal;
  (await request(0)).answer(members(2));
  await before;
  // The late answer served the caller who was waiting for it, but it must not enter the cache.
  expect(spaces.peekRoster('s1')).toBeUndefined();

  const after = spaces.getRoster('s1');
  (await request(2)).answer(members(1));
  await after;
  const refused = spaces.removeMembers('s1', ['u0']);
  (await request(3)).answer({ msg: 'no' }, 403);
  await expect(refused).rejects.toMatchObject({ status: 403 });
  // A refused change leaves the members as they were, so the cached roster stays.
  expect(spaces.peekRoster('s1')).toHaveLength(1);
});

it('keeps an invite code inside its path segment', async () => {
  const { spaces, requests, request } = setUp();
  // As a path segment, two dots would climb out of `space/invite/`. The call rejects before any
  // request is sent, which is why the next one has index 0.
  await expect(spaces.getInviteInfo('..')).rejects.toThrow();
  const info = spaces.getInviteInfo('../my');
  (await request(0)).answer({});
  await info;
  expect(requests.map(({ path }) => path)).toEqual(['space/invite/..%2Fmy']);
});
