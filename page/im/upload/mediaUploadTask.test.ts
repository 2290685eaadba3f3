// @vitest-environment node
import { createHash, randomBytes } from 'node:crypto';
import { openAsBlob } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { serveSampleData } from '@service/testing/sampleService';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { Fetch } from '@/framework/rest/http';
import { UploadContent } from '@/imClient/contents';
import { Channel, Message } from '@/imClient/records';
import { HurriedClock } from '../testing/hurriedClock';
import { startTestClient } from '../testing/testClient';
import { MediaMessageUploadTask } from './mediaUploadTask';
import type { UploadScope } from './upload';

const { service } = serveSampleData();
/**
 * Has to equal MULTIPART_THRESHOLD of the task: the tests rely on `largeBytes`, one byte longer,
 * taking the multipart way.
 */
const THRESHOLD = 16 * 1024 * 1024;
const design = new Channel('design', 2);
const largeBytes = randomBytes(THRESHOLD + 1);
const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');
/**
 * Built like the key in multipartUpload.ts: the prefix, then the object path of channel type 2,
 * channel ID "design" and the file's digest as its name.
 */
const RESUME_KEY = `pm:mp:/2/design/${sha256(largeBytes)}.bin`;

/**
 * Digests are compared instead of bytes, so a mismatch prints two short strings and not 16 MiB.
 */
const download = async (url: string) => sha256(new Uint8Array(await (await fetch(url)).arrayBuffer()));
/**
 * Keeps the last segment of each path the service has received, in order:
 * "file/upload/credentials" becomes "credentials".
 */
const steps = async () => (await service().requests('file/')).map(({ path }) => path.split('/').at(-1));

/**
 * Without a size the content has no file at all, which differs from a size of 0, an empty file.
 * Equal sizes give equal bytes, so two tasks made with the large size share one digest and one
 * object path.
 */
function makeTask(scope: UploadScope, size?: number) {
  // A blank, a percent sign and Chinese characters in the name would each show if it were encoded
  // twice.
  const file = size === undefined ? undefined : new File([largeBytes.subarray(0, size)], '计划 100%.bin');
  const content = Object.assign(new UploadContent(), { file, extension: 'bin' });
  return { content, task: new MediaMessageUploadTask(new Message(design, content), scope) };
}

async function setUp(size?: number, send?: Fetch) {
  const clock = new HurriedClock();
  const ann = await startTestClient(service(), 'ann', { clock, fetch: send, connect: false });
  const { content, task } = makeTask(ann, size);
  const reports: string[] = [];
  // Records status and progress together at each update, so a test can check their order and
  // notice a report too many.
  task.onUpdate(() => reports.push(`${task.status} ${task.progress}`));
  return { ann, clock, content, task, reports };
}

