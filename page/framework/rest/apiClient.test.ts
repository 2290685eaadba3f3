// @vitest-environment node
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { inspect } from 'node:util';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { t } from '../text/i18n';
import { APIClient, DEFAULT_REQUEST_TIMEOUT_MS } from './apiClient';
import { ApiFetchError, apiFetchJson } from './apiFetch';
import { apiPath } from './apiPath';
import { sendHttp } from './http';
import { isCanceled } from './normalizeApiError';
import { readBounded } from './readBounded';

/**
 * Distinctive enough to be searched for in whole dumps of requests and errors.
 */
const TOKEN = 'secret-token-1';

type Answer = (response: ServerResponse) => void;

/**
 * Sends no content type. Without a body `JSON.stringify` gives undefined, and the reply is empty.
 */
const json =
  (status: number, body?: unknown): Answer =>
  (response) =>
    response.writeHead(status, { etag: '"e1"' }).end(JSON.stringify(body));

/**
 * Starts a real server on a free loopback port. A request is recorded once its whole body is read
 * and before the answer goes out, so it is in `requests` by the time the client has its reply.
 */
async function startHost(answer: Answer = json(200, {})) {
  const requests: { method?: string; url?: string; headers: IncomingHttpHeaders; body: string }[] = [];
  const server = createServer(async (request, response) => {
    requests.push({ method: request.method, url: request.url, headers: request.headers, body: await text(request) });
    answer(response);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Some answers never end their reply. `close` alone would wait for those connections, so they
  // are cut as well.
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });
  return { origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, requests };
}

/**
 * The client reads `session.token` anew for each request, so a test changes or ends the login by
 * assigning to it.
 */
async function signedInClient(answer?: Answer) {
  const { origin, requests } = await startHost(answer);
  const session = { token: TOKEN };
  const logout = vi.fn();
  const client = new APIClient();
  client.config.apiURL = `${origin}/v1/`;
  client.config.tokenCallback = () => session.token;
  client.config.spaceIdCallback = () => 'space1';
  client.logoutCallback = logout;
  return { client, origin, requests, session, logout };
}

