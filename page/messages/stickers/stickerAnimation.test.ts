// @vitest-environment node
import { gzipSync } from 'node:zlib';
import { expect, it, vi } from 'vitest';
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
  await expect(read(gzipSync(`{"layers":[]${' '.repeat(20_000_000)}}`))).rejects.toThrow('too large');
  await expect(read('{}')).rejects.toThrow('no animation');
});
