import { type Attachment, blend, DAWN, DUSK, landscape, picture, textFile } from '../attachments';
import route from './route.gif?url&inline';
import sunrise from './sunrise.webm?url&inline';
import tone from './tone.amr?url&inline';

function kept(name: string, contentType: string, dataUrl: string, size?: Attachment['picture']): Attachment {
  return { name, contentType, picture: size, bytes: () => Buffer.from(dataUrl.split(',')[1] ?? '', 'base64') };
}

export const ROUTE = kept('route.gif', 'image/gif', route, { width: 240, height: 150 });
export const SUNRISE = kept('sunrise.webm', 'video/webm', sunrise, { width: 384, height: 240 });
export const FIRST_VOICE = kept('voice-1.amr', 'audio/amr', tone);
export const SECOND_VOICE = kept('voice-2.amr', 'audio/amr', tone);

/** One byte of loudness for each sample, rising and falling like speech. */
export function waveform(syllables: number): string {
  const samples = Array.from({ length: 100 }, (_, index) => {
    const breath = Math.sin((Math.PI * (index + 1)) / 102) ** 0.5;
    return 16 + 220 * breath * Math.abs(Math.sin((index * syllables) / 32)) * (0.7 + 0.3 * Math.sin(index * 1.7));
  });
  return Buffer.from(samples).toString('base64');
}

const NOON = landscape(
  'noon.png',
  { sky: 0x4f9be0, horizon: 0xd9efff, sun: 0xfffdf0, ridges: [0x9cc3b4, 0x5d9a76, 0x2c6448] },
  { shift: 1.6, sunX: 236, sunY: 58 },
);
const AUTUMN = landscape(
  'afternoon.png',
  { sky: 0xf0b775, horizon: 0xfff0d2, sun: 0xfffaf0, ridges: [0xdda06b, 0xb8653f, 0x703a2e] },
  { shift: 3.1, sunX: 150, sunY: 92 },
);
const NIGHT = landscape(
  'night.png',
  { sky: 0x0d1330, horizon: 0x39508a, sun: 0xe9eefc, ridges: [0x2b3c6b, 0x1c2850, 0x0f1632] },
  { shift: 4.4, sunX: 110, sunY: 70 },
);
export const ONE_DAY = [DAWN, NOON, AUTUMN, DUSK, NIGHT];

export const POSTER = landscape(
  'poster.png',
  { sky: 0x7b6fd0, horizon: 0xffd3c4, sun: 0xfff4e8, ridges: [0xb493c4, 0x7766a8, 0x3d3a70] },
  { shift: 5.3, sunX: 240, sunY: 120 },
);

/** Blocks of houses, a park and a river, with a mark in the middle. */
export const MAP = picture('map.png', 400, 160, (x, y) => {
  const [along, across] = [x + y * 0.25, y - x * 0.12 + 64];
  const isPark = along > 72 && along < 144 && across > 52 && across < 156;
  const fromMark = Math.hypot(x - 200, y - 80);
  const fromStreet = Math.min(Math.abs(((along + 36) % 72) - 36), Math.abs(((across + 26) % 52) - 26));
  let color = blend(isPark ? 0xcfe5c8 : 0xeceae4, 0xffffff, 4 - fromStreet);
  color = blend(color, 0xb5d4ee, 15 - Math.abs(x - 310 - 24 * Math.sin(y / 42)));
  return blend(blend(color, 0xffffff, 12 - fromMark), 0xe4703a, 8.5 - fromMark);
});

export const WALL_TEXTS = textFile('wall-texts.md', 'text/markdown', [
  '# One Day on the Ridge',
  '',
  'Five pictures, one tripod, nineteen hours.',
  '',
  '1. **Dawn**, 5:48. The valley is still asleep.',
  '2. **Noon**, 12:10. Nothing casts a shadow.',
  '3. **Afternoon**, 16:30. The larches catch fire.',
  '4. **Dusk**, 20:05. Everybody else has gone down.',
  '5. **Night**, 0:40. We should have, too.',
]);

export const PRINT_ORDER = textFile('print-order.csv', 'text/csv', [
  'picture,size,copies',
  'dawn,120x75,1',
  'night,120x75,1',
]);
