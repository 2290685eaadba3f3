// A few letters of an SVG can take minutes to draw, by a filter, by dashes of a thousandth or by parts that show each
// other. So the page draws only what icons, avatars and simple charts are made of.

const PARTS =
  /^(?:g|defs|title|desc|style|text|tspan|path|rect|circle|ellipse|line|polyline|polygon|stop|(?:linear|radial)Gradient)$/;
/** In the avatar of a group, at its three sizes. Any other drawing within a drawing could be enlarged. */
const FIGURES = `[viewBox="0 0 48 48"] > g > svg[width="30"][viewBox="0 0 24 24"],
  [viewBox="0 0 56 56"] > g > svg[width="35"][viewBox="0 0 24 24"],
  [viewBox="0 0 136 136"] > g > svg[width="84"][viewBox="0 0 24 24"]`;

type Kind = readonly [names: RegExp, values: RegExp];

/** As attributes and in styles: no address outside, and no font in which every letter is an emoji. */
const LOOKS: Kind = [
  /^(?:color|display|visibility|clip-rule|text-anchor|dominant-baseline|pointer-events|(?:shape|text)-rendering|enable-background|font-(?:family|size|style|weight)|(?:fill|stop|stroke(?!-dasharray))[\w-]*)$/,
  /^(?!.*moji)(?:[\w\s.,#%'"-]|(?:url|rgba?|hsla?|color-mix)\([\w\s.,#%-]*\))*$/is,
];
const ATTRIBUTES: readonly Kind[] = [
  LOOKS,
  [/^(?:opacity|offset|gradient\w+)$/, /^/],
  [/^(?:width|height|r|[cdfr]?[xy][12]?)$/, /^-?[\d.]+(?:px|em|%)?$/],
  [/^(?:d|points)$/, /^[\d\s.,a-z+-]*$/i],
  [/^stroke-dasharray$/, /^[\d\s.,]+$/],
  // Moved, turned and mirrored, but never enlarged
  [/^transform$/, /^(?:(?:translate|rotate)\([^()]*\)|scale\(-?1[\s,]-?1\)|matrix\(-?1 0 0 -?1 [^()]*\)|\s)*$/],
  [/^viewBox$/, /^(?:-?\d+(?:\.\d+)?(?:, ?| )){3}\d+(?:\.\d+)?$/],
  // These change nothing, and drawing programs leave many.
  [/^(?:xmlns|id|class|type|role|version|focusable|t|(?:p|aria|data)-.+|(?!.*href).+:.+)$/, /^/],
];
const SELECTOR = /^(?:[\w\s.,#*-]*|\s*@media\s*\(prefers-color-scheme:\s*(?:dark|light)\)\s*)$/;

const MAX_LENGTH = 8192;
/** Letters without a size would be larger than a smaller picture. */
const MIN_SIDE = 12;
/** All coordinates together, in sides of the picture. A curve that leads far outside takes long. */
const MAX_WAY = 1000;
const MAX_DASHES = 30_000;
/** Layers and emoji. Each takes some 20 ms in a card. */
const MAX_SLOW = 6;

/** Blanks, processing instructions, comments and a document type with its entities may stand before the root. */
const PROLOGUE = /\s+|<\?.*?\?>|<!--.*?-->|<!DOCTYPE[^[>]*(?:\[.*?\]\s*)?>/gsy;
const SVG_ROOT = /^<(?:[\w.-]+:)?svg[\s/>]/i;
/** They bring in what the parsed source doesn't show. */
const ELSEWHERE = /<!DOCTYPE|<\?xml-stylesheet/;

export function isVector(source: string): boolean {
  return SVG_ROOT.test(source.replace(PROLOGUE, ''));
}

/** Whether the page itself can draw an SVG. */
export function isPlainVector(source: string): boolean {
  if (source.length > MAX_LENGTH || ELSEWHERE.test(source)) return false;
  const root = new DOMParser().parseFromString(source, 'image/svg+xml').documentElement;
  const parts = [...root.querySelectorAll('*')];
  const isKnown =
    root.localName === 'svg' && parts.every((part) => PARTS.test(part.localName) || part.matches(FIGURES));
  return isKnown && [root, ...parts].every(looksPlain) && isSoonDrawn(root);
}

function looksPlain({ localName, attributes, textContent }: Element): boolean {
  if (localName === 'style' && !isPlainStyle(textContent)) return false;
  return [...attributes].every(({ name, value }) =>
    name === 'style' ? isPlainStyle(value) : ATTRIBUTES.some((kind) => isOf(kind, name, value)),
  );
}

function isPlainStyle(css: string): boolean {
  return css.split(/[{};]/).every((piece) => {
    const [, name, value = ''] = /^\s*([\w-]+)\s*:(.*)$/s.exec(piece) ?? [];
    return name ? isOf(LOOKS, name, value) : SELECTOR.test(piece);
  });
}

const isOf = ([names, values]: Kind, name: string, value: string) => names.test(name) && values.test(value);

/** Many plain parts, or large ones, can still take seconds. */
function isSoonDrawn(root: Element): boolean {
  const source = root.outerHTML;
  const side = Math.min(...[root, ...root.querySelectorAll('svg')].map(sideOf));
  const places = source.match(/(?<= (?:d|points|transform|width|height|r|[cdfr]?[xy][12]?)=")[^"]+/g) ?? [];
  const way = numbersIn(places.join(' ')).reduce((total, number) => total + number, 0);
  const dashes = source.match(/(?<=stroke-dasharray=")[^"]+/g) ?? [];
  const letterSizes = [...source.matchAll(/font-size\s*[:=]["\s]*([\d.]+(?=px)|[^\s"';}]+)/gi)];
  const slow = source.match(/ opacity=|\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3/gu) ?? [];
  return (
    side >= MIN_SIDE &&
    way <= MAX_WAY * side &&
    way <= MAX_DASHES * Math.min(...numbersIn(dashes.join(' '))) &&
    letterSizes.every(([, size]) => Number(size) <= side) &&
    slow.length <= MAX_SLOW
  );
}

function sideOf(drawing: Element): number {
  const [box, ...size] = ['viewBox', 'width', 'height'].map((name) => drawing.getAttribute(name));
  return Math.min(...numbersIn(box ?? [100, ...size].join(' ')).slice(-2));
}

const numbersIn = (text: string) => (text.match(/(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/gi) ?? []).map(Number);
