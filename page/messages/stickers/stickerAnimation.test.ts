// @vitest-environment node
import { gzipSync } from 'node:zlib';
import { expect, it, vi } from 'vitest';
import { TooLargeError } from '@/framework/rest/readBounded';
import { fetchAnimation } from './stickerAnimation';

function read(file: string | Uint8Array<ArrayBuffer>) {
  vi.stubGlobal('fetch', async () => new Response(file));
  return fetchAnimation('http://service.test/sticker', new AbortController().signal);
}

it('reads a plain or packed animation, without what would reach into the page', async () => {
  const mask = { cl: true };
  const file = JSON.stringify({ fonts: {}, layers: [{ ln: '__POWERED_DESKTOP__', cl: 'vz-composer', mask }] });
  for (const form of [file, gzipSync(file)]) expect(await read(form)).toEqual({ layers: [{ mask }] });
});

it('refuses a small file that unpacks to a huge one, and one that is no animation', async () => {
  await expect(read(gzipSync(`{"layers":[]${' '.repeat(20_000_000)}}`))).rejects.toThrow(TooLargeError);
  await expect(read('{}')).rejects.toThrow('no animation');
});

it('refuses an animation of a few lines that draws millions of shapes', async () => {
  const square = { ty: 'gr', it: [{ ty: 'rc' }] };
  const ten = (refId: string) => Array(10).fill({ refId });
  const nested = {
    assets: [
      { id: 'a', layers: [{ shapes: [square] }] },
      ...['b', 'c', 'd', 'e', 'f'].map((id, place) => ({ id, layers: ten('abcde'.charAt(place)) })),
    ],
    layers: ten('f'),
  };
  const endless = { assets: [{ id: 'a', layers: ten('a') }], layers: ten('a') };
  const copies = [{ ty: 'rp', c: { a: 1, k: [{ s: [1] }, { s: [1e9] }] } }];
  for (const each of [nested, endless, { layers: [{ shapes: [square, ...copies] }] }]) {
    await expect(read(JSON.stringify(each))).rejects.toThrow('too much');
  }
  const modest = { assets: nested.assets.slice(0, 3), layers: ten('c') };
  expect(await read(JSON.stringify(modest))).toEqual(modest);
});
