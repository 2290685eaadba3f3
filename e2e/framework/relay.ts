import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { onTestFinished } from 'vitest';

/** So that it is not the browser's cross-origin check that keeps a header from a host. */
const WELCOME_ALL = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': '*',
  'access-control-allow-headers': '*',
};

/** A file on its way to the browser, of which nothing passes until it is told to. */
interface Transfer {
  passUpTo(percent: number): void;
  cut(): void;
}

/** Stands between the browser and the service as a proxy does, under an origin of its own, until the test ends. */
export async function startRelay(serviceOrigin: string) {
  const seen: IncomingMessage[] = [];
  const redirects = new Map<string, string>();
  let holdFile: ((reply: IncomingMessage, outgoing: ServerResponse) => void) | undefined;

  const server = createServer((incoming, outgoing) => {
    const { method, headers, url = '' } = incoming;
    seen.push(incoming);
    const location = redirects.get(url);
    if (method === 'OPTIONS' || location) {
      outgoing.writeHead(method === 'OPTIONS' ? 204 : 307, { ...WELCOME_ALL, ...(location && { location }) }).end();
      return;
    }
    const forwarded = request(serviceOrigin + url, { method, headers }, (reply) => {
      if (holdFile && url.startsWith('/file/')) holdFile(reply, outgoing);
      else reply.pipe(outgoing.writeHead(reply.statusCode ?? 502, reply.headers));
    });
    incoming.pipe(forwarded.on('error', () => outgoing.destroy()));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });

  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    seen,
    /** From a path to the address that it is redirected to. */
    redirects,
    holdNextFile({ announceSize = true } = {}): Promise<Transfer> {
      return new Promise((resolve) => {
        holdFile = (reply, outgoing) => {
          holdFile = undefined;
          if (!announceSize) delete reply.headers['content-length'];
          outgoing.writeHead(200, reply.headers).flushHeaders();
          resolve(buffer(reply).then((bytes) => createTransfer(bytes, outgoing)));
        };
      });
    },
  };
}

function createTransfer(bytes: Buffer, outgoing: ServerResponse): Transfer {
  let passed = 0;
  return {
    passUpTo(percent) {
      const end = Math.floor((bytes.length * percent) / 100);
      outgoing.write(bytes.subarray(passed, end));
      passed = end;
      if (passed === bytes.length) outgoing.end();
    },
    cut: () => outgoing.destroy(),
  };
}
