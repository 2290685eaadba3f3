import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { onTestFinished } from 'vitest';

/** Offers one package as version 2.0.0 until the test ends. Replace `onCheck` or `onDownload` to misbehave. */
export async function startUpdaterService(packageName: string, content: Buffer) {
  const requests: IncomingMessage[] = [];
  const server = createServer((request, response) => {
    requests.push(request);
    if (request.url?.startsWith('/updater/')) service.onCheck(response);
    else service.onDownload(response);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  const offer: Record<string, unknown> = {
    version: '2.0.0',
    url: `${origin}/packages/${packageName}`,
    notes: 'Faster.',
    pub_date: '2026-01-31',
    signature: createHash('sha512').update(content).digest('base64'),
  };
  const service = {
    url: `${origin}/updater/`,
    offer,
    requests,
    onCheck: (response: ServerResponse): unknown => response.end(JSON.stringify({ data: offer })),
    onDownload: (response: ServerResponse): unknown => response.end(content),
    /** Leaves the next request of that kind unanswered and hands it to the test. */
    hold(kind: 'onCheck' | 'onDownload'): Promise<ServerResponse> {
      const usual = service[kind];
      return new Promise((resolve) => {
        service[kind] = (response) => {
          service[kind] = usual;
          resolve(response);
        };
      });
    },
    stop() {
      server.close();
      server.closeAllConnections();
    },
  };
  onTestFinished(service.stop);
  return service;
}