describe('a request', () => {
  it('that went ahead answers the next same one of the same session, unless it failed or is forgotten', async () => {
    let sent = 0;
    // Each reply carries its own number, which tells a reused answer from a fresh one. The third
    // request fails with 500.
    const { client, session } = await signedInClient((response) => json(++sent === 3 ? 500 : 200, sent)(response));
    const ask = () => client.post('sync', { count: 1 });
    async function askAhead() {
      const early: Promise<unknown>[] = [];
      const forget = client.ahead.ask(() => {
        early.push(ask());
        return early;
      });
      // Waits until the early requests are over. One of them is meant to fail, hence `allSettled`.
      await Promise.allSettled(early);
      return forget;
    }
    const { isWaiting } = await askAhead();
    // The elements run in order: the early answer 1 is waiting, is handed out, is gone, and the
    // next call has to send request 2.
    expect([isWaiting(), await ask(), isWaiting(), await ask()]).toEqual([true, 1, false, 2]);
    await askAhead();
    // Request 3 went ahead and failed, so the call is sent again as request 4.
    expect(await ask()).toBe(4);
    // Calling the returned function forgets answer 5, though it had succeeded.
    (await askAhead())();
    expect(await ask()).toBe(6);
    await askAhead();
    // The token is among the headers that a waiting answer is matched by, so answer 7 does not
    // reach the new session.
    session.token = 'another';
    expect(await ask()).toBe(8);
  });

  it('carries language, token and space, and the query without its absent values', async () => {
    const { client, requests } = await signedInClient(json(200, { id: 7 }));
    const param = { q: 'a b&c', none: undefined, zero: 0, ids: [1, 2] };

    // The caller's own `token` header is overwritten by that of the session. In the query, `zero`
    // stays because only absent values are dropped, and a list repeats its name with `[]`.
    expect(await client.get('/search?x=1', { param, headers: { token: 'mine' } })).toEqual({ id: 7 });
    expect(requests[0]).toMatchObject({
      url: '/v1/search?x=1&q=a+b%26c&zero=0&ids%5B%5D=1&ids%5B%5D=2',
      headers: { token: TOKEN, 'x-space-id': 'space1', 'accept-language': expect.stringContaining('q=0.9') },
    });
  });

  it("keeps the caller's space in any letter case, or sends none", async () => {
    const { client, requests } = await signedInClient();
    // Header names have no letter case, so this counts as the space header and the one from the
    // configuration is not added.
    await client.get('a', { headers: { 'X-SPACE-ID': 'other' } });
    await client.get('a', { suppressSpaceId: true });
    expect(requests.map(({ headers }) => headers['x-space-id'])).toEqual(['other', undefined]);
  });

  it('sends records as JSON, also with DELETE, and forms with their boundary', async () => {
    const { client, requests } = await signedInClient();
    const form = new FormData();
    form.set('file', new Blob(['picture']));
    await client.delete('message', { data: [{ id: '1' }] });
    // The caller's type lacks the boundary, without which the service could not split the form.
    // The one sent has to be made together with the body.
    await client.post('avatar', form, { headers: { 'Content-Type': 'multipart/form-data' } });

    expect(requests[0]).toMatchObject({ body: '[{"id":"1"}]', headers: { 'content-type': 'application/json' } });
    expect(requests[1]?.headers['content-type']).toMatch(/^multipart\/form-data; boundary=/);
    expect(requests[1]?.body).toContain('picture');
  });

  // The shape of the reply decides: a list gives a list of records, one object gives one record,
  // and an empty body gives undefined without creating any.
  it.each([
    [
      [{ n: 1 }, { n: 2 }],
      [{ doubled: 2 }, { doubled: 4 }],
    ],
    [{ n: 3 }, { doubled: 6 }],
    [undefined, undefined],
  ])('fills records from %j', async (body, expected) => {
    class Doubled {
      doubled = 0;
      fill({ n }: { n: number }) {
        this.doubled = n * 2;
      }
    }
    const { client } = await signedInClient(json(200, body));
    expect(await client.get('a', { resp: () => new Doubled() })).toEqual(expected);
  });

  it('puts a blob on the bare transport and hands back the reply headers', async () => {
    const { origin, requests } = await startHost(json(200));
    // The slice covers positions 2 to 4, so just `cde` is sent. `sendHttp` hands back the whole
    // reply, which is how a caller gets at the `etag`.
    const reply = await sendHttp({ method: 'PUT', url: `${origin}/part`, body: new Blob(['abcdef']).slice(2, 5) });
    expect([requests[0]?.body, reply.headers.get('etag')]).toEqual(['cde', '"e1"']);
  });

  it('cannot be sent elsewhere by an id', async () => {
    const { client, requests } = await signedInClient();
    // The slashes and the question mark of an id are encoded, so it remains one segment and cannot
    // climb to another path or add a query.
    await client.delete(apiPath`friends/${'../groups/g1/disband?x'}`);
    await client.get(apiPath`channels/${'g123'}/${2}?keyword=${''}`);

    expect(requests.map(({ url }) => url)).toEqual([
      '/v1/friends/..%2Fgroups%2Fg1%2Fdisband%3Fx',
      '/v1/channels/g123/2?keyword=',
    ]);
    // Encoding does not help with dots, as URL parsers also resolve `%2e%2e`, and an empty id
    // would address the parent path. These values throw instead. After the `?`, as above, an empty
    // value is allowed.
    for (const id of ['.', '..', '', undefined]) expect(() => apiPath`friends/${id}`).toThrow('Invalid path segment');
  });
});

