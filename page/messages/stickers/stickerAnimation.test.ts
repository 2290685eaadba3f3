// @vitest-environment node
import { gzipSync } from 'node:zlib';
import { expect, it, vi } from 'vitest';
import { TooLargeError } from '@/framework/rest/readBounded';
import { fetchAnimation } from './stickerAnimation';

/**
 * The stub answers whatever address is asked for and builds a fresh response per call, since a
 * body can be read just once.
 */
function read(file: string | Uint8Array<ArrayBuffer>) {
  vi.stubGlobal('fetch', async () => new Response(file));
  return fetchAnimation('http://service.test/sticker', new AbortController().signal);
}

it('reads a plain or packed animation, without what would reach into the page or is no part of the drawing', async () => {
  // A boolean `cl` survives the parsing, while the text in `cl` one line below is dropped together
  // with `ln`, `xt` and `length`.
  const mask = { cl: true };
  const shown = { ln: '__POWERED_DESKTOP__', cl: 'vz-composer', xt: 1, length: 9, mask };
  const file = JSON.stringify({ fonts: {}, chars: [{}], markers: [{}], layers: [shown] });
  // `toEqual` passes over keys that are undefined, so `v`, `fr` and the other header values this
  // file lacks needn't be listed. `fonts`, `chars` and `markers` are gone because fetchAnimation
  // picks its keys by name.
  for (const form of [file, gzipSync(file)]) expect(await read(form)).toEqual({ assets: [], layers: [{ mask }] });
});

it('looks at every picture, however its address is written', async () => {
  // The outer `p` is the slot's value, and its content is spread over the asset that names the
  // slot. So the second asset gets `b.png` in place of its empty `p`, and an `e` that keeps `u`
  // out of the address.
  const slots = { photo: { p: { p: 'b.png', e: 1 } } };
  // The first asset has no `e`, so its address is joined from `u` and `p` to `img/a.png`. The
  // third has a list for `p` and the fourth has no `p`; neither is text, so both end with an empty
  // address.
  const assets = [{ u: 'img/', p: 'a.png' }, { sid: 'photo', p: '' }, { p: ['c.svg'], e: 1 }, { u: 'd.svg?' }];
  const animation = await read(JSON.stringify({ slots, assets, layers: [] }));
  expect(animation.assets).toMatchObject(['img/a.png', 'b.png', '', ''].map((p) => ({ u: '', p, e: 1 })));
});

it('refuses a small file that unpacks to a huge one, and one that is no animation', async () => {
  // Spaces before the closing brace keep the JSON valid, so it is the size that gets it refused:
  // 20,000,000 bytes against a limit of 8,388,608.
  await expect(read(gzipSync(`{"layers":[]${' '.repeat(20_000_000)}}`))).rejects.toThrow(TooLargeError);
  await expect(read('{}')).rejects.toThrow('no animation');
});

const still = (k: unknown) => ({ a: 0, k });
const corner = [1.5, 2.5];
/**
 * One corner object fills the whole list, which makes no difference, as JSON.stringify writes it
 * out at each place.
 */
const path = (corners: number) => ({ ty: 'sh', ks: still({ i: [], o: [], v: Array(corners).fill(corner), c: true }) });
const square = { ty: 'gr', it: [{ ty: 'rc' }] };
const layer = (...shapes: object[]) => ({ ty: 4, shapes });
const times = (count: number, item: object) => Array(count).fill(item);
/**
 * Puts the item beside the next deeper group at each level: a depth of 2 gives a group of [a group
 * of [square, item], item].
 */
const nestedIn = (depth: number, item: object): object =>
  depth > 0 ? { ty: 'gr', it: [nestedIn(depth - 1, item), item] } : square;
/**
 * Composition b shows a ten times, c shows b ten times, and so on up to e. With ten layers that
 * show e, the single layer in a is reached 10 × 10 × 10 × 10 × 10 = 100,000 times.
 */
const nested = ['b', 'c', 'd', 'e'].map((id, place) => ({ id, layers: times(10, { refId: 'abcd'.charAt(place) }) }));
/**
 * The slot's keys join the dash's own value, so with a `sid` the plain length given here is
 * replaced during parsing. A check of the file as written would see 100 where 0.001 gets drawn.
 */
const dashed = (length: number, slot = {}) => ({ ty: 'st', d: [{ n: 'd', v: { ...still(length), ...slot } }] });

