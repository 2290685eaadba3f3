/*
 * Checks the endpoint rules directly, and the proxy through the page's channel against a real HTTP
 * server on the loopback interface. Each proxy test supplies its own answer function, and the
 * shell is configured with that server's origin so that requests pass the origin check.
 */
import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { IPC_OIDC_HTTP_REQUEST } from '@shared/channels';
import { expect, onTestFinished, test, vi } from 'vitest';
import { API, settled, startTestShell, useFakeClock } from '../testing/testShell';
import { validateOidcHttpRequest } from './httpRules';

const STATUS = '/v1/user/thirdlogin/authstatus';
const CAP = 2 * 1024 * 1024;

async function startProxy(answer: RequestListener) {
  // Port 0 lets the system pick a free port, which is known only once the server is listening.
  const server = createServer(answer).listen(0, '127.0.0.1');
  await once(server, 'listening');
  // Stalled answers keep their connections open, and close alone would wait for them.
  onTestFinished(() => server.close().closeAllConnections());
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const { page } = await startTestShell({ config: { oidcApiOrigin: origin } });
  const request = (path = STATUS, rest = {}) =>
    page.invoke(IPC_OIDC_HTTP_REQUEST, { url: origin + path, method: 'GET', ...rest });
  return { server, request };
}

// An undefined third value means accepted. Provider paths ignore letter case, login paths don't.
// URL parsing already resolves %2e%2e as a parent step, leaving /v1/auth/logout, which is no
// listed path; %2F and %5C survive parsing and are refused after decoding, and %ff can't be
// decoded at all.
test.each([
  ['GET', `${API}${STATUS}?authcode=1`, undefined],
  ['GET', `${API}/v1/auth/oidc/my%20corp/bind/info`, undefined],
  ['POST', `${API}/V1/auth/oidc/corp/Bind/verify/otp/send`, undefined],
  ['PUT', API + STATUS, 'Invalid OIDC request'],
  ['GET', `ftp://api.example${STATUS}`, 'Invalid OIDC URL'],
  ['GET', `${API}:8443${STATUS}`, 'OIDC origin is not allowed'],
  ['GET', API + STATUS.toUpperCase(), 'OIDC endpoint is not allowed'],
  ['POST', `${API}/v1/auth/oidc/%2e%2e/logout`, 'OIDC endpoint is not allowed'],
  ['POST', `${API}/v1/auth/oidc/a%2Fb/logout`, 'OIDC endpoint is not allowed'],
  ['POST', `${API}/v1/auth/oidc/a%5Cb/logout`, 'OIDC endpoint is not allowed'],
  ['POST', `${API}/v1/auth/oidc/%ff/logout`, 'OIDC endpoint is not allowed'],
  ['POST', `${API}/v1/auth/oidc/corp/logout/all`, 'OIDC endpoint is not allowed'],
  ['POST', API + STATUS, 'Invalid OIDC method'],
  ['GET', `${API}/v1/auth/oidc/corp/bind/confirm`, 'Invalid OIDC method'],
])('%s %s: %s', (method, url, error) => {
  expect(validateOidcHttpRequest({ method, url }, API)).toMatchObject(error ? { error } : { ok: true });
});

test('only the token header is passed on, and a refusal of the service comes back as a reply', async () => {
  const { request } = await startProxy(async (incoming, response) => {
    const { token, cookie, 'content-type': type } = incoming.headers;
    // JSON.stringify drops undefined values, so a header missing from the echoed body never
    // reached the server.
    response.writeHead(401).end(JSON.stringify({ token, cookie, type, sent: await text(incoming) }));
  });
  expect(await request('/v1/auth/oidc/corp/logout', { method: 'POST', headers: { token: 't', cookie: 'c' } })).toEqual({
    __zunoOidcHttpResponse: true,
    ok: false,
    status: 401,
    body: { token: 't', type: 'application/json', sent: '{}' },
  });
  // A GET sends neither its body nor a content type, and an empty token is left out.
  expect(await request(STATUS, { body: 1, headers: { token: '' } })).toHaveProperty('body', { sent: '' });
  await expect(request(STATUS, { headers: { token: 1 } })).rejects.toThrow('Invalid OIDC headers');
});

test('a body is absent, text up to the cap, or too large', async () => {
  const { request } = await startProxy(({ url = '' }, response) => response.end('x'.repeat(Number(url.split('?')[1]))));
  // The strict comparison demands that the body key is absent, not merely undefined.
  expect(await request(`${STATUS}?0`)).toStrictEqual({ __zunoOidcHttpResponse: true, ok: true, status: 200 });
  // A run of x is not JSON, so it comes back as plain text of full length.
  expect(await request(`${STATUS}?${CAP}`)).toHaveProperty('body.length', CAP);
  await expect(request(`${STATUS}?${CAP + 1}`)).rejects.toThrow('OIDC response too large');
});

test('a redirect is not followed', async () => {
  const paths: unknown[] = [];
  const { request } = await startProxy(({ url }, response) => {
    paths.push(url);
    response.writeHead(302, { location: '/elsewhere' }).end();
  });
  await expect(request()).rejects.toThrow();
  expect(paths).toEqual([STATUS]);
});

test('a body that breaks off is no reply', async () => {
  // No length was announced, so the answer is chunked, and closing the socket before the final
  // chunk makes the reading fail.
  const { request } = await startProxy((_incoming, response) => response.write('{', () => response.socket?.end()));
  await expect(request()).rejects.toThrow('OIDC response could not be read');
});

// The empty start sends not even headers; the other one stalls in the middle of the body, which
// shows that the deadline covers the reading too.
test.each(['', 'the start of a body'])('a service that stalls after %j times out', async (start) => {
  const { server, request } = await startProxy((_incoming, response) => start && response.write(start));
  // Installed after the server is up but before the request, so that the proxy's timer is created
  // on the fake clock.
  useFakeClock();
  // The expectation is attached before time moves, so the rejection never goes unhandled.
  const refused = expect(request()).rejects.toThrow('OIDC request timed out');
  await once(server, 'request');
  await settled();
  vi.advanceTimersByTime(10_000);
  await refused;
});
