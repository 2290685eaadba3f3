/*
 * Drives the drawer with fake workers and fake time, so that a report or a second passes only when
 * a test says so. Each test asks questions, plays the worker's reports by hand, and compares what
 * the workers heard with how the promises settled. The workers are kept in the order of their
 * start, which tells an ended one from its successor.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TooLargeError } from '@/framework/rest/readBounded';
import { PdfDrawer, type Question, type Report } from './PdfDrawer';

/** Answers nothing by itself. */
class TestWorker {
  onmessage?: (event: { data: Report }) => void;
  isEnded = false;
  readonly heard: unknown[] = [];

  postMessage(message: unknown): void {
    this.heard.push(message);
  }

  terminate(): void {
    this.isEnded = true;
  }

  report(data: Report): void {
    this.onmessage?.({ data });
  }
}

const OPENING = { url: 'https://files.test/a.pdf', viewer: '', options: {} };
const picture = (page: number): Question => ({ ask: 'picture', page, scale: 1 });
const { signal } = new AbortController();

function setUp() {
  const workers: TestWorker[] = [];
  const drawer = new PdfDrawer(OPENING, () => {
    const worker = new TestWorker();
    workers.push(worker);
    return worker as never;
  });
  drawer.open();
  // Without a place this is the worker started last: after a replacement, `worker(0)` is the ended
  // one and `worker()` the new one.
  return { drawer, workers, worker: (place = -1) => workers.at(place) as TestWorker };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('asks one thing at a time, and what can wait last', async () => {
  const { drawer, worker } = setUp();
  const answers = [
    drawer.ask(picture(0), signal),
    drawer.ask(picture(5), signal, true),
    drawer.ask(picture(1), signal),
  ];
  expect(worker().heard).toEqual([OPENING, picture(0)]);
  for (const answer of ['a', 'b', 'c']) worker().report({ answer });
  // Page 1 overtakes page 5, which was asked earlier but can wait. So 'b' answers page 1 and 'c'
  // page 5.
  expect(worker().heard.slice(2)).toEqual([picture(1), picture(5)]);
  expect(await Promise.all(answers)).toEqual(['a', 'c', 'b']);
});

it('ends a worker that takes too long, goes on with the next page, and never tries that one again', async () => {
  const { drawer, workers, worker } = setUp();
  // The handler is attached before time moves, so that the rejection finds it.
  const failure = expect(drawer.ask(picture(0), signal)).rejects.toThrow(TooLargeError);
  const next = drawer.ask(picture(1), signal);
  // A slow line is nobody's fault.
  for (let second = 0; second < 100; second++) {
    vi.advanceTimersByTime(1000);
    worker().report('loading');
  }
  expect(workers).toHaveLength(1);
  // The last 'loading' began a fresh limit of 30 seconds, which runs out exactly here.
  vi.advanceTimersByTime(30_000);
  await failure;
  expect([worker(0).isEnded, worker().heard]).toEqual([true, [OPENING, picture(1)]]);
  worker().report({ answer: 'b' });
  expect(await next).toBe('b');
  await expect(drawer.ask(picture(0), signal)).rejects.toThrow(TooLargeError);
  // The refused question was never posted, so no limit is running that could end the second
  // worker.
  vi.advanceTimersByTime(60_000);
  expect([workers.length, worker().isEnded]).toEqual([2, false]);
});

it('stops what nobody waits for any more, if need be by ending its worker', () => {
  const { drawer, workers, worker } = setUp();
  const leaving = new AbortController();
  void drawer.ask(picture(0), leaving.signal).catch(() => {});
  // Still queued when aborted, it is dropped without being settled, and needs no catch.
  void drawer.ask(picture(1), leaving.signal);
  void drawer.ask(picture(2), signal);
  leaving.abort();
  expect(worker().heard).toEqual([OPENING, picture(0), 'stop']);
  vi.advanceTimersByTime(3000);
  expect([workers.length, worker(0).isEnded, worker().heard]).toEqual([2, true, [OPENING, picture(2)]]);
  drawer.close();
  // After closing, a question only joins the queue and starts no third worker.
  void drawer.ask(picture(3), signal);
  expect([workers.length, worker().isEnded]).toEqual([2, true]);
});
