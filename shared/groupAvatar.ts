// The generated picture of a group. The service draws the stored one with these rules, the page its preview.

export interface GroupAvatarColor {
  /** What is stored with a group. */
  index: number;
  /** The text, the border and the front figure. */
  main: string;
  fill: string;
  /** The rear figure. */
  iconBack: string;
}

const FIRST_COLOR: GroupAvatarColor = { index: 0, main: '#14C0FF', fill: '#ECF9FE', iconBack: '#7EDAFB' };

export const FALLBACK_PALETTE: readonly GroupAvatarColor[] = [
  FIRST_COLOR,
  { index: 1, main: '#00D6B9', fill: '#EAFAF8', iconBack: '#64E8D6' },
  { index: 2, main: '#34C724', fill: '#F0FBEF', iconBack: '#8EE085' },
  { index: 3, main: '#B3D600', fill: '#F7FAE5', iconBack: '#D2E76A' },
  { index: 4, main: '#FFC60A', fill: '#FDF9ED', iconBack: '#F7DC82' },
  { index: 5, main: '#FF8800', fill: '#FFF5EB', iconBack: '#FFBA6B' },
  { index: 6, main: '#F01D94', fill: '#FEF1F8', iconBack: '#F57AC0' },
  { index: 7, main: '#D136D1', fill: '#FCEEFC', iconBack: '#E58FE5' },
  { index: 8, main: '#7F3BF5', fill: '#F6F1FE', iconBack: '#AD82F7' },
  { index: 9, main: '#4954E6', fill: '#F2F3FD', iconBack: '#7B83EA' },
];

export const MAX_VISIBLE = 4;

const INVISIBLE = /[\s\p{Cc}\u200b-\u200f]/u;
const WIDE = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\uff00-\uff60]/u;

const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte;
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? 0xedb88320 ^ (crc >>> 1) : crc >>> 1;
  return crc;
});

function colorAt(palette: readonly GroupAvatarColor[], position: number): GroupAvatarColor {
  return palette[position] ?? palette[0] ?? FIRST_COLOR;
}

/** The CRC-32 of the seed, which is the group's id. */
export function colorIndexForSeed(seed: string, count: number): number {
  let crc = 0xffffffff;
  for (const byte of new TextEncoder().encode(seed)) crc = (CRC_TABLE[(crc ^ byte) & 0xff] ?? 0) ^ (crc >>> 8);
  return count > 0 ? (~crc >>> 0) % count : 0;
}

/** For a group that has no id yet. */
export function colorIndexForName(name: string, count: number): number {
  const hash = [...name].reduce((sum, character) => (sum * 31 + (character.codePointAt(0) ?? 0)) >>> 0, 0);
  return count > 0 ? hash % count : 0;
}

const visibleOf = (text: string) => [...text].filter((character) => !INVISIBLE.test(character));

export function visibleCount(text: string): number {
  return visibleOf(text).length;
}

export function cleanAvatarText(text: string): string {
  return visibleOf(text).slice(0, MAX_VISIBLE).join('');
}

export function groupNameText(name: string): string {
  const visible = visibleOf(name);
  const wide = visible.filter((character) => WIDE.test(character));
  if (wide.length > 0) return wide.slice(0, 2).join('');
  return /^\d+$/.test(visible.join('')) ? visible.slice(0, 2).join('') : initials(name, 2);
}

/** The first letter of each word, past any digits that it begins with. */
function initials(text: string, max: number): string {
  const words = text.match(/\p{L}[\p{L}\p{N}]*/gu) ?? [];
  return words
    .slice(0, max)
    .map(([first = '']) => first.toUpperCase())
    .join('');
}

export function groupAvatarLines(text: string): string[] {
  const characters = [...text];
  if (characters.length <= 2 || !WIDE.test(text)) return [text];
  const half = Math.floor(characters.length / 2);
  return [characters.slice(0, half).join(''), characters.slice(half).join('')];
}

export function avatarTextFontSize(size: number, lines: string[]): number {
  const longest = Math.max(1, ...lines.map((line) => [...line].length));
  const factor = lines.length > 1 ? 0.3 : ([0.48, 0.4, 0.33][longest - 1] ?? 0.27);
  return Math.max(12, Math.round(size * factor));
}

export interface GroupAvatarDesign {
  avatarText?: string;
  /** Automatic when absent: by the seed, or by the name without one. */
  colorIndex?: number;
  colorSeed?: string;
  name?: string;
  /** Without a text the name gives one; otherwise two figures are drawn. */
  nameAsFallback?: boolean;
}

/** As SVG. In a dark page the pale ground gives way to a tint of the main colour. */
export function drawGroupAvatar(design: GroupAvatarDesign, size: number, palette = FALLBACK_PALETTE): string {
  const { avatarText = '', colorIndex = -1, colorSeed, name = '', nameAsFallback } = design;
  const automatic = colorSeed ? colorIndexForSeed(colorSeed, palette.length) : colorIndexForName(name, palette.length);
  const color = colorAt(palette, colorIndex >= 0 ? colorIndex : automatic);
  const text = cleanAvatarText(avatarText) || (nameAsFallback ? groupNameText(name) : '');
  const [main, fill, back] = [color.main, color.fill, color.iconBack].map(escapeXml);
  const dark = `.ground{fill:color-mix(in srgb,${main} 16%,#1b1b22)}text{fill:${back}}`;

  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 ${size} ${size}">
<style>@media (prefers-color-scheme:dark){${dark}}</style>
<rect class="ground" x=".75" y=".75" width="${size - 1.5}" height="${size - 1.5}" rx="${size * 0.3 - 0.75}" fill="${fill}" stroke="${main}" stroke-width="1.5"/>
<g fill="${main}">${text ? drawText(groupAvatarLines(text), size) : drawFigures(size, back)}</g>
</svg>`;
}

function drawText(lines: string[], size: number): string {
  const fontSize = avatarTextFontSize(size, lines);
  const font = `font-size="${fontSize}" font-weight="600" font-family="Inter,system-ui,'PingFang SC','Microsoft YaHei','Noto Sans CJK SC',sans-serif"`;
  const drawn = lines.map((line, index) => {
    const y = size / 2 + (index - (lines.length - 1) / 2) * fontSize * 1.05;
    return `<text x="${size / 2}" y="${y}" dy=".36em" text-anchor="middle" ${font}>${escapeXml(line)}</text>`;
  });
  return drawn.join('');
}

function drawFigures(size: number, back = ''): string {
  const side = Math.round(size * 0.62);
  const offset = (size - side) / 2;
  return `<svg x="${offset}" y="${offset}" width="${side}" height="${side}" viewBox="0 0 24 24">
<g fill="${back}"><circle cx="15.5" cy="8.2" r="3.1"/><path d="M10 18.4a5.6 5.6 0 0 1 11.2 0Z"/></g>
<circle cx="9" cy="8.8" r="3.4"/><path d="M2.8 19.6a6.2 6.2 0 0 1 12.4 0Z"/></svg>`;
}

/** Half a character or U+FFFE would make the whole picture unreadable. */
function escapeXml(text: string): string {
  return text
    .replace(/[\p{Cs}\ufffe\uffff]/gu, '\ufffd')
    .replace(/[<>&"]/g, (character) => `&#${character.charCodeAt(0)};`);
}
