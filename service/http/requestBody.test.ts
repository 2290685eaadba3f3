/*
 * Sends bodies that are too long, too deep or of the wrong kind, and expects a clear refusal or a
 * harmless default instead of an internal failure. The tests run against the sample data, with its
 * members `ann` and `bo`. The first uses Node's own `request`, which can send a body in pieces.
 */
import { once } from 'node:events';
import { request } from 'node:http';
import { expect, it } from 'vitest';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();

/** Throws when it is read as a text or a number. */
const unreadable = { toString: 1, valueOf: 1 };

it.each([
  [10, 200],
  [5_000_000, 413],
])('answers a body of %i bytes that states no length with %i', async (size, status) => {
  const { token } = await service().signIn('ann');
  const call = request(`${service().apiUrl}user/language`, { method: 'PUT', headers: { token } });
  // Writing before `end` without a length makes Node send chunks, so only the count kept while
  // reading can stop the larger body. The smaller one comes to 30 bytes, and JSON allows its
  // leading spaces.
  call.write(' '.repeat(size));
  call.end('{"language":"en-US"}');
  const [response] = await once(call, 'response');
  call.destroy();
  expect(response.statusCode).toBe(status);
});

// In turn: an object that throws when made into a text, half a surrogate pair, which has no UTF-8
// form, and 500 nested lists where 200 levels are allowed.
it.each([
  ['PUT', 'users/bo/setting', { mute: unreadable }],
  ['POST', 'file/upload/multipart/init', { type: 'chat', path: '\ud800', fileSize: 1, hash: 'h' }],
  ['POST', 'favorites', { type: 1, unique_key: 'k', payload: { deep: JSON.parse('['.repeat(500) + ']'.repeat(500)) } }],
])('refuses a hostile body for %s %s', async (method, path, body) => {
  await expect(service().call(await service().signIn('ann'), method, path, body)).rejects.toMatchObject({
    status: 400,
  });
});

it("lets no member's message break the list of a group's files", async () => {
  const bo = await (await as('bo')).connect();
  await bo.send('launch', 2, { type: 8, name: unreadable, url: unreadable, size: unreadable });
  const list = await (await as('ann')).post('message/channel/files', {
    channel_id: 'launch',
    channel_type: 2,
    limit: 1,
  });
  expect(list).toMatchObject({ files: [{ from_uid: 'bo', name: '', size: 0 }] });
});
