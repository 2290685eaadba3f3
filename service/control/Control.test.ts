/*
 * Tests the control routes over real HTTP and web sockets against a service with sample data. They
 * cover injected faults and the request log, a held answer and the reset that frees it, commands
 * and the echo socket, and the refusal of foreign callers. Several tests build on the order of
 * their steps, because faults are used up one after another and the log grows with each call.
 */
import { once } from 'node:events';
import { get } from 'node:http';
import { expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { serveSampleData } from '../testing/sampleService';
import { text } from '../testing/testSocket';

const { service, as } = serveSampleData();

it('lets the next matching requests fail without carrying them out, and logs them', async () => {
  const nora = await as('nora', 'somewhere');
  const join = () => nora.post('space/join?from=test', { invite_code: 'acme-open' });
  // The three faults all match a join and are used up in the order they were added, so the joins
  // below give 503, a cut connection and a made-up body, and the fourth reaches the real handler.
  await service().fault({ method: 'POST', path: 'space/', status: 503, times: 1 });
  await service().fault({ path: 'space/join', drop: true, times: 1 });
  await service().fault({ path: 'space/join', body: { status: 'need_space' }, times: 1 });

  // Goes through although its path begins with "space/", because that fault asks for POST.
  expect(await nora.get('space/my')).toEqual([]);
  await expect(join()).rejects.toMatchObject({ status: 503, code: 'err.shared.internal' });
  await expect(join()).rejects.toThrow('fetch failed');
  expect(await join()).toEqual({ status: 'need_space' });
  expect(await join()).toMatchObject({ status: 'JOINED' });

  const seen = await service().requests('space/join');
  // The failed joins count too, since a request is logged before its fault is looked up.
  expect(seen).toHaveLength(4);
  expect(seen[0]).toMatchObject({
    method: 'POST',
    query: { from: 'test' },
    headers: { 'x-space-id': 'somewhere' },
    body: { invite_code: 'acme-open' },
  });
});

it('holds an answer back while the world moves on, until a reset brings everything back', async () => {
  const ann = await as('ann');
  await service().appconfig({ thread_on: 0 });
  // Ten minutes, far longer than the test is meant to run: the reset has to bring the answer.
  await service().fault({ path: 'message/channel/sync', delayMs: 600_000 });
  const late = ann.history('design', 2);
  // The history request must have arrived before the next message is posted, or the late answer
  // might contain it.
  await expect.poll(() => service().requests()).toHaveLength(1);
  await service().message({ from: 'bo', channel_id: 'design', channel_type: 2, payload: text('meanwhile') });
  // An unsettled promise loses the race to a plain value, so this shows that the answer is still
  // held without waiting for it.
  expect(await Promise.race([late, 'waiting'])).toBe('waiting');
  expect(await ann.get('common/appconfig')).toMatchObject({ thread_on: 0 });

  await service().reset();
  // The released answer was made before "meanwhile" was posted and so ends at 130.
  expect((await late).at(-1)?.message_seq).toBe(130);
  expect(await service().requests()).toEqual([]);
  expect(await ann.get('common/appconfig')).toMatchObject({ thread_on: 1 });
  // A fresh login sees 130 as well, so the reset has removed the message from the state.
  expect((await (await as('ann')).history('design', 2)).at(-1)?.message_seq).toBe(130);
});

it('sends commands, echoes, and obeys no foreign site', async () => {
  const socket = await (await as('ann')).connect();
  await service().command({ to: 'ann', cmd: 'typing', param: { from_uid: 'bo' }, channel_id: 'bo', channel_type: 1 });
  expect(await socket.commands('typing')).toMatchObject([{ param: { from_uid: 'bo' }, channel_id: 'bo' }]);

  const echo = new WebSocket(`${service().origin}/__control/echo`);
  echo.on('open', () => echo.send('hello'));
  expect(String((await once(echo, 'message'))[0])).toBe('hello');

  const foreign = await fetch(`${service().origin}/__control/reset`, {
    method: 'POST',
    headers: { origin: 'https://evil.test' },
  });
  expect(foreign.status).toBe(403);
});

it('shows the request log to no site that has pointed its name at this machine', async () => {
  async function statusFor(host: string) {
    const [response] = await once(get(`${service().origin}/__control/requests`, { headers: { host } }), 'response');
    // resume discards the body, which nobody reads here, and returns the response itself.
    return response.resume().statusCode;
  }
  expect(await statusFor('evil.test:4310')).toBe(403);
  // The port plays no part in the check; the name has to be localhost or an IP address.
  expect(await statusFor('localhost:5173')).toBe(200);
  expect(await statusFor('[::1]:4310')).toBe(200);
});

it('takes no fault that it could not answer', async () => {
  // 42 passes as a count but lies outside 200 to 599, so it is refused when the fault is set and
  // not when it strikes.
  await expect(service().fault({ path: 'health', status: 42 })).rejects.toMatchObject({ status: 400 });
  // A 204 may carry no body, so the one given here must be dropped for the answer to succeed.
  await service().fault({ path: 'health', status: 204, body: {} });
  expect((await fetch(`${service().apiUrl}health`)).status).toBe(204);
});
