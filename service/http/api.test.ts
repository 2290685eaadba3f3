/*
 * Starts a service with one extra area, `notes`, and calls it over HTTP. The area has a root of
 * its own, so the tests show that login, JSON refusals, body limits, faults and the request log
 * also work outside "/v1/". All tests share the one service, which is started before the first and
 * closed after the last.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService } from '../testing/testService';
import type { Area } from './api';

const MEGABYTE = 1024 * 1024;

const notes: Area = (api) => {
  const set = api.under('/notes/api/');
  set.patch('tags', ({ uid, query }) => ({ uid, tags: query.texts('tag') }));
  // The test sends this route 13 bytes, quotes included, against its 10. The next route gets 5 MB,
  // which the usual limit of 4 MB would refuse.
  set.open.post('short', () => {}, { maxBodyBytes: 10 });
  set.open.post('long', () => {}, { maxBodyBytes: 6 * MEGABYTE });
};

let service: TestService;
beforeAll(async () => {
  service = await startTestService({ areas: [notes], log() {} });
});
afterAll(() => service.close());

async function call(method: string, path: string, init?: RequestInit) {
  const response = await fetch(service.origin + path, { method, ...init });
  return { status: response.status, body: await response.json() };
}

it('asks for a login under another root too, and refuses its unknown paths in JSON', async () => {
  const headers = { token: (await service.signIn('ann')).token };
  expect(await call('PATCH', '/notes/api/tags')).toMatchObject({ status: 401 });
  expect((await call('PATCH', '/notes/api/tags?tag=a&tag=b', { headers })).body).toEqual({
    uid: 'ann',
    tags: ['a', 'b'],
  });
  // A name missing from the query gives an empty list, whereas one missing from a body would be
  // refused.
  expect((await call('PATCH', '/notes/api/tags', { headers })).body.tags).toEqual([]);
  expect(await call('GET', '/notes/api/none')).toMatchObject({ status: 404, body: { error: { http_status: 404 } } });

  const preflight = await fetch(`${service.origin}/notes/api/tags`, { method: 'OPTIONS' });
  expect(preflight.headers.get('access-control-allow-methods')).toContain('PATCH');
});

it('holds each route to its own body limit, though the request log reads the body first', async () => {
  const body = JSON.stringify('x'.repeat(5 * MEGABYTE));
  expect(await call('POST', '/notes/api/long', { body })).toMatchObject({ status: 200 });
  expect(await call('POST', '/notes/api/short', { body: '"eleven byte"' })).toMatchObject({
    status: 413,
    body: { error: { details: { max_bytes: 10 } } },
  });
});

it.each(['notes/api/none', 'file/chat/sample/route.gif'])('logs %s and lets it fail', async (path) => {
  await service.reset();
  await service.fault({ path, status: 503 });
  expect(await call('GET', `/${path}?a=1&a=2`)).toMatchObject({ status: 503 });
  // Arrays must also match in length, so this proves that the failed request was logged exactly
  // once, with both values of `a`.
  expect(await service.requests(path)).toMatchObject([{ search: '?a=1&a=2' }]);
});