describe('a direct upload', () => {
  it('takes a file of exactly 16 MiB, and encodes its name once', async () => {
    const { content, task } = await setUp(THRESHOLD);
    await task.start();
    expect(await steps()).toEqual(['credentials', 'object']);
    expect((await service().requests('file/'))[0]?.query).toMatchObject({
      path: expect.stringMatching(/^\/2\/design\/[0-9A-F]{32}\.bin$/),
      filename: '计划 100%.bin',
      contentType: 'application/octet-stream',
    });
    expect(await download(content.remoteUrl)).toBe(sha256(largeBytes.subarray(0, THRESHOLD)));
  });

  it('needs no request for media without a file, nor for a sent file that is forwarded', async () => {
    const { ann, content, task } = await setUp();
    // With neither a file nor an address the run throws before it sends anything. Once the address
    // is set, the restart finds the content stored and succeeds, still without a request.
    await task.start();
    expect(task.status).toBe('failed');
    content.remoteUrl = 'file/preview/a.png';
    await task.restart();
    const forwarded = makeTask(ann, 10);
    forwarded.content.remoteUrl = content.remoteUrl;
    await forwarded.task.start();
    expect([task.status, forwarded.task.status, await steps()]).toEqual(['success', 'success', []]);
  });

  it.each([
    { path: 'file/upload/credentials', body: { uploadUrl: '' } },
    { path: 'file/store', status: 500 },
  ])('fails at %o and succeeds on a retry', async (fault) => {
    const { content, task } = await setUp(10);
    // Neither fault counts as a lost line: an empty address raises MissingCredentialsError, and a
    // 500 is the service's own refusal. So one of them is enough to fail the task.
    await service().fault({ ...fault, times: 1 });
    await task.start();
    expect([task.status, content.url]).toEqual(['failed', '']);
    await task.restart();
    expect(task.status).toBe('success');
  });

  it('uploads once when it is cancelled and restarted while it waits for credentials', async () => {
    // A network whose answer can't be called back any more.
    const { task, reports } = await setUp(10, (url, init) => fetch(url, { ...init, signal: undefined }));
    const first = task.start();
    task.cancel();
    // The first restart sets the status to processing before it awaits anything, so the second one
    // finds a run under way and does nothing. The cancelled run still gets its credentials, but
    // must neither report nor send the file.
    await Promise.all([first, task.restart(), task.restart()]);
    expect(reports).toEqual(['processing 0', 'cancelled 0', 'processing 0', 'success 100']);
    expect((await steps()).filter((step) => step === 'object')).toHaveLength(1);
  });
});

describe('a lost line', () => {
  it.each([
    ['no answer', { drop: true }],
    ["a proxy's word", { status: 502 }],
  ])('is no refusal: %s is outlasted for half a minute', async (_, fault) => {
    const { ann, clock, task, reports } = await setUp(10);
    await service().fault({ path: 'file/upload/credentials', ...fault, times: 2 });
    await service().fault({ path: 'file/store', ...fault, times: 3 });
    await task.start();
    // Credentials and file are sent as one unit, so the two faults and the three add up to five
    // failures in a row. The pause doubles from 1000 ms and stops growing at 8000, where the fifth
    // would have been 16000.
    expect([task.status, clock.waits]).toEqual(['success', [1000, 2000, 4000, 8000, 8000]]);
    expect(reports).not.toContain('failed 0');

    await service().fault({ path: 'file/upload/credentials', ...fault });
    const { task: next } = makeTask(ann, 10);
    await next.start();
    // The first upload waited 23 seconds. This one gets no answer at all: after pauses of 1, 2, 4,
    // 8 and 8 seconds its silence is 23 seconds, still below 30, so it waits 8 more and gives up
    // at 31.
    expect([next.status, clock.time]).toEqual(['failed', 23_000 + 31_000]);
  });

  it('is met only by the uploads under way, and costs no time while the browser is offline', async () => {
    const [page, browser] = [new EventTarget(), { onLine: false }];
    // The pause between tries listens for "online" on `globalThis.window`, which the node
    // environment doesn't have.
    vi.stubGlobal('window', page);
    vi.stubGlobal('navigator', browser);
    let tries = 0;
    const send: Fetch = async (url, init) => {
      tries++;
      if (!browser.onLine) throw new TypeError('Failed to fetch');
      return fetch(url, init);
    };
    const { ann, clock } = await setUp(10, send);
    const photos = Array.from({ length: 6 }, () => makeTask(ann, 10).task);
    const ends = photos.map((photo) => photo.start());
    // Four of the six uploads hold a turn and wait for the line. The other two haven't tried
    // anything yet.
    await vi.waitFor(() => expect(clock.waits).toHaveLength(4));
    // Cancelling ends its pause and frees its turn, so the fifth upload begins, fails once and
    // waits as well.
    photos[0]?.cancel();
    await vi.waitFor(() => expect(clock.waits).toHaveLength(5));
    // Gives a wrongly repeated request real time to show up. The count stays at one try for each
    // upload that has begun, because a pause doesn't end while the browser is offline.
    await new Promise((resolve) => setTimeout(resolve, 10));
    expect(tries).toBe(5);

    browser.onLine = true;
    page.dispatchEvent(new Event('online'));
    await Promise.all(ends);
    expect(photos.map(({ status }) => status)).toEqual(['cancelled', ...Array(5).fill('success')]);
    // The sixth upload began only after the line was back, so it added no wait of its own.
    expect(clock.waits).toHaveLength(5);
  });
});