it.each<[string, object]>([
  [
    'compositions in compositions',
    { assets: [{ id: 'a', layers: [layer(square)] }, ...nested], layers: times(10, { refId: 'e' }) },
  ],
  ['a composition in itself', { assets: [{ id: 'a', layers: [{ refId: 'a' }] }], layers: [{ refId: 'a' }] }],
  [
    'a long path in many places',
    { assets: [{ id: 'a', layers: [layer(path(9000))] }], layers: times(50, { refId: 'a' }) },
  ],
  ['a long path that crosses itself', { layers: [layer(path(30_000), { ty: 'fl' })] }],
  ['copies', { layers: [layer(square, { ty: 'rp', c: { a: 1, k: [{ s: [1] }, { s: [1e9] }] } })] }],
  [
    'copies that a slot counts',
    { slots: { a: { p: still(1e9) } }, layers: [layer(square, { ty: 'rp', c: { sid: 'a', k: 1 } })] },
  ],
  ['copies far away', { layers: [layer(square, { ty: 'rp', c: still(2), o: still(-1e11) })] }],
  [
    'many groups with a copy each',
    { layers: [layer(...times(600, { ty: 'gr', it: [square, { ty: 'rp', c: still(1) }] }))] },
  ],
  ['corners of rounded corners', { layers: [layer(square, ...times(30, { ty: 'rd' }))] }],
  ['parts of parts', { layers: [layer(nestedIn(30, { ty: 'tm' }))] }],
  ['a star of many points', { layers: [layer({ ty: 'sr', pt: still(1e7) })] }],
  ['many colours', { layers: [layer({ ty: 'gf', g: { p: 1e7, k: still([]) } })] }],
  ['outlines of outlines', { layers: [layer(path(4), ...times(12, { ty: 'op' }))] }],
  ['many fills of many paths', { layers: [layer(...times(500, path(4)), ...times(500, { ty: 'fl' }))] }],
  ['tiny dashes', { layers: [layer(...times(50, { ty: 'gr', it: [{ ...path(20), s: still(500) }, dashed(0.001)] }))] }],
  [
    'tiny dashes from a slot',
    {
      slots: { a: { p: still(0.001) } },
      layers: [layer(...times(50, { ty: 'gr', it: [{ ...path(20), s: still(500) }, dashed(100, { sid: 'a' })] }))],
    },
  ],
  ['a way in many dimensions', { layers: [{ ks: { p: { k: [{ to: times(1000, {}) }] } } }] }],
  ['masks without a kind', { layers: [{ masksProperties: times(1000, {}) }] }],
  ['layers that cut out each other', { layers: times(1000, { tt: 1, td: 1 }) }],
  ['empty layers', { layers: times(10_000, {}) }],
  ['pictures that nothing shows', { assets: times(40_000, {}), layers: [] }],
  [
    'parents of the same number',
    { layers: Array.from({ length: 100 }, (_, place) => ({ ind: place % 10, parent: (place % 10) + 1 })) },
  ],
])('refuses a few lines that take minutes: %s', async (_, animation) => {
  // The wording matters: a row that failed as “no animation” would prove nothing about its cost.
  await expect(read(JSON.stringify(animation))).rejects.toThrow('too much');
});

// The counterpart to the table above: limits tight enough for those rows must still let through
// what a designer may well draw.
it('reads rich animations', async () => {
  const key = { i: { x: [0.6], y: [1] }, o: { x: [0.3], y: [0] } };
  const moves = { a: 1, k: [0, 30, 60].map((t) => ({ ...key, t, s: [t, t] })) };
  const place = { ty: 'tr', p: moves, r: moves, s: still([100, 100]), a: still([0, 0]), o: still(100) };
  const shape = { ty: 'gr', it: [path(8), { ty: 'fl', c: still([1, 0, 0]) }, place] };
  // A chain of 100 layers, each hanging on the one before and the first on none. With 30 shapes of
  // 8 corners in each, that makes 24,000 corners, against 450,000 for the refused path in many
  // places.
  const rig = Array.from({ length: 100 }, (_, ind) => ({
    ...layer(...times(30, shape)),
    ind,
    ...(ind > 0 && { parent: ind - 1 }),
  }));
  const trimmed = layer(...times(300, { ty: 'gr', it: [shape, dashed(8)] }), { ty: 'tm', s: still(0), e: moves });
  // Comparing with the layers as they went in also shows that parsing dropped nothing from them.
  for (const layers of [rig, [trimmed]]) expect(await read(JSON.stringify({ layers }))).toMatchObject({ layers });
});
