import { expect, it } from 'vitest';
import { isMoving } from './isMoving';

const chunk = (name: string, length = 0) => `\0\0\0${String.fromCharCode(length)}${name}${'x'.repeat(length)}\0\0\0\0`;

it.each([
  [true, 'GIF89a'],
  [true, `\x89PNG\r\n\x1a\n${chunk('IHDR', 13)}${chunk('tEXt', 40)}${chunk('acTL', 8)}${chunk('IDAT')}`],
  [false, `\x89PNG\r\n\x1a\n${chunk('IHDR', 13)}${chunk('IDAT')}${chunk('acTL', 8)}`],
  [true, 'RIFF\0\0\0\0WEBPVP8X\x0a\0\0\0\x12'],
  [false, 'RIFF\0\0\0\0WEBPVP8X\x0a\0\0\0\x10'],
  [false, 'RIFF\0\0\0\0WEBPVP8L\x0a\0\0\0\x02'],
  [true, '\0\0\0\x20ftypavis'],
  [false, '\xff\xd8\xff'],
])('is %s for %j', (moves, file) => {
  expect(isMoving(Uint8Array.from(file, (sign) => sign.charCodeAt(0)))).toBe(moves);
});
