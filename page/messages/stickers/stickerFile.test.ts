import { gzipSync } from 'node:zlib';
import { expect, it, vi } from 'vitest';
import { fetchSticker } from './stickerFile';

const fetchFile = (content: BodyInit) => {
  vi.stubGlobal('fetch', async () => new Response(content));
  return fetchSticker('a', new AbortController().signal);
};

it('reads plain and packed files, and refuses what unpacks to gigabytes', async () => {
  for (const file of ['{"layers":[]}', gzipSync('{"layers":[]}')]) {
    expect(new TextDecoder().decode(await fetchFile(file))).toBe('{"layers":[]}');
  }
  await expect(fetchFile(gzipSync(Buffer.alloc(50 * 1024 ** 2)))).rejects.toThrow();
});