describe('a failure', () => {
  const expired = { error: { code: 'err.shared.auth.token_expired', http_status: 500 } };

  // Columns are the HTTP status, the body and whether the login ends. What the body says outweighs
  // the HTTP status: 401 with a body status of 400 keeps the login, while 400 with a body status
  // of "401" ends it.
  it.each([
    [401, undefined, true],
    [400, expired, true],
    [400, { status: '401', msg: 'gone' }, true],
    [401, { status: 400 }, false],
    [403, undefined, false],
    [503, undefined, false],
  ])('with status %i and body %j logs out: %s', async (status, body, logsOut) => {
    const { client, logout } = await signedInClient(json(status, body));
    // The caller asked for a blob, yet the JSON in the error body must still be understood for the
    // second and third row.
    await expect(client.get('a', { responseType: 'blob' })).rejects.toMatchObject({ name: 'ApiFailure' });
    expect(logout).toHaveBeenCalledTimes(logsOut ? 1 : 0);
  });

  it('leaves the login alone when told to, without a token, and when the token has changed since', async () => {
    const { client, logout, session } = await signedInClient(json(401));
    await expect(client.get('a', { suppressAuthExpiredLogout: true })).rejects.toMatchObject({ status: 401 });
    // The token is read while `get` is being called, so this request carries the old one although
    // the next line clears it before the refusal arrives.
    const withOldToken = client.get('a');
    session.token = '';
    await expect(withOldToken).rejects.toMatchObject({ status: 401 });
    // The session has no token now, so a refusal, such as for a wrong password, has no login to
    // end.
    await expect(client.post('user/login')).rejects.toMatchObject({ status: 401 });
    expect(logout).not.toHaveBeenCalled();
  });

  it('comes by itself when the service stays silent', async () => {
    // The clock starts at 0, so `Date.now()` at the failure is the time waited. The fake fetch
    // settles on abort alone, which makes the client's own time limit the one way out.
    vi.useFakeTimers({ now: 0 });
    const client = new APIClient({
      fetch: (_, { signal }) => new Promise((_resolve, reject) => signal?.addEventListener('abort', reject)),
    });
    const failed = client.get('a').catch(({ code }) => [code, Date.now()]);
    await vi.runAllTimersAsync();
    expect(await failed).toEqual(['ECONNABORTED', DEFAULT_REQUEST_TIMEOUT_MS]);
  });

  it('tells a time-out, a lost connection and an abort apart', async () => {
    // Headers and a first byte arrive, then nothing more, so the time-out has to cover reading the
    // body too. The other host drops the connection before any reply.
    const { client } = await signedInClient((response) => response.writeHead(200).write('{'));
    const broken = await signedInClient((response) => response.destroy());

    await expect(client.get('a', { timeout: 20 })).rejects.toMatchObject({
      code: 'ECONNABORTED',
      msg: t('base.api.error.timeout'),
    });
    await expect(broken.client.get('a')).rejects.toMatchObject({
      code: 'ERR_NETWORK',
      msg: t('base.api.error.network'),
      error: { isForeign: false },
    });
    const abort = new AbortController();
    const aborted = client.get('a', { signal: abort.signal });
    abort.abort();
    await expect(aborted).rejects.toSatisfy(isCanceled);
  });
});

// A proxy or a sign-in portal may answer in place of the service. Such a reply must count as a
// network failure marked `isForeign`, never as data or as a refusal of the login.
describe('behind a proxy', () => {
  const page = '<!DOCTYPE html>\n<html><body>Please sign in</body></html>';
  const answer =
    (status: number, body: string, type = 'text/html'): Answer =>
    (response) =>
      response.writeHead(status, { 'content-type': type }).end(body);

  // Neither a good status nor a JSON type is enough to be believed. The request does carry a
  // token, so the 401 row would end the login if the page were taken for the service's word.
  it.each([
    ['a page', answer(200, page)],
    ['a page that calls itself JSON', answer(200, `<!-- 1 -->${page}`, 'application/json')],
    ['an empty page', answer(200, '')],
    ['a text', answer(200, 'Please sign in', 'text/plain')],
    ['its own error', answer(200, '{"error":"login required"}', 'application/json')],
    ['a refusal', answer(401, page)],
    ['a demand for a login', answer(511, page)],
  ])('%s is no answer, and ends no login', async (_, said) => {
    const { client, logout } = await signedInClient(said);
    await expect(client.get('a')).rejects.toMatchObject({
      code: 'ERR_NETWORK',
      msg: t('base.api.error.network'),
      error: { isForeign: true },
    });
    expect(logout).not.toHaveBeenCalled();
  });

  // JSON is accepted under the type `text/html`. An empty `error` is ordinary data, unlike the
  // filled one in the table above.
  it.each([
    ['{"id":7}', { id: 7 }],
    ['"success"', 'success'],
    ['{"error":"","id":7}', { error: '', id: 7 }],
  ])('%s is still an answer, whatever its type says', async (body, expected) => {
    expect(await (await signedInClient(answer(200, body))).client.get('a')).toEqual(expected);
  });

  // The same empty 200 that fails a GET above is a valid answer to a PUT. XML also begins with a
  // `<`, so markup as such is no reason to refuse a reply.
  it('a change may be answered with nothing, and a store with XML, but not with a page', async () => {
    expect(await (await signedInClient(answer(200, ''))).client.put('a')).toBeUndefined();
    const store = async (body: string) =>
      sendHttp({ method: 'PUT', url: (await startHost(answer(200, body))).origin, body: 'x', responseType: 'text' });
    expect((await store('<?xml version="1.0"?><Stored/>')).data).toContain('Stored');
    await expect(store(page)).rejects.toMatchObject({ code: 'ERR_NETWORK' });
  });

  it('no markup comes into the text of a failure', async () => {
    // The page is not quoted in the message. The general text for a 403 takes its place.
    const { origin } = await startHost(answer(403, page));
    await expect(apiFetchJson(origin)).rejects.toMatchObject({ message: t('base.api.error.forbidden') });
  });
});

