/*
 * Builds two Lottie animations from small helpers and offers them as JSON attachments. Helpers for
 * values feed those for shapes, groups collect the shapes, and animation puts them on a single
 * layer. The JSON is only written when bytes is called.
 */
import type { Attachment } from '../attachments';

// Two small animations in the Lottie format.

const FRAMES = 60;

const still = (k: number | number[]) => ({ a: 0, k });

/** Passes through the values at even intervals. */
function moving(values: number[][], ease = 0.4) {
  // Spreads the values over the 60 frames: three values land on frames 0, 30 and 60. At least two
  // are needed, since one would divide by zero. An ease of 0 gives even speed.
  const curve = { o: { x: [ease], y: [0] }, i: { x: [1 - ease], y: [1] } };
  return { a: 1, k: values.map((s, index) => ({ t: (index * FRAMES) / (values.length - 1), s, ...curve })) };
}

const placed = (change: object = {}) => ({
  p: still([0, 0]),
  a: still([0, 0]),
  s: still([100, 100]),
  r: still(0),
  o: still(100),
  ...change,
});

/**
 * Splits the number into red, green and blue from 0 to 1 and adds full opacity: 0xffc93c becomes
 * about 1, 0.79, 0.24, 1.
 */
const rgb = (color: number) => still([...[16, 8, 0].map((shift) => ((color >> shift) & 0xff) / 255), 1]);
const fill = (color: number) => ({ ty: 'fl', c: rgb(color), o: still(100) });
const stroke = (color: number) => ({ ty: 'st', c: rgb(color), o: still(100), w: still(4), lc: 2, lj: 2 });
const disc = (x: number, y: number, size: number) => ({ ty: 'el', p: still([x, y]), s: still([size, size]) });
/**
 * The transform goes in last, where Lottie expects it in a group.
 */
const group = (items: object[], change?: object) => ({ ty: 'gr', it: [...items, { ty: 'tr', ...placed(change) }] });

const SMILE = {
  ty: 'sh',
  ks: {
    a: 0,
    k: {
      c: false,
      v: [
        [-11, 8],
        [11, 8],
      ],
      i: [
        [0, 0],
        [-5, 9],
      ],
      o: [
        [5, 9],
        [0, 0],
      ],
    },
  },
};
const FACE = [group([disc(-11, -6, 7), disc(11, -6, 7), fill(0x5b3413)]), group([SMILE, stroke(0x5b3413)])];

const star = (points: number, outer: number, inner: number) => ({
  ty: 'sr',
  sy: 1,
  p: still([0, 0]),
  r: still(0),
  pt: still(points),
  or: still(outer),
  ir: still(inner),
  os: still(25),
  is: still(25),
});

/** The first of the shapes lies on top. */
function animation(name: string, shapes: object[], change?: object): Attachment {
  // Shapes are drawn around 0,0, and the position 64,64 moves them to the middle of the 128 by 128
  // picture. 60 frames at 30 a second last two seconds.
  const layer = { ty: 4, ip: 0, op: FRAMES, st: 0, ks: placed({ p: still([64, 64]), ...change }), shapes };
  const file = { v: '5.7.0', fr: 30, ip: 0, op: FRAMES, w: 128, h: 128, layers: [layer] };
  return { name, contentType: 'application/json', bytes: () => Buffer.from(JSON.stringify(file)) };
}

/**
 * The rays turn by 30 degrees, the distance between two of the 12 points, so the end looks like
 * the start and the loop shows no jump.
 */
export const SUN = animation('sun.json', [
  ...FACE,
  group([disc(0, 0, 72), fill(0xffc93c)]),
  group([star(12, 58, 40), fill(0xf59a3a)], { r: moving([[0], [30]], 0) }),
]);

/**
 * The swing belongs to the layer, so the face moves with the star. It ends at the angle where it
 * began.
 */
export const STAR = animation('star.json', [...FACE, group([star(5, 54, 31), fill(0xffd45c)])], {
  r: moving([[-8], [8], [-8]]),
});
