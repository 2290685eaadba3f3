import { drawGroupAvatar } from '@shared/groupAvatar';
import { expect, it } from 'vitest';
import { isPlainVector, isVector } from './plainVector';

const svg = (inside: string, size = 'viewBox="0 0 100 100"') =>
  `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${inside}</svg>`;
const letters = (text: string, size: string) => `<text font-size="${size}">${text}</text>`;

it.each([
  [
    'avatars of groups',
    [48, 56, 136].flatMap((size) => ['<b>', '🚀👩‍💻', ''].map((text) => drawGroupAvatar({ avatarText: text }, size))),
  ],
  [
    'what drawing programs write',
    [
      '<?xml version="1.0" encoding="UTF-8"?>\n<!-- a --><s:svg xmlns:s="a" s:label="a:b"><s:g data-name="&amp;"/></s:svg>',
      svg('<defs><style>.a,.b{fill:#fff;}.b{stroke:rgb(1, 2, 3)}</style></defs><path class="a" d="M0 0h9"/>'),
      svg('<linearGradient id="a"><stop offset="1"/></linearGradient><rect fill="url(#a)" style="stroke-width:2px;"/>'),
      svg('<g transform="matrix(1 0 0 -1 6 15)"/>', 'width="1em" height="1em" viewBox="0,0 24 24"'),
    ],
  ],
  ['charts', [svg('<path stroke-dasharray="4 2" d="M9 9h90"/><text dominant-baseline="central">5</text>')]],
  ['letters', [svg(`${letters('2026 年', '9')}<text style="font-size: 12px">🚀</text>`)]],
])('takes %s', (_, sources) => {
  expect(sources.filter((source) => !isPlainVector(source))).toEqual([]);
});

it.each([
  ['parts that show, load or move others', ['<use href="#a"/>', '<pattern/>', '<mask/>', '<image/>', '<animate/>']],
  ['attributes that do', ['<g filter="url(#a)"/>', '<g onload="a"/>', '<g href="#a"/>', '<g fill="url(http://a)"/>']],
  [
    'styles that do',
    ['<g style="fill:red;filter:blur(1px)"/>', '<style>@import "a";</style>', '<style>g{fil\\74 er:blur(1px)}</style>'],
  ],
  ['dashes without end', ['<path stroke-dasharray=".001" d="M0 0h99"/>', '<path style="stroke-dasharray:9"/>']],
  ['enlargement', ['<g transform="scale(9)"/>', '<g transform="matrix(9 0 0 9 0 0)"/>', '<svg viewBox="0 0 24 24"/>']],
  ['way far outside', [`<path d="M0 0${'h9999'.repeat(11)}"/>`, '<rect width="1e9"/>', '<circle r="9in"/>']],
  ['more than a few layers and emoji', ['<g opacity=".9"/>'.repeat(7), letters('🚀'.repeat(7), '9')]],
  ['letters larger than the picture', [letters('a', '101'), letters('a', '2em'), '<text style="font-size:101px"/>']],
  ['letters on top of each other, or from a font of emoji', ['<text x="0 0"/>', '<text font-family="a,&#10;Emoji"/>']],
  ['more than can be looked at', [' '.repeat(9000)]],
])('takes no %s', (_, insides) => {
  expect(insides.filter((inside) => isPlainVector(svg(inside)))).toEqual([]);
});

it('counts by the size at which the browser shows it', () => {
  const sizes = ['viewBox="0 0 9 9"', 'viewBox="0 0 99" width="9"', 'viewBox="0,,0 99 99" width="9"', 'height="9"'];
  expect(sizes.filter((size) => isPlainVector(svg('', size)))).toEqual([]);
});

it('takes nothing that isn’t there to be read', () => {
  const others = ['<!DOCTYPE svg [<!ENTITY a "b">]><svg/>', '<?xml-stylesheet href="a"?><svg/>', '<p/>', ''];
  expect(others.filter(isPlainVector)).toEqual([]);
});

const XML = '<?xml version="1.0" encoding="UTF-8" standalone="no"?>';
const PUBLIC = 'PUBLIC "-//W3C//DTD SVG 1.1//EN"\n "http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd"';
const ENTITIES = '[\n\t<!ENTITY ns_svg "http://www.w3.org/2000/svg">\n\t<!-- ] -->\n]';

it.each([
  [true, `\ufeff${XML}\r\n<!-- Generator: a --><!DOCTYPE svg ${PUBLIC} ${ENTITIES}>\n<svg xmlns="&ns_svg;"/>`],
  [true, `${XML}<!DOCTYPE svg ${PUBLIC}><!-- Creator: b -->\n<?xml-stylesheet href="a.css"?><svg\n width="1"/>`],
  [true, "<!DOCTYPE svg:svg SYSTEM 'a.dtd'><svg:svg/>"],
  [true, '<!DOCTYPE svg><svg/>'],
  [false, '<!DOCTYPE html><html><svg/></html>'],
  [false, `<!DOCTYPE svg ${ENTITIES}><p/>`],
])('answers %s to whether it is a drawing, and leaves it to a frame: %s', (isDrawing, source) => {
  expect([isVector(source), isPlainVector(source)]).toEqual([isDrawing, false]);
});
