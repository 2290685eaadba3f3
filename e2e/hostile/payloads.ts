// The worst that each format allows, in a few kilobytes to a few megabytes.
import { deflateSync } from 'node:zlib';
import { zipSync } from 'fflate';
import { pdf, stream } from './pdfPayloads';

/** Each group shows the one before ten times: a billion squares. */
export const SVG_BOMB = [
  '<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100"><defs><rect id="a0" width="1" height="1"/>',
  ...Array.from({ length: 9 }, (_, level) => `<g id="a${level + 1}">${`<use href="#a${level}"/>`.repeat(10)}</g>`),
  '</defs><use href="#a9"/></svg>',
].join('');

/** Nested, and with ends that the parser ignores, so that nobody can tell the depth by counting. */
export const NESTED_HTML = `<p>Dear customer</p>${'<div><table><td></div></td></table>'.repeat(20_000)}`;

/** A black square of so many pixels a side, as one picture or the first of many. */
export function blankPng(side: number, frames = 1): Uint8Array {
  const head = Buffer.alloc(13);
  head.writeUInt32BE(side, 0);
  head.writeUInt32BE(side, 4);
  head[8] = 1;
  const rows = deflateSync(Buffer.alloc((Math.ceil(side / 8) + 1) * side));
  const count = Buffer.alloc(8);
  count.writeUInt32BE(frames);
  const animation = frames > 1 ? [pngChunk('acTL', count)] : [];
  const chunks = [pngChunk('IHDR', head), ...animation, pngChunk('IDAT', rows), pngChunk('IEND', Buffer.alloc(0))];
  return Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), ...chunks]);
}

/** A grey photo. Each of its squares takes two bits: there is nothing in it. */
export function blankJpeg(side: number): Uint8Array {
  const segment = (marker: number, ...bytes: number[]) => [0xff, marker, 0, bytes.length + 2, ...bytes];
  /** One code, of one bit, for the value 0. */
  const codes = (table: number) => segment(0xc4, table, 1, ...Array(15).fill(0), 0);
  const size = [side >> 8, side & 255];
  const head = [
    ...[0xff, 0xd8, ...segment(0xdb, 0, ...Array(64).fill(1))],
    ...segment(0xc0, 8, ...size, ...size, 1, 1, 0x11, 0),
    ...[...codes(0), ...codes(0x10), ...segment(0xda, 1, 1, 0, 0, 63, 0)],
  ];
  return Buffer.concat([Buffer.from(head), Buffer.alloc(Math.ceil(side / 8) ** 2 / 4 + 1), Buffer.from([0xff, 0xd9])]);
}

function sticker(layer: object, assets: object[] = []): string {
  const layers = [{ ip: 0, op: 60, ks: {}, ...layer }];
  return JSON.stringify({ v: '5.7.4', fr: 60, ip: 0, op: 60, w: 100, h: 100, assets, layers });
}

/** A square that turns. */
export const HONEST_STICKER = sticker({
  ...{ ty: 1, sw: 60, sh: 60, sc: '#ff0000' },
  ks: { r: { a: 1, k: [0, 60].map((t) => ({ t, s: [t] })) } },
});

const hugePicture = {
  id: 'a',
  w: 9,
  h: 9,
  p: `data:image/png;base64,${Buffer.from(blankPng(20_000)).toString('base64')}`,
  e: 1,
};

export const STICKERS = {
  endless: sticker({ ty: 3, ks: { r: { a: 0, k: 0, x: 'for (;;);' } } }),
  huge: sticker({ ty: 2, refId: 'a' }, [hugePicture]),
  wordy: sticker({ ty: 5, t: { d: { k: [{ t: 0, s: { s: 20, f: 'a', t: 'x'.repeat(7e6) } }] }, a: [] } }),
};

function pngChunk(name: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(name), data]);
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  checksum.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, checksum]);
}

function crc32(bytes: Buffer): number {
  let sum = -1;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0);
  }
  return ~sum >>> 0;
}

/** The same in the steps of a PDF. */
export function pdfBomb(): Uint8Array {
  const form = '/Type/XObject/Subtype/Form/BBox[0 0 600 800]';
  const showing = (object: number) => `/XObject<</F ${object} 0 R>>`;
  const groups = Array.from({ length: 9 }, (_, level) =>
    stream(`${form}/Resources<<${showing(level + 7)}>>`, '/F Do '.repeat(10)),
  );
  return pdf(showing(6), '/F Do', ...groups, stream(form, '0 0 1 1 re f'));
}

/** A few kilobytes that unpack to 200 megabytes. */
export const workbookBomb = () => zipSync({ 'xl/worksheets/sheet1.xml': new Uint8Array(200 * 1024 ** 2) });

const MIB = 1024 ** 2;

/** Nesting, repetition, runs without a blank, and patterns that try every way. */
export const FILES: Record<string, string> = {
  'deep.json': '['.repeat(4 * MIB) + ']'.repeat(4 * MIB),
  'wide.csv': ','.repeat(12 * MIB),
  'line.txt': 'x'.repeat(15 * MIB),
  'flags.md': '🇦🇧'.repeat(50_000),
  'tokens.js': '`${'.repeat(60_000),
  'nested.md': `${'> '.repeat(40_000)}a\n\n${'[a]('.repeat(40_000)}\n\n${'*a_'.repeat(40_000)}`,
  'loop.html': '<p>Loop</p><script>for (;;);</script>',
};

export const TEXTS = ['[', '![', '*a', '<!', '> ', '$a', '|a', 'http://a.', '\u0301', 'x'].map((piece) =>
  piece.repeat(40_000 / piece.length),
);
/** At each word the parser looks back for the bracket. */
TEXTS.push(`[${'h^'.repeat(24_000)}`);

export const ENDLESS_RUNS = {
  flags: '🇦🇧'.repeat(5000),
  'Arabic letters': 'ع'.repeat(40_000),
  backticks: `${'`'.repeat(2e5)}\n${'`'.repeat(8e5)}!`,
};

/** Messages of such a size still pass the server. */
export const HUGE_TEXTS = ['\u0301', 'x', 'a\n', 'word '].map((piece) => piece.repeat(MIB / 2 / piece.length));

const many = <T>(item: T): T[] => Array(30_000).fill(item);

/** Messages of more parts than the page has room for. */
export const CROWDS = [
  { type: 14, content: Array(200).fill({ type: 'text', text: 'a\n'.repeat(2000) }) },
  { type: 14, content: many({ type: 'file', name: 'a', url: 'b' }) },
  { type: 11, msgs: many({ from_uid: 'bo', payload: { type: 1, content: 'a' } }) },
  { type: 2, images: many({ url: 'a', width: 1, height: 1 }) },
];
