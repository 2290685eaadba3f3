/*
 * Pins down which files may become stickers, how a refusal is worded, and which formats count as
 * bitmaps.
 */
import { expect, test } from 'vitest';
import { parseStickerUploadLimits } from '@/framework/config/remoteValues';
import { isBitmapStickerFormat, refusalOfStickerFile } from './stickerRules';

const FORMATS = 'Only gif, png, jpg, jpeg, webp are supported';

// The limit itself is still allowed, and one byte more is refused. 1536 is no multiple of 1024, so
// it stays in KB. A bare `png` has no dot, hence no extension.
test.each([
  ['a.b.PNG', 1024 * 1024, 1024, undefined],
  ['cat.png', 1024 * 1024 + 1, 1024, 'Sticker must not exceed 1MB'],
  ['cat.gif', 2_000_000, 1536, 'Sticker must not exceed 1536KB'],
  ['cat.bmp', 1, 1024, FORMATS],
  ['png', 1, 1024, FORMATS],
])('%s of %i bytes under a limit of %i KB: %s', (name, size, maxSizeKB, refusal) => {
  expect(refusalOfStickerFile({ name, size }, { ...parseStickerUploadLimits(undefined), maxSizeKB })).toBe(refusal);
});

test('a format that the service gives as null is no bitmap', () => {
  expect([null, undefined, 'lim', 'PNG'].map(isBitmapStickerFormat)).toEqual([false, false, false, true]);
});