it.each([
  ['small', 10],
  ['empty', 0],
  ['large', THRESHOLD + 1],
])('a %s file that is saved anew during its upload fails at once', async (_, size) => {
  const folder = await mkdtemp(join(tmpdir(), 'zuno-changed-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'plan.txt');
  await writeFile(path, largeBytes.subarray(0, size));
  // The file is rewritten just before each request goes out, when the task has already taken it
  // up. Its blob can then no longer be read, and `canBeRead` stops the retries before the first
  // pause.
  const { clock, content, task } = await setUp(size, async (url, init) => {
    await writeFile(path, 'corrected');
    return fetch(url, init);
  });
  // Replaces the file in memory by one that is backed by the disk, since only such a file can
  // become unreadable.
  content.file = new File([await openAsBlob(path)], 'plan.txt');
  await task.start();
  expect([task.status, clock.waits]).toEqual(['failed', []]);
});

describe('a multipart upload', () => {
  it('signs each attempt anew, waits longer each time and reports 100 only at the end', async () => {
    const { ann, clock, content, task, reports } = await setUp(THRESHOLD + 1);
    await service().fault({ path: 'file/store/part/2', status: 500, times: 2 });
    await task.start();
    expect(clock.waits).toEqual([1000, 2000]);
    // One signature for the first part and three for the second, whose first two attempts were
    // answered with 500.
    expect((await steps()).filter((step) => step === 'sign-parts')).toHaveLength(4);
    // The parts themselves report 99 at most; the 100 under processing comes from `run` once the
    // service has put them together.
    expect(reports.slice(-3)).toEqual(['processing 99', 'processing 100', 'success 100']);
    expect(await download(content.url)).toBe(sha256(largeBytes));
    // The resume entry is gone after a success.
    expect(ann.localStorage.keys()).toEqual([]);
  });

  it('takes the file as stored when only the last answer was lost', async () => {
    const lost: string[] = [];
    const { content, task } = await setUp(THRESHOLD + 1, async (url, init) => {
      const response = await fetch(url, init);
      // The first "complete" reaches the service and takes effect there; only its answer is thrown
      // away. Later requests pass untouched.
      if (lost.length > 0 || !url.endsWith('/complete')) return response;
      lost.push(url);
      throw new TypeError('Failed to fetch');
    });
    await task.start();
    const outer = (await steps()).filter((step) => step === 'init' || step === 'complete');
    // The repeat asks "init" first, learns that the file exists and leaves out a second
    // "complete".
    expect([task.status, ...outer]).toEqual(['success', 'init', 'complete', 'init']);
    expect(await download(content.url)).toBe(sha256(largeBytes));
  });

  it('takes the file as stored when it was sent twice and has gone up with the other message', async () => {
    let other: Promise<void> | undefined;
    const { ann, task } = await setUp(THRESHOLD + 1, async (url, init) => {
      // Holds back the first "complete" until another message with the same bytes has gone up
      // entirely. `other` is set by then, so that upload's own "complete" isn't held.
      if (url.endsWith('/complete') && !other) {
        other = makeTask(ann, THRESHOLD + 1).task.start();
        await other;
      }
      return fetch(url, init);
    });
    await task.start();
    const outer = (await steps()).filter((step) => step === 'init' || step === 'complete');
    // Both tasks open the shared session, and the other one completes it. The held "complete" is
    // then refused as expired, and the last "init" finds the file stored.
    expect([task.status, ...outer]).toEqual(['success', 'init', 'init', 'complete', 'complete', 'init']);
  });

  it('starts afresh when its stored id has run out, but keeps the id through any other failure', async () => {
    const { ann, task } = await setUp(THRESHOLD + 1);
    ann.localStorage.setItem(RESUME_KEY, '{"uploadId":"gone"}');
    await service().fault({ path: 'file/upload/multipart/init', status: 500, times: 1 });
    await task.start();
    expect([task.status, ann.localStorage.keys()]).toEqual(['failed', [RESUME_KEY]]);
    await task.restart();
    // The first "init" met the 500 and left the stored id alone. The restart sends that id again,
    // is told that it has run out, and opens a new session with the third "init".
    expect([task.status, ...(await steps()).slice(0, 4)]).toEqual(['success', 'init', 'init', 'init', 'sign-parts']);
  });
});

describe('several uploads', () => {
  /** On a line where whatever goes up stays under way until it is answered here. */
  async function setUpSlowLine() {
    const puts: { finish(): void }[] = [];
    let asked = 0;
    const address = `${service().apiUrl}put`;
    const place = { uploadUrl: address, downloadUrl: address };
    // One answer serves credentials, "init" and "sign-parts". Its single part has no part number,
    // so "init" marks no part as stored. With parts of 1 MiB the large file makes 17, more than
    // can go up at once.
    const answer = { ...place, objectKey: 'k', uploadId: 'u', partSize: 2 ** 20, parts: [place] };
    const ann = await startTestClient(service(), 'ann', {
      connect: false,
      fetch(_, { method, signal }) {
        if (method !== 'PUT') {
          asked++;
          return Promise.resolve(Response.json(answer));
        }
        return new Promise((resolve, reject) => {
          puts.push({ finish: () => resolve(new Response(null)) });
          // Cancelling must settle the request, or the task's `end` would stay open.
          signal?.addEventListener('abort', reject);
        });
      },
    });
    const start = (size: number) => {
      const { task } = makeTask(ann, size);
      return { task, end: task.start() };
    };
    return { ann, puts, asked: () => asked, start };
  }

  it('go up in turn, and ask for their address only then', async () => {
    const { puts, asked, start } = await setUpSlowLine();
    const photos = Array.from({ length: 7 }, () => start(10));
    await vi.waitFor(() => expect(puts).toHaveLength(4));
    // This upload is still waiting for a turn and gives up its place without a request. The next
    // cancel and the finished request free two turns, which go to the last two photos.
    photos[4]?.task.cancel();
    photos[0]?.task.cancel();
    puts[1]?.finish();
    await vi.waitFor(() => expect(puts).toHaveLength(6));
    // Seven uploads, but the one cancelled while it waited never asked for an address.
    expect(asked()).toBe(6);
    // Some of these requests are settled already; resolving them again has no effect.
    for (const { finish } of puts) finish();
    await Promise.all(photos.map(({ end }) => end));
    const states = photos.map(({ task }) => task.status);
    expect(states).toEqual(['cancelled', 'success', 'success', 'success', 'cancelled', 'success', 'success']);
  });

  it('leave a turn to a small file while the parts of a large one go up', async () => {
    const { ann, puts, start } = await setUpSlowLine();
    const video = start(THRESHOLD + 1);
    // The large file is hashed before its first part goes up, so this wait gets more time than the
    // default. Its parts take three turns and leave the fourth free.
    await vi.waitFor(() => expect(puts).toHaveLength(3), 10_000);
    const photo = start(10);
    await vi.waitFor(() => expect(puts).toHaveLength(4));
    puts[3]?.finish();
    await photo.end;
    video.task.cancel();
    await video.end;
    expect([photo.task.status, video.task.status, puts.length]).toEqual(['success', 'cancelled', 4]);
    // A cancelled upload keeps its id, so that a later try can go on with the same session.
    expect(ann.localStorage.getItem(RESUME_KEY)).toBe('{"uploadId":"u"}');
  });
});
