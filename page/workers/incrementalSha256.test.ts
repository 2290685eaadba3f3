// @vitest-environment node
import { createHash, randomBytes } from 'node:crypto';
import { expect, it } from 'vitest';
import { IncrementalSha256 } from './incrementalSha256';

// The critical lengths are 55, where the padding still fits into the block, and 56, where it needs
// another. Pieces of 1 and 37 bytes fill a block bit by bit, 64 is a whole one, and 130 spans
// several.
it('agrees with the platform for every length around the block borders, however the bytes are cut', () => {
  const hasher = new IncrementalSha256();
  for (let length = 0; length <= 200; length++) {
    const bytes = randomBytes(length);
    for (const piece of [1, 37, 64, 130]) {
      // Also proves that a hasher can be used again after its digest.
      hasher.reset();
      for (let start = 0; start < length; start += piece) hasher.update(bytes.subarray(start, start + piece));
      expect(hasher.hex(), `${length} bytes by ${piece}`).toBe(createHash('sha256').update(bytes).digest('hex'));
    }
  }
});

it('refuses to go on after its digest', () => {
  const hasher = new IncrementalSha256();
  hasher.digest();
  expect(() => hasher.update(new Uint8Array(1))).toThrow('请先 reset() 再 update');
  expect(() => hasher.hex()).toThrow('请先 reset() 再 digest');
});
