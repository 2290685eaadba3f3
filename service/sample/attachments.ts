/*
 * Makes the files that the sample chats send, from code instead of stored binaries. Pictures are
 * functions from a pixel to a 0xRRGGBB colour, which `picture` wraps and encodes on demand; texts
 * are lists of lines. `landscape` paints in layers with `blend`, from the sky forward.
 */
import { encodePng } from './png';

export interface Attachment {
  name: string;
  contentType: string;
  bytes(): Uint8Array;
  picture?: { width: number; height: number };
}

export function picture(
  name: string,
  width: number,
  height: number,
  colorAt: (x: number, y: number) => number,
): Attachment {
  let png: Buffer | undefined;
  function bytes(): Buffer {
    // Encoded at the first call and then shared, so callers get the same buffer and must not
    // change it.
    png ??= encodePng(width, height, colorAt);
    return png;
  }
  return { name, contentType: 'image/png', picture: { width, height }, bytes };
}

export function textFile(name: string, type: string, lines: string[]): Attachment {
  return { name, contentType: `${type}; charset=utf-8`, bytes: () => Buffer.from(`${lines.join('\n')}\n`) };
}

/** From one colour to another; a share outside 0 to 1 counts as the nearer end. */
export function blend(from: number, to: number, share: number): number {
  if (share <= 0) return from;
  if (share >= 1) return to;
  // Mixes one byte of the colour and shifts it back to its place. Halfway from 0x000000 to
  // 0xffffff each channel rounds 127.5 up to 128, which gives 0x808080.
  const channel = (shift: number) =>
    Math.round(((from >> shift) & 0xff) * (1 - share) + ((to >> shift) & 0xff) * share) << shift;
  return channel(16) | channel(8) | channel(0);
}

/** Ridges under a low sun, each nearer one darker. */
export function landscape(
  name: string,
  colors: { sky: number; horizon: number; sun: number; ridges: number[] },
  { shift = 0, sunX = 330, sunY = 112 } = {},
): Attachment {
  const [width, height] = [480, 300];
  const skylines = colors.ridges.map((color, index) => ({
    color,
    tops: Array.from(
      { length: width },
      (_, x) => 160 + index * 42 + 22 * Math.sin(x / 68 + index * 2.1 + shift) + 8 * Math.sin(x / 23 + index + shift),
    ),
  }));
  return picture(name, width, height, (x, y) => {
    let color = blend(colors.sky, colors.horizon, y / 190);
    // The share is 32 minus the distance to the sun's centre: full colour up to 31 pixels away, a
    // soft rim one pixel wide, nothing beyond 32.
    color = blend(color, colors.sun, 32 - Math.sqrt((x - sunX) ** 2 + (y - sunY) ** 2));
    // Below its skyline a ridge covers what was painted before, with a blended edge of one row.
    // The order matters: later ridges start 42 rows lower and must come last to stand in front.
    for (const skyline of skylines) color = blend(color, skyline.color, y - (skyline.tops[x] ?? 0));
    return color;
  });
}

export const DAWN = landscape('cover-dawn.png', {
  sky: 0x9db8e8,
  horizon: 0xffe0c2,
  sun: 0xfff7e6,
  ridges: [0x9aa7c7, 0x5f7f95, 0x2f5560],
});
/**
 * Keeps the default shift and sun position, so it shows the same ridges as DAWN in other colours.
 */
export const DUSK = landscape('cover-dusk.png', {
  sky: 0x3a2f6b,
  horizon: 0xf29a76,
  sun: 0xffd9a0,
  ridges: [0x8a5a86, 0x55406f, 0x2a2447],
});

const SWATCHES = [0x2f5560, 0x5f7f95, 0x9db8e8, 0xffe0c2, 0xe4703a];
export const PALETTE = picture('palette.png', 400, 120, (x) => SWATCHES[Math.floor(x / 80)] ?? 0);

/**
 * Feeds both the chart and the CSV, so they agree. A chat in chats.ts quotes 66 and 149 from here
 * and needs the same change.
 */
const WEEKLY_SIGN_UPS = [62, 70, 66, 91, 118, 149];
export const CHART = picture('sign-ups.png', 360, 200, (x, y) => {
  // Each week takes 54 columns, 36 of bar and 18 of gap, starting at x = 24. In the left margin
  // the index is -1, so the lookup gives undefined and no bar is drawn.
  const value = (x - 24) % 54 < 36 ? WEEKLY_SIGN_UPS[Math.floor((x - 24) / 54)] : undefined;
  // One pixel for each sign-up above the base at row 180: 62 fills rows 118 to 179. A value above
  // 180 would be cut off at the top.
  if (value && y < 180 && y >= 180 - value) return 0x5f7f95;
  return y % 40 === 20 ? 0xdfe3ea : 0xfafbfc;
});

export const CHECKLIST = textFile('launch-checklist.md', 'text/markdown', [
  '# Trail 2.0: launch checklist',
  '',
  '- [x] Freeze the texts',
  '- [x] Store screenshots in both languages',
  '- [ ] Press kit',
  '- [ ] Release notes',
  '- [ ] Roll out to 10 %, then to everybody',
]);

export const INTERVIEWS = textFile('用户访谈记录.txt', 'text/plain', [
  '用户访谈记录（共 6 人）',
  '',
  '1. 四位受访者没有找到“离线地图”的入口。',
  '2. 所有人都先看爬升，再看距离。',
  '3. 两位提到在阳光下看不清浅灰色的字。',
]);

export const SIGN_UPS = textFile('sign-ups.csv', 'text/csv', [
  'week,sign_ups',
  ...WEEKLY_SIGN_UPS.map((count, index) => `${index + 1},${count}`),
]);

export const TOKENS = textFile('tokens.json', 'application/json', [
  JSON.stringify(
    { color: { pine: '#2f5560', slate: '#5f7f95', ember: '#e4703a' }, space: [4, 8, 12, 16, 24] },
    null,
    2,
  ),
]);
