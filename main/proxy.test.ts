/*
 * Checks that Node's `fetch` follows the proxy variables and their exceptions. One local server
 * plays both proxy and plain target, and its answer tells which of the two it was. It listens on a
 * port that the system picks anew for each test, and the dispatcher, which is global to the
 * process, is put back afterwards.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { getGlobalDispatcher, setGlobalDispatcher } from 'undici';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { followProxy } from './proxy';

/** Answers with the address that it was asked for: a whole one if it was asked as a proxy. */
const server = createServer((request, response) => response.end(request.url));
const usual = getGlobalDispatcher();
let address = '';

beforeEach(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  address = `127.0.0.1:${(server.address() as AddressInfo).port}`;
});

afterEach(() => {
  setGlobalDispatcher(usual);
  server.close().closeAllConnections();
});

const ask = (url: string) =>
  fetch(url).then(
    (response) => response.text(),
    () => 'no answer',
  );

// Names under `.invalid` never resolve, so a direct request ends in "no answer", and the whole
// address can come back only through the proxy. `.invalid` excepts the intranet, `other.invalid`
// doesn't.
test.for([
  ['HTTP_PROXY', undefined, 'http://intranet.invalid/'],
  ['all_proxy', 'other.invalid', 'http://intranet.invalid/'],
  ['http_proxy', '.invalid', 'no answer'],
  ['http_proxy', 'other.invalid, *', 'no answer'],
  ['no_such_proxy', undefined, 'no answer'],
] as const)('with %s, except for %s, the intranet gives %s', async ([name, NO_PROXY, answer]) => {
  await followProxy({ [name]: address, NO_PROXY });
  expect(await ask('http://intranet.invalid/')).toBe(answer);
  // A direct request names only the path. Through the proxy the answer would be the whole address.
  expect(await ask(`http://${address}/here`)).toBe('/here');
  expect(await ask(`http://${address.replace('127.0.0.1', 'localhost')}/here`)).toBe('/here');
});

test('an address that is no address changes nothing, and is not told to the log', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // No host stands between the @ and the port, so the agent can't be built.
  await followProxy({ HTTPS_PROXY: 'http://lin:s3cret@:8080' });
  expect(getGlobalDispatcher()).toBe(usual);
  expect(String(warn.mock.calls)).not.toContain('s3cret');
  expect(warn).toHaveBeenCalledOnce();
});
