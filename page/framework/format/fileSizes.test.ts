// @vitest-environment node
import { expect, it } from 'vitest';
import { FileHelper, formatFileSize } from './fileSizes';

it('writes sizes with one decimal, up to gigabytes', () => {
  const sizes = [-5, 1023, 1024, 1536, 1024 ** 2, 1024 ** 4].map(formatFileSize);
  // Past gigabytes no larger unit follows, so 1024 ** 4 bytes stay `1024.0 GB`.
  expect(sizes).toEqual(['0 B', '1023 B', '1.0 KB', '1.5 KB', '1.0 MB', '1024.0 GB']);
});

// The two forms part at the top: 5 * 1024 MB are `5.00G` in one and `5120.0MB` in the other.
it.each([
  [1023, '1023 B', '1023B'],
  [1024, '1.00 KB', '1.0KB'],
  [1_048_576, '1.00 M', '1.0MB'],
  [5_368_709_120, '5.00G', '5120.0MB'],
])('%i bytes are %s, or %s', (bytes, exact, compact) => {
  expect([FileHelper.getFileSizeFormat(bytes), FileHelper.formatFileSize(bytes)]).toEqual([exact, compact]);
});
