// The worst that each format allows, in a few kilobytes to a few megabytes.
import { deflateSync } from 'node:zlib';
import { zipSync } from 'fflate';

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
export function pdfBomb(): string {
  const stream = (fields: string, steps: string) => `<<${fields}/Length ${steps.length}>>stream\n${steps}\nendstream`;
  const form = '/Type/XObject/Subtype/Form/BBox[0 0 600 800]';
  const showing = (object: number) => `/Resources<</XObject<</F ${object} 0 R>>>>`;
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R${showing(5)}>>`,
    stream('', '/F Do'),
    ...Array.from({ length: 9 }, (_, level) => stream(form + showing(level + 6), '/F Do '.repeat(10))),
    stream(form, '0 0 1 1 re f'),
  ];
  const body = objects.map((object, place) => `${place + 1} 0 obj\n${object}\nendobj\n`).join('');
  return `%PDF-1.4\n${body}trailer<</Size ${objects.length + 1}/Root 1 0 R>>\n%%EOF`;
}

/** A few kilobytes that unpack to 200 megabytes. */
export const workbookBomb = () => zipSync({ 'xl/worksheets/sheet1.xml': new Uint8Array(200 * 1024 ** 2) });

const MIB = 1024 ** 2;

/** Nesting, repetition, runs without a blank, and patterns that try every way. */
export const FILES: Record<string, string> = {
  'deep.json': '['.repeat(4 * MIB) + ']'.repeat(4 * MIB),
  'wide.csv': ','.repeat(12 * MIB),
  'line.txt': 'x'.repeat(15 * MIB),
  'tokens.js': '`${'.repeat(60_000),
  'nested.md': `${'> '.repeat(40_000)}a\n\n${'[a]('.repeat(40_000)}\n\n${'*a_'.repeat(40_000)}`,
  'loop.html': '<p>Loop</p><script>for (;;);</script>',
};

export const TEXTS = ['[', '![', '*a', '<!', '> ', '$a', '|a', 'http://a.', '\u0301', 'x'].map((piece) =>
  piece.repeat(40_000 / piece.length),
);

/** Messages of such a size still pass the server. */
export const HUGE_TEXTS = ['\u0301', 'x', 'a\n', 'word '].map((piece) => piece.repeat(MIB / 2 / piece.length));

const many = <T>(item: T): T[] => Array(30_000).fill(item);

/** Messages of more parts than the page has room for. */
export const CROWDS = [
  { type: 14, content: many({ type: 'file', name: 'a', url: 'b' }) },
  { type: 11, msgs: many({ from_uid: 'bo', payload: { type: 1, content: 'a' } }) },
  { type: 2, images: many({ url: 'a', width: 1, height: 1 }) },
];
