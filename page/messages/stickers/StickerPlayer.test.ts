/*
 * Tests how the player gets rid of animations that hang, without real workers, network or waiting.
 * The stubbed fetch answers with the address itself, so a file's content is its name, and a name
 * that begins with ENDLESS silences the test worker that receives it. The tests advance a fake
 * clock and compare which files each living worker holds and which were reported broken.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { StickerPlayer } from './StickerPlayer';
import type { Order, Report } from './stickerWorker';

/** Never gets past drawing a file that is called so. */
const ENDLESS = 'endless';

class TestWorker {
  onmessage?: (event: { data: Report }) => void;
  onerror?: (event: Event) => void;
  isEnded = false;
  isHanging = false;
  readonly #isAvailable: boolean;
  readonly files = new Map<number, string>();

  constructor(isAvailable: boolean) {
    this.#isAvailable = isAvailable;
    // Deferred, because the player sets onerror after the constructor has returned.
    if (!isAvailable) queueMicrotask(() => this.onerror?.(new Event('error')));
  }

  #report(data: Report): void {
    this.onmessage?.({ data });
  }

  postMessage(order: Order): void {
    // A hanging worker ignores the 'answer' order too, which is how its silence grows.
    if (this.isHanging || !this.#isAvailable) return;
    if (order === 'answer') {
      this.#report('awake');
    } else if ('file' in order) {
      const name = new TextDecoder().decode(order.file);
      this.files.set(order.id, name);
      this.isHanging = name.startsWith(ENDLESS);
      // The 'awake' before hanging matters: the player blames files only when their worker has
      // been heard from.
      this.#report(this.isHanging ? 'awake' : { id: order.id, picture: {} as ImageBitmap });
    } else if ('isOver' in order) {
      this.files.delete(order.id);
    }
  }

  terminate(): void {
    this.isEnded = true;
  }
}

function setUp({ missing = 0 } = {}) {
  const workers: TestWorker[] = [];
  const broken: string[] = [];
  const player = new StickerPlayer(() => {
    // With two missing, the workers at index 0 and 1 fail to load and the one at index 2 works.
    workers.push(new TestWorker(workers.length >= missing));
    return workers.at(-1) as never;
  });
  return {
    broken,
    play(file: string) {
      // The player calls back after play has returned, so `leave` is set by then. Leaving at once
      // is what a component does when it swaps the canvas for an icon.
      const leave = player.play(document.createElement('canvas'), file, true, () => {
        broken.push(file);
        leave();
      });
      return leave;
    },
    /** What each living worker has. */
    living: () => workers.filter(({ isEnded }) => !isEnded).map(({ files }) => [...files.values()].join(' ')),
  };
}

/**
 * The async variant also runs pending promises, so zero seconds is enough for files to arrive and
 * be handed to a worker.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(1000 * count);

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', async (url: string) => new Response(url));
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      observe() {}
      disconnect() {}
      constructor(report: (entries: object[]) => void) {
        queueMicrotask(() => report([{ isIntersecting: true }]));
      }
    },
  );
});

it('ends a worker that hangs, finds out over which file, and lets the others play on', async () => {
  const { play, broken, living } = setUp();
  for (const file of ['a', ENDLESS, 'b']) play(file);
  await seconds(0);
  expect(living()).toEqual([`a ${ENDLESS}`]);
  // Silence is counted once a second and may reach 4; the fifth tick ends the shared worker. Of
  // its three files, 'a' has played and restarts first, then the youngest.
  await seconds(5);
  expect(living()).toEqual(['a', 'b', ENDLESS]);
  await seconds(5);
  play(ENDLESS);
  play('c');
  await seconds(0);
  expect([living(), broken]).toEqual([
    ['a', 'b', 'c'],
    [ENDLESS, ENDLESS],
  ]);
});

it('tries one after the other, first what has played before', async () => {
  const { play, broken, living } = setUp();
  const files = [1, 2, 3].map((number) => `${ENDLESS} ${number}`);
  play('a');
  await seconds(0);
  for (const file of files) play(file);
  await seconds(5);
  expect(living()).toEqual(['a', files[2]]);
  // The three suspects are tried singly, for five seconds each, so the last one is given up 20
  // seconds after the start.
  await seconds(15);
  expect([living(), broken]).toEqual([['a'], files.toReversed()]);
});

it('tries the next when the one before has left', async () => {
  const { play, living } = setUp();
  const [, leaveLast] = [1, 2].map((number) => play(`${ENDLESS} ${number}`));
  await seconds(5);
  expect(living()).toEqual([`${ENDLESS} 2`]);
  leaveLast?.();
  await seconds(0);
  expect(living()).toEqual([`${ENDLESS} 1`]);
});

it('blames no file for a script that is missing, or for a page that sleeps', async () => {
  const { play, broken, living } = setUp({ missing: 2 });
  play('a');
  // Each missing script costs five ticks before the next try, so the third worker starts at ten
  // seconds.
  await seconds(11);
  expect([living(), broken]).toEqual([['a'], []]);
  // Moves the date by an hour without firing a timer, as after sleep. Silence is counted in ticks,
  // so none is added.
  vi.setSystemTime(Date.now() + 3_600_000);
  await seconds(2);
  expect([living(), broken]).toEqual([['a'], []]);
});