// Eight parts 150 ms apart take about 1200 ms, more than the limit of 1000, yet the file arrives
// whole because each part starts the limit again. It comes to 8 × 4 = 32 bytes.
it('the time limit of a file counts from its last bytes', async () => {
  const { client, origin } = await signedInClient(async (response) => {
    response.writeHead(200);
    for (let part = 0; part < 8; part++) {
      response.write('part');
      await wait(150);
    }
    // Any other name is left open after the last part, so the silence that follows must run into
    // the limit.
    if (response.req.url?.endsWith('whole')) response.end();
  });
  const limit = 1000;
  const saved = (name: string) => client.get<Blob>(name, { responseType: 'blob', timeout: limit });
  const shown = (name: string) => readBounded(`${origin}/${name}`, 100, { patience: limit });
  const [{ size }, { length }] = await Promise.all([saved('whole'), shown('whole')]);
  expect([size, length]).toEqual([32, 32]);
  await Promise.all([
    expect(saved('broken')).rejects.toMatchObject({ code: 'ECONNABORTED' }),
    expect(shown('broken')).rejects.toThrow('aborted'),
  ]);
});

describe('the login token', () => {
  it('never reaches a foreign host, whose refusal does not end the login', async () => {
    const foreign = await startHost(json(401));
    const { client, logout, origin, requests } = await signedInClient();

    await expect(client.get(`${foreign.origin}/x`)).rejects.toMatchObject({ status: 401 });
    await expect(client.post('x', {}, { baseURL: foreign.origin })).rejects.toMatchObject({ status: 401 });
    // An address that starts with `//` is taken as a path of the service: it reaches the own host,
    // and the foreign one stays at two requests.
    await client.get(`${foreign.origin.replace('http:', '')}/x`);
    // Outside `/v1/` but on the same origin, so the token goes along.
    await client.get(`${origin}/mail/x`);

    expect(foreign.requests).toHaveLength(2);
    expect(JSON.stringify(foreign.requests)).not.toMatch(/secret-token|space1/);
    expect(requests.map(({ headers }) => headers.token)).toEqual([TOKEN, TOKEN]);
    expect(logout).not.toHaveBeenCalled();
  });

  it('follows a redirect within the service, and none that leaves it', async () => {
    const foreign = await startHost();
    const targets: Record<string, string> = { '/v1/moved': '/v2/new', '/v1/away': `${foreign.origin}/x` };
    // The host gives 200 only to a request with a token, so a redirect followed without it would
    // fail. Status 307 keeps method and body, which would hand the body to the new address too.
    const { client, origin, requests } = await signedInClient((response) => {
      const location = targets[response.req.url ?? ''];
      if (location) response.writeHead(307, { location }).end();
      else json(response.req.headers.token ? 200 : 401, { id: 7 })(response);
    });

    expect(await client.post('moved', { a: 1 })).toEqual({ id: 7 });
    expect(requests.at(-1)).toMatchObject({ url: '/v2/new', body: '{"a":1}', headers: { token: TOKEN } });

    await expect(client.post('away', { private: 1 })).rejects.toMatchObject({ code: 'ERR_NETWORK' });
    // `apiFetchJson` passes the fetch error on as it is, whereas the client wraps it in a failure
    // with a code.
    await expect(apiFetchJson(`${origin}/v1/away`, { headers: { token: TOKEN } })).rejects.toThrow(TypeError);
    expect(JSON.stringify(foreign.requests)).not.toMatch(/secret-token|space1|private/);
  });

  it.each<[string, Answer]>([
    ['a refusal', json(500, { msg: 'no' })],
    ['a lost connection', (response) => response.destroy()],
  ])('is nowhere in the failure of %s', async (_, answer) => {
    const { client } = await signedInClient(answer);
    const failure = await client.put('a', { x: 1 }).catch((error) => error);
    // Unlimited depth and hidden properties take the dump through nested errors as well. Finding
    // `HttpError` in it proves that it got that far, without which the missing token would mean
    // little.
    const everything = inspect(failure, { depth: null, showHidden: true });
    expect(everything).toContain('HttpError');
    expect(everything).not.toContain(TOKEN);
  });
});

it('apiFetchJson sends the language only and fails with the normalised error', async () => {
  // A plain text body, not JSON, has to become the message of the error.
  const { origin, requests } = await startHost((response) => response.writeHead(409).end('already a member'));
  const failure = await apiFetchJson(origin).catch((error) => error);

  expect(failure).toBeInstanceOf(ApiFetchError);
  expect(failure).toMatchObject({ message: 'already a member', httpStatus: 409 });
  expect(requests[0]?.headers['accept-language']).toContain('q=0.9');
  // A 204 has no body to parse and gives undefined instead of a failure.
  expect(await apiFetchJson((await startHost(json(204))).origin)).toBeUndefined();
});
