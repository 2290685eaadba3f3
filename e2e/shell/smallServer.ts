import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import * as http from 'node:http';
import * as https from 'node:https';
import type { AddressInfo } from 'node:net';
import { onTestFinished } from 'vitest';

type Routes = Record<string, (response: http.ServerResponse, url: URL) => void>;

export function html(response: http.ServerResponse, body: string, headers: http.OutgoingHttpHeaders = {}): void {
  response.writeHead(200, { 'content-type': 'text/html', ...headers }).end(`<!doctype html>${body}`);
}

export function redirect(response: http.ServerResponse, location: string): void {
  response.writeHead(302, { location }).end();
}

/** A fresh key with its self-signed certificate, in one text. */
function selfSignedPem(): string {
  const request = 'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=127.0.0.1 -keyout -';
  return execFileSync('openssl', request.split(' '), { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] });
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
  return { origin, routes, requests };
}
