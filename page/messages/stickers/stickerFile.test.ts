/*
 * Checks that fetchSticker returns the same bytes for plain and packed files, and that its
 * failures stay distinct enough for whyFailed to name their cause.
 */
import { gzipSync } from 'node:zlib';
import { expect, it, vi } from 'vitest';
import { whyFailed } from '@/framework/pictures/awayHost';
import { fetchSticker } from './stickerFile';

const fetchFile = (content: BodyInit, status = 200) => {
  vi.stubGlobal('fetch', async () => new Response(content, { status }));
  return fetchSticker('a', new AbortController().signal);
};

it('reads plain and packed files, and refuses what unpacks to gigabytes', async () => {
  for (const file of ['{"layers":[]}', gzipSync('{"layers":[]}')]) {
    expect(new TextDecoder().decode(await fetchFile(file))).toBe('{"layers":[]}');
  }
  await expect(fetchFile(gzipSync(Buffer.alloc(50 * 1024 ** 2)))).rejects.toThrow();
});

// Twelve bytes keep the gzip signature but break off just after the ten-byte header, so the file
// is taken for packed and then fails to unpack.
it.each([
  ['unclear', 'breaks off', new ReadableStream({ pull: (body) => body.error(new TypeError('network error')) }), 200],
  ['away', 'stands behind a proxy without its host', '', 502],
  ['broken', 'is missing', '', 404],
  ['broken', 'can’t be unpacked', gzipSync('{}').subarray(0, 12), 200],
])('tells that a file is %s if it %s', async (why, _, content, status) => {
  // The catch turns the rejection into a value that whyFailed can judge.
  expect(await whyFailed(await fetchFile(content, status).catch((failure) => failure), 'a')).toBe(why);
});
