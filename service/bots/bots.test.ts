/*
 * Runs the helper bot against a service with sample data, mostly over a real socket: a test sends
 * a question, waits for stream frames from the helper, and compares frames or history. An answer
 * counts as finished when its end frame arrives, which is what untilAnswers waits for. The
 * stopping test starts two services of its own on one data folder, and the last table calls the
 * helper directly with a stub voice.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { StreamFlag } from '@/imClient/frames';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { actAs, serveSampleData } from '../testing/sampleService';
import { startTestService } from '../testing/testService';
import { text } from '../testing/testSocket';
import { helper } from './helper';

const { service, as } = serveSampleData();
/**
 * Answers are streamed with pauses, so the waits poll often but allow ten seconds.
 */
const PATIENCE = { timeout: 10_000, interval: 20 };

type Socket = Awaited<ReturnType<Awaited<ReturnType<typeof as>>['connect']>>;

const fromHelper = (socket: Socket) => socket.all('message').filter((frame) => frame.from_uid === 'helper');
const ends = (socket: Socket) => fromHelper(socket).filter((frame) => frame.stream_flag === StreamFlag.end);
const untilAnswers = (socket: Socket, count: number) =>
  vi.waitFor(() => expect(ends(socket)).toHaveLength(count), PATIENCE);
/**
 * A second frame shows that the stream is under way, which is the moment to interrupt it.
 */
const untilChunks = (socket: Socket) =>
  vi.waitFor(() => expect(fromHelper(socket).length).toBeGreaterThan(1), PATIENCE);

it('types, then streams an answer in the space of the question, which the history holds as one message', async () => {
  const sam = await as('sam');
  const socket = await sam.connect();
  await socket.send('helper', 1, text('hello world', { space_id: SAMPLE_SPACES.showroom }));
  await untilAnswers(socket, 1);

  expect(await socket.commands('typing')).toMatchObject([{ param: { channel_id: 'helper', from_name: 'Helper' } }]);
  const chunks = fromHelper(socket).map((frame) => String(frame.payload?.content));
  expect(chunks[0]).toHaveLength(24);
  // Both words have 5 letters, so 10 letters over 2 words make the average 5.
  expect(chunks.join('')).toMatch(/You asked\n\n> hello world\n.*\| world \| 5 \|.*"letters": 10.*\{10\}\{2\} = 5/s);
  // The first entry is the question; all the chunks together make up the single one behind it.
  expect((await sam.history('helper', 1)).slice(1)).toMatchObject([
    { payload: text(chunks.join(''), { space_id: SAMPLE_SPACES.showroom }), stream_flag: StreamFlag.end },
  ]);
});

it('answers in a group only who names it, one after the other, and never seeded data or a burning message', async () => {
  const socket = await (await as('sam')).connect();
  // Names the helper by uid in the mention, as a client does when a name is picked. The words
  // alone, as in the first message of this test, don't call the bot.
  const ask = (words: string, more = {}) =>
    socket.send('showcase', 2, text(`@Helper /echo ${words}`, { mention: { uids: ['helper'] }, ...more }));
  const payload = () => text('seeded', { mention: { uids: ['helper'] } });

  await socket.send('showcase', 2, text('@Helper typed, not picked'));
  service().seedMessages({ from: 'tess', channel_id: 'showcase', channel_type: 2, count: 1, payload });
  await ask('burning', { flame: 1 });
  await service().bot('helper', { answers: false });
  // Whether a bot is silenced is decided when a message is heard, so switching it on again doesn't
  // bring this one back.
  await ask('silenced');
  await service().bot('helper', { answers: true });
  // The emoji is the 24th character but takes two UTF-16 units, the 24th and 25th. A cut after 24
  // units would split it; the expected chunk holds it whole and leaves "!" for the next.
  await ask(`${'a'.repeat(23)}🎉!`);
  await ask('second');
  await untilAnswers(socket, 2);

  const preamble = ['Reading the question…', 'Counting words…'];
  const said = fromHelper(socket).map((frame) => frame.payload?.content);
  // The exact list proves two things: the four earlier messages got no answer, and the second
  // answer began only after the first had ended.
  expect(said).toEqual([...preamble, `${'a'.repeat(23)}🎉`, '!', ...preamble, 'second']);
});

it('says no more once its answer is recalled, which its creator may do', async () => {
  const ann = await as('ann');
  const socket = await ann.connect();
  await socket.send('helper', 1, text('/long'));
  await untilChunks(socket);
  // The first frame's message_id names the whole stream, so recalling it calls off the answer
  // still being written.
  await ann.post(`message/revoke?channel_id=helper&channel_type=1&message_id=${fromHelper(socket)[0]?.message_id}`);
  await untilAnswers(socket, 1);
  // The stream is still closed, with an end frame that has no content.
  expect(ends(socket)[0]?.payload?.content).toBe('');
});

it('closes an open stream when the service stops', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'zuno-bots-'));
  onTestFinished(() => rmSync(dataFolder, { recursive: true }));
  const first = await startTestService({ dataFolder });
  const socket = await (await actAs(first, 'sam')).connect();
  await socket.send('helper', 1, text('/long'));
  await untilChunks(socket);
  await first.close();

  // Reads the same folder anew, so the end flag must have been stored when the first service
  // closed and not merely sent. The service is closed even if the history can't be read.
  const second = await startTestService({ dataFolder });
  const history = await (await actAs(second, 'sam')).history('helper', 1).finally(second.close);
  expect(history.at(-1)).toMatchObject({ from_uid: 'helper', stream_flag: StreamFlag.end });
});

it('carries no answer over a reset', async () => {
  await (await (await as('sam')).connect()).send('helper', 1, text('/echo before'));
  // Comes while the first answer may still be waiting or streaming; none of it may turn up in the
  // new history.
  await service().reset();
  const sam = await as('sam');
  const socket = await sam.connect();
  await socket.send('helper', 1, text('/echo after'));
  await untilAnswers(socket, 1);
  expect((await sam.history('helper', 1)).map(({ payload }) => payload?.content)).toEqual(['/echo after', 'after']);
});

// In the last row, "a", "bb" and "c" make 4 letters in 3 words, hence 1.33. The quote must mark
// each line of the question.
it.each([
  ['/long', /^.{10000}$/s],
  ['/help', /`\/echo`/],
  ['/unknown', /`\/help`/],
  ['👍', /> 👍\n\nThere is no word/],
  ['a\nbb c', /> a\n> bb c\n.*\\approx 1\.33/s],
])('answers %j', async (question, answer) => {
  // Pauses return at once in this stub, so even the 10000 characters of /long take no time; only
  // the last streamed text is compared.
  const stream = vi.fn();
  await helper.answer(
    { text: question, inGroup: false },
    { showTyping() {}, async pause() {}, say() {}, sendCard: vi.fn(), stream },
  );
  expect(stream.mock.lastCall?.[0]).toMatch(answer);
});
