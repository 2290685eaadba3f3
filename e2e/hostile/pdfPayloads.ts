// Files of a few kilobytes whose first page would take minutes to years to draw.
import { deflateSync } from 'node:zlib';

/** From object 6 on stands what the first page uses. The second shows one line of text. */
export function pdf(resources: string, steps: string, ...others: string[]): Uint8Array {
  const page = (parts: string) => `<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]${parts}>>`;
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>',
    page(`/Contents 5 0 R/Resources<<${resources}>>`),
    page(`/Contents ${others.length + 6} 0 R/Resources<</Font<</F ${HELVETICA}>>>>`),
    stream('', steps),
    ...others,
    stream('', 'BT /F 30 Tf 50 700 Td (Harmless) Tj ET'),
  ];
  const body = objects.map((object, place) => `${place + 1} 0 obj\n${object}\nendobj\n`).join('');
  return Buffer.from(`%PDF-1.4\n${body}trailer<</Size ${objects.length + 1}/Root 1 0 R>>\n%%EOF`, 'latin1');
}

const HELVETICA = '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>';

export function stream(fields: string, content: string): string {
  const packed = deflateSync(Buffer.from(content, 'latin1')).toString('latin1');
  return `<<${fields}/Filter/FlateDecode/Length ${packed.length}>>stream\n${packed}\nendstream`;
}

/** The letter "a" is whatever object `drawing` draws, with what it needs. */
const drawnFont = (drawing: number, resources = '') =>
  `<</Type/Font/Subtype/Type3/FontBBox[0 0 1000 1000]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 97/LastChar 97/Widths[1]
  /Encoding<</Type/Encoding/Differences[97/a]>>/CharProcs<</a ${drawing} 0 R>>/Resources<<${resources}>>>>`;

const manyLetters = `BT /F 1000 Tf (${'a'.repeat(200)}) Tj ET`;

const TILES = '/Type/Pattern/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 500 500]';

/** Triangles that each cover half the page. */
function mesh(): string {
  const corners = Array.from({ length: 12_000 }, (_, corner) => {
    const at = Buffer.alloc(8, corner * 7);
    at[0] = 0;
    at.writeUInt16BE(corner % 3 === 1 ? 65_535 : 0, 1);
    at.writeUInt16BE(corner % 3 === 2 ? 65_535 : 0, 3);
    return at.toString('latin1');
  });
  const bits = '/BitsPerCoordinate 16/BitsPerComponent 8/BitsPerFlag 8/Decode[0 600 0 800 0 1 0 1 0 1]';
  return stream(`/ShadingType 4/ColorSpace/DeviceRGB${bits}`, corners.join(''));
}

export const PDFS: Record<string, Uint8Array> = {
  'letters.pdf': pdf(
    '/Font<</F 6 0 R>>',
    manyLetters,
    drawnFont(7, '/Font<</F 8 0 R>>'),
    stream('', `1 0 d0 ${manyLetters}`),
    drawnFont(9, '/Font<</F 10 0 R>>'),
    stream('', `1 0 d0 ${manyLetters}`),
    drawnFont(11),
    stream('', '1 0 d0 0 0 m 900 0 l 500 900 l f'),
  ),
  'dashes.pdf': pdf('', `[.02 .02] 0 d .1 w ${'0 0 m 600 800 l 0 800 l 600 0 l S '.repeat(2000)}`),
  'tiles.pdf': pdf(
    '/Pattern<</P 6 0 R>>',
    '/Pattern cs /P scn 0 0 600 800 re f',
    stream(`${TILES}/XStep .001/YStep .001/Resources<<>>`, '0 0 1 1 re f'),
  ),
  'mesh.pdf': pdf('/Shading<</S 6 0 R>>', '/S sh '.repeat(50), mesh()),
};
