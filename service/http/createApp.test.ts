/*
 * Starts the service on a small page folder built in the system's temporary directory, and checks
 * what its paths answer from outside. The tests cover the page and its caching, the spellings of
 * the API's prefix, cross-origin headers and the log of unknown paths. They share one folder, one
 * service and one list of logged lines, so what one test writes or logs is there for those after
 * it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type RunningService, startService } from '../startService';

let folder: string;
let running: RunningService;
/**
 * The last test compares this list whole, so no request before it may log a line.
 */
const logged: string[] = [];

/**
 * Redirects are not followed, so that a test can read their `location`.
 */
const get = (path: string, init?: RequestInit) => fetch(running.origin + path, { redirect: 'manual', ...init });

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'zuno-page-'));
  mkdirSync(join(folder, 'page/assets'), { recursive: true });
  writeFileSync(join(folder, 'page/index.html'), 'the document');
  writeFileSync(join(folder, 'page/assets/app-1a2b.js'), 'the script');
  writeFileSync(join(folder, 'page/preview-frame.html'), 'the frame');
  // Lies beside the page folder, where a path that climbed out of it would find it.
  writeFileSync(join(folder, 'secret.txt'), 'not for the web');
  running = await startService({ pageFolder: join(folder, 'page'), log: (line) => logged.push(line) });
});
afterAll(async () => {
  await running.close();
  rmSync(folder, { recursive: true });
});

// The third value need only occur in the answer. "/oidc/bind" has no file extension and so gets
// the document, while the missing script has one and gets a 404.
it.each([
  ['/', 200, 'the document'],
  ['/oidc/bind?token=x', 200, 'the document'],
  ['/assets/app-1a2b.js', 200, 'the script'],
  ['/assets/gone.js', 404, 'Not found'],
  ['/..%2fsecret.txt', 404, 'Not found'],
  ['/..%5csecret.txt', 404, 'Not found'],
  ['/admin/space', 404, '<a href="/">Back to the chat</a>'],
  ['/__control/requests', 404, 'not_found'],
  ['/api/v1/health', 200, 'up'],
  ['/v1//health', 200, 'up'],
])('answers %s with %i', async (path, status, body) => {
  const response = await get(path);
  expect(response.status).toBe(status);
  expect(await response.text()).toMatch(body);
});

it('lets hashed assets be cached for good, other files for a minute, and the document only until it changes', async () => {
  const [asset, document] = [await get('/assets/app-1a2b.js'), await get('/')];
  expect(asset.headers.get('cache-control')).toContain('immutable');
  expect(asset.headers.get('content-encoding')).toBe('gzip');
  expect(document.headers.get('cache-control')).toBe('no-cache');
  expect((await get('/preview-frame.html')).headers.get('cache-control')).toBe('max-age=60');

  // Sends the first answer's etag each time, even after the file has changed.
  const revalidate = () => get('/', { headers: { 'if-none-match': document.headers.get('etag') ?? '' } });
  expect((await revalidate()).status).toBe(304);
  // The text grows from 12 to 24 bytes. The etag holds size and time, so it changes even if both
  // writes fall on the same instant.
  writeFileSync(join(folder, 'page/index.html'), 'the document, built anew');
  expect(await (await revalidate()).text()).toContain('built anew');
});

it('redirects an invite link to the page', async () => {
  expect((await get('/join/acme-open')).headers.get('location')).toBe('/?invite=acme-open');
});

it.each([
  ['https://app.local', true],
  ['http://localhost:5173', true],
  ['http://localhost.evil.test', false],
])('lets %s read across origins: %s', async (origin, allowed) => {
  const preflight = await get('/v1/space/my', {
    method: 'OPTIONS',
    headers: { origin, 'access-control-request-headers': 'token' },
  });
  // Without a token this is refused, but the refusal needs the origin header too, or the calling
  // page could not read it.
  const refusal = await get('/v1/space/my', { headers: { origin } });
  expect(preflight.headers.get('access-control-allow-headers')).toBe('token');
  for (const { headers } of [preflight, refusal])
    expect(headers.get('access-control-allow-origin')).toBe(allowed ? origin : null);
});

it("answers a path that nobody has built in the caller's language, and logs it once", async () => {
  await get('/v1/not%0Abuilt');
  const response = await get('/v1/not%0Abuilt', { headers: { 'accept-language': 'zh-CN,zh;q=0.9' } });
  expect(await response.json()).toMatchObject({ error: { http_status: 404, message: '接口不存在' } });
  // The two calls differ only in language and share one line. The decoded line break is encoded
  // again, so it cannot split that line.
  expect(logged).toEqual(['Not built: GET /v1/not%0Abuilt']);
});
