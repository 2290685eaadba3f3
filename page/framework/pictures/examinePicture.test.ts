import { afterEach, beforeEach, expect, it, vi } from 'vitest';

/** Of the pictures asked for, in their order. */
let requests: { address: string; cache?: RequestCache; signal?: AbortSignal | null }[] = [];
let answer: (init: RequestInit) => Promise<Response>;
let examinePicture: typeof import('./examinePicture').examinePicture;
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
  ({ examinePicture } = await import('./examinePicture'));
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
  answer = async ({ cache }) => (cache === 'reload' ? new Response('bitmap') : Promise.reject(new TypeError()));
  expect(await examinePicture('https://a.test/a.png', new AbortController().signal)).toMatchObject({ kind: 'bitmap' });
});
