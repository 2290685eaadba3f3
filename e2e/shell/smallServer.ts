import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import * as http from 'node:http';
import * as https from 'node:https';
import { type AddressInfo, connect } from 'node:net';
import { pipeline } from 'node:stream';
import { onTestFinished } from 'vitest';

/** No name server knows it, but each https server of a test has a certificate for it. */
export const DISTANT_HOST = 'distant.example';

type Routes = Record<string, (response: http.ServerResponse, url: URL) => void>;

export function html(response: http.ServerResponse, body: string, headers: http.OutgoingHttpHeaders = {}): void {
  response.writeHead(200, { 'content-type': 'text/html', ...headers }).end(`<!doctype html>${body}`);
}

export function redirect(response: http.ServerResponse, location: string): void {
  response.writeHead(302, { location }).end();
}

/** A fresh key with its self-signed certificate, in one text. */
function selfSignedPem(): string {
  const request = `req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout -
    -subj /CN=127.0.0.1 -addext subjectAltName=DNS:${DISTANT_HOST}`;
  return execFileSync('openssl', request.split(/\s+/), { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] });
}

/** A server for the length of the test. Its routes go by path and may be filled in later. */
export async function startSmallServer(scheme: 'http' | 'https' = 'http') {
  const routes: Routes = {};
  const requests: { path: string; cookie: string | undefined }[] = [];
  const pem = scheme === 'https' && selfSignedPem();
  const server = pem ? https.createServer({ key: pem, cert: pem }) : http.createServer();
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => server.close().closeAllConnections());

  const origin = `${scheme}://127.0.0.1:${(server.address() as AddressInfo).port}`;
  server.on('request', (request: http.IncomingMessage, response: http.ServerResponse) => {
    const url = new URL(request.url ?? '/', origin);
    requests.push({ path: url.pathname, cookie: request.headers.cookie });
    const route = routes[url.pathname];
    if (route) route(response, url);
    else response.writeHead(404).end();
  });
  return { origin, routes, requests, pem };
}

/** A proxy for the length of the test. Whatever host a tunnel is to lead to, it leads to this server. */
export async function startProxy(server: { origin: string }) {
  const asked: { to: string | undefined; login: string | undefined }[] = [];
  const note = ({ url, headers }: http.IncomingMessage) =>
    asked.push({ to: url, login: headers['proxy-authorization'] });
  const proxy = http.createServer((request, response) => {
    note(request);
    response.writeHead(403).end();
  });
  proxy.on('connect', (request, socket) => {
    note(request);
    const way = connect(Number(new URL(server.origin).port), '127.0.0.1');
    way.once('connect', () => socket.write('HTTP/1.1 200 OK\r\n\r\n'));
    pipeline(socket, way, socket, () => {});
  });
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => proxy.close().closeAllConnections());
  return { address: `127.0.0.1:${(proxy.address() as AddressInfo).port}`, asked };
}
