import { afterEach, beforeEach, expect, it, vi } from 'vitest';

/** Of the pictures asked for, in their order. */
let requests: { address: string; cache?: RequestCache; signal?: AbortSignal | null }[] = [];
let answer: (init: RequestInit) => Promise<Response>;
let { examinePicture, followPicture, lookAgain, noteFailure }: typeof import('./examinePicture') = {} as never;
let revoked: string[] = [];

class LoadedImage {
  naturalWidth = 10;
  naturalHeight = 10;
  onload?: () => void;

  set src(_address: string) {
    this.onload?.();
  }
}

beforeEach(async () => {
  [requests, revoked] = [[], []];
  answer = async () => new Response('bitmap');
  vi.stubGlobal('Path2D', class {});
  vi.stubGlobal('Image', LoadedImage);
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    requests.push({ address, cache: init.cache, signal: init.signal });
    return answer(init);
  });
  vi.spyOn(URL, 'createObjectURL').mockImplementation(() => `blob:${requests.length}`);
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation((address) => revoked.push(address));
  // Whether pictures are drawn is found out once.
  vi.resetModules();
  ({ examinePicture, followPicture, lookAgain, noteFailure } = await import('./examinePicture'));
});

afterEach(() => vi.resetModules());

it('loads a picture once for all who show it, and has it at hand when it comes back', async () => {
  const rows = [new AbortController(), new AbortController()];
  const shown = await Promise.all(rows.map(({ signal }) => examinePicture('https://a.test/a.png', signal)));
  expect(shown).toEqual(Array(2).fill({ kind: 'bitmap', src: 'blob:1', held: 6 }));
  for (const row of rows) row.abort();
  await Promise.resolve();
  expect(await examinePicture('https://a.test/a.png', new AbortController().signal)).toBe(shown[0]);
  expect([requests.length, revoked]).toEqual([1, []]);
});

it('stops a picture that nobody waits for any more, but not one that changes its row', async () => {
  answer = () => new Promise(() => {});
  const [row, next] = [new AbortController(), new AbortController()];
  void examinePicture('https://a.test/a.png', row.signal);
  row.abort();
  void examinePicture('https://a.test/a.png', next.signal);
  await Promise.resolve();
  expect(requests.map(({ signal }) => signal?.aborted)).toEqual([false]);
  next.abort();
  await Promise.resolve();
  expect(requests.map(({ signal }) => signal?.aborted)).toEqual([true]);
});

it('loads anew what the cache has without the leave to read it', async () => {
  answer = async ({ cache, method }) =>
    cache === 'reload' || method === 'HEAD' ? new Response('bitmap') : Promise.reject(new TypeError());
  expect(await examinePicture('https://a.test/a.png', new AbortController().signal)).toMatchObject({ kind: 'bitmap' });
});

const gone = () => Promise.reject(new TypeError('Failed to fetch'));
const cut = new ReadableStream({ pull: (body) => body.error(new TypeError('network error')) });

it.each([
  ['away', 'a host that is gone', gone],
  ['away', 'a body that breaks off', async () => new Response(cut)],
  ['away', 'a host that is asked too much', async () => new Response('<html>', { status: 429 })],
  ['away', 'a proxy without its host', async () => new Response('<html>', { status: 502 })],
  ['broken', 'a page that says so', async () => new Response('<html>', { status: 404 })],
  [
    'hidden',
    'a host that tells scripts nothing',
    async ({ method }: RequestInit) => (method === 'HEAD' ? new Response() : gone()),
  ],
])('finds a picture %s at %s, and shows it after the next outage', async (kind, _, reply) => {
  vi.useFakeTimers();
  answer = reply;
  const found: string[] = [];
  const showing = new AbortController();
  followPicture('https://a.test/a.png', showing.signal, (picture) => found.push(picture.kind));
  await vi.advanceTimersByTimeAsync(0);
  expect(found).toEqual([kind]);

  answer = async () => new Response('bitmap');
  await vi.advanceTimersByTimeAsync(1000);
  expect(found).toEqual(kind === 'away' ? [kind, 'bitmap'] : [kind]);
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(0);
  expect(found).toEqual([kind, 'bitmap']);
  showing.abort();
});

it('looks again at once for who asks, and tells nobody meanwhile what was found before', async () => {
  const address = 'https://a.test/a.png';
  const { signal } = new AbortController();
  answer = gone;
  await examinePicture(address, signal);
  answer = async () => new Response('bitmap');
  lookAgain(address);
  expect(await examinePicture(address, signal)).toMatchObject({ kind: 'bitmap' });
});

it('asks a host that stays away less and less often, and no longer than somebody shows its picture', async () => {
  vi.useFakeTimers();
  answer = gone;
  const showing = new AbortController();
  followPicture('https://a.test/a.png', showing.signal, () => {});
  await vi.advanceTimersByTimeAsync(60_000);
  expect(requests.length).toBeLessThan(30);
  await vi.advanceTimersByTimeAsync(3_600_000);
  const asked = requests.length;
  // Twice a minute, in two ways
  expect(asked).toBeLessThan(260);
  showing.abort();
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(requests.length).toBe(asked);
});

it('looks once more at what a frame couldn’t load, and after the next outage', async () => {
  vi.useFakeTimers();
  answer = async ({ method }) => (method === 'HEAD' ? new Response() : gone());
  const address = 'https://a.test/a.png';
  const found: string[] = [];
  const showing = new AbortController();
  followPicture(address, showing.signal, (picture) => {
    found.push(picture.kind);
    // Two frames show it.
    if (picture.kind === 'hidden') for (const _ of [1, 2]) setTimeout(noteFailure, 0, address, picture);
  });
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(found).toEqual(['hidden', 'away', 'hidden', 'broken']);
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(found.slice(4)).toEqual(['hidden', 'broken']);
  showing.abort();
});

it('a slow look that began before does not take away what "Retry" has found', async () => {
  vi.useFakeTimers();
  const address = 'https://a.test/a.png';
  const found: string[] = [];
  const showing = new AbortController();
  answer = gone;
  followPicture(address, showing.signal, ({ kind }) => found.push(kind));
  await vi.advanceTimersByTimeAsync(0);
  let fail: (failure: Error) => void = () => {};
  answer = () =>
    new Promise((_, reject) => {
      fail = reject;
    });
  await vi.advanceTimersByTimeAsync(1000);
  answer = async () => new Response('bitmap');
  lookAgain(address);
  await vi.advanceTimersByTimeAsync(0);
  answer = gone;
  fail(new TypeError('timed out'));
  await vi.advanceTimersByTimeAsync(0);
  expect(found).toEqual(['away', 'bitmap']);
  showing.abort();
});
