const PNG_START = '\x89PNG';
const ANIMATION_CHUNK = 'acTL';
const PICTURE_CHUNK = 'IDAT';

/** Whether a picture's file announces more than one frame. A GIF may, without saying so. */
export function isMoving(bytes: Uint8Array): boolean {
  const textAt = (start: number, length = 4) => String.fromCharCode(...bytes.subarray(start, start + length));
  if (textAt(0) === 'RIFF') return textAt(12) === 'VP8X' && ((bytes[20] ?? 0) & 2) > 0;
  if (textAt(0) !== PNG_START) return textAt(0, 3) === 'GIF' || textAt(4, 60).includes('avis');

  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (let at = 8; at + 8 <= bytes.length; at += view.getUint32(at) + 12) {
    const chunk = textAt(at + 4);
    if (chunk === ANIMATION_CHUNK || chunk === PICTURE_CHUNK) return chunk === ANIMATION_CHUNK;
  }
  return false;
}
