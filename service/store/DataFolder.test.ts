/*
 * Runs whole services on real folders and checks what a later start makes of the files: copied in
 * mid-run, torn, unreadable, begun without sample data, or still in use. Each test has a fresh
 * `root`, and `start` opens a folder below it, by default the same one each time. Log lines of all
 * services in a test gather in `logged`, so its exact content also shows that nothing else was set
 * aside.
 */
import { appendFileSync, cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { SAMPLE_PASSWORD } from '../sample/sampleIds';
import { actAs } from '../testing/sampleService';
import { startTestService } from '../testing/testService';
import { text } from '../testing/testSocket';

const design = { channel_id: 'design', channel_type: 2 };

let root: string;
let logged: string[];

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'zuno-data-'));
  logged = [];
  // Vitest runs this after the `afterEach` hooks, so services are closed, and have done their last
  // save, before their folder goes.
  return () => rmSync(root, { recursive: true });
});

const running: { close(): Promise<void> }[] = [];
// Services that a test has closed itself are closed again here, so a second close must do no harm.
// A start that failed was never added.
afterEach(() => Promise.all(running.splice(0).map((service) => service.close())));

async function start(name = 'data', sample = true) {
  const service = await startTestService({ dataFolder: join(root, name), sample, log: (line) => logged.push(line) });
  running.push(service);
  return service;
}

it('has on disk all that it has answered, without a clean shutdown', async () => {
  const first = await start();
  const ann = await actAs(first, 'ann');
  const ack = await (await ann.connect()).send('design', 2, text('kept'), 'mine');
  await ann.post('reactions', { ...design, message_id: ack.messageId, emoji: '👍' });
  await ann.post('user/email/sendcode', { email: 'bo@acme.test', code_type: 2 });
  await ann.put('conversation/clearUnread', { ...design, unread: 3 });

  // Copying while the first service still runs gives the files as a kill would leave them. The
  // copy is another folder with a lock of its own, so both services can run.
  cpSync(join(root, 'data'), join(root, 'crashed'), { recursive: true });
  const second = await start('crashed');

  const again = await actAs(second, 'ann');
  expect(await second.call(ann.session, 'GET', 'space/my')).toHaveLength(2);
  expect(await again.conversation('design')).toMatchObject({ unread: 3, recents: [{ reactions: [{ emoji: '👍' }] }] });
  // The reaction counter is rebuilt from the journal: the first reaction had 1, so this one gets
  // 2.
  expect(await again.post('reactions', { ...design, message_id: ack.messageId, emoji: '🎉' })).toMatchObject({
    seq: 2,
  });
  const socket = await again.connect();
  // The same client number from the same sender finds the restored message instead of adding
  // another. The next one therefore follows directly: 130 sample messages, "kept" as 131, "next"
  // as 132.
  expect(await socket.send('design', 2, text('kept'), 'mine')).toMatchObject({ messageId: ack.messageId });
  expect(await socket.send('design', 2, text('next'))).toMatchObject({
    messageSeq: 132,
    messageId: String(Number(ack.messageId) + 1),
  });
  // Both ends of a range count, so 5-12 is eight bytes.
  const part = await fetch(`${second.origin}/file/chat/sample/sign-ups.csv`, { headers: { range: 'bytes=5-12' } });
  expect(await part.text()).toBe('sign_ups');

  const state = readFileSync(join(root, 'data/state.json'), 'utf8');
  // The code is sought with its JSON quotes, since its bare characters could turn up by chance
  // inside a longer value.
  for (const secret of [SAMPLE_PASSWORD, ann.session.token, `"${await first.sentCode('bo@acme.test')}"`])
    expect(state).not.toContain(secret);
  expect(logged).toEqual([expect.stringContaining('Code for bo@acme.test')]);
});

// The first ending lacks its line break; the second is a whole line of valid JSON, but no message.
it.each(['{"id":"torn', '{"seq":1}\n'])('sets a journal that ends in %j aside and goes on before that', async (end) => {
  await (await start()).close();
  appendFileSync(join(root, 'data/messages.jsonl'), end);

  const second = await start();
  await second.message({ from: 'bo', ...design, payload: text('after the crash') });
  await second.close();

  expect((await (await actAs(await start(), 'ann')).history('design', 2)).at(-1)?.message_seq).toBe(131);
  expect(readFileSync(join(root, 'data/messages.jsonl.broken-1'), 'utf8')).toContain(end);
  expect(logged).toEqual([expect.stringContaining('messages.jsonl.broken-1')]);
});

// The first text fails to parse. The second parses, but is no list of tables.
it('sets each broken state aside with its messages, and starts afresh', async () => {
  await (await start()).close();
  for (const broken of ['[["users"', '{}']) {
    writeFileSync(join(root, 'data/state.json'), broken);
    const service = await start();
    expect((await (await actAs(service, 'ann')).history('design', 2)).at(-1)?.message_seq).toBe(130);
    await service.close();
  }
  expect(readFileSync(join(root, 'data/state.json.broken-1'), 'utf8')).toBe('[["users"');
  expect(readFileSync(join(root, 'data/state.json.broken-2'), 'utf8')).toBe('{}');
  // Two lines a round: one for the state, one for its journal.
  expect(logged).toHaveLength(4);
});

it('creates no accounts in a folder that was begun without the sample data', async () => {
  await (await start('data', false)).close();
  await expect(startTestService({ dataFolder: join(root, 'data'), sso: true })).rejects.toThrow('sample data');

  // The sample data is asked for here, but the folder already holds a state, so it is not filled.
  const service = await start();
  await expect(service.signIn('ann')).rejects.toThrow('does not exist');
  // The provider would open the account of whoever registers as "ann" to the sample password.
  await service.sso();
  await expect(service.call(null, 'GET', 'user/thirdlogin/authcode')).rejects.toMatchObject({ status: 404 });
});

it('lets one service at a time use a folder, and tells the next where that one runs', async () => {
  const first = await start();
  await expect(start('data/../data')).rejects.toThrow('Another service');
  await expect(start()).rejects.toMatchObject({ origin: first.origin });
  await first.close();
  await expect(start()).resolves.toBeDefined();
});
