/** The client's avatar colours: letters in the light and in the dark theme. */
const HUES = [
  ['#6a35c9', '#c3a8ff'],
  ['#2459ad', '#97bdf8'],
  ['#0b6a66', '#74cdc6'],
  ['#3c691c', '#a5cf83'],
  ['#8a4b0c', '#e8b27a'],
  ['#a62f63', '#f3a0c0'],
] as const;
const GREY = ['#4c4957', '#bfbcca'] as const;
const SURFACE = ['#ffffff', '#1b1b22'] as const;

const HAN = /\p{Script=Han}/u;
const graphemes = new Intl.Segmenter();

function characters(text: string): string[] {
  return [...graphemes.segment(text.trim())].map(({ segment }) => segment);
}

export function firstCharacter(name: string): string {
  return (characters(name)[0] ?? '').toUpperCase();
}

/** "Ann Lee" gives "AL"; a Chinese name its last character, since many share the first. */
export function initialsOf(name: string): string {
  const last = characters(name).at(-1) ?? '';
  if (HAN.test(last)) return last;
  const [first = '', ...others] = name.trim().split(/\s+/);
  return firstCharacter(first) + firstCharacter(others.at(-1) ?? '');
}

export function hueOf(id: string): number {
  return [...id].reduce((sum, character) => (sum * 31 + character.charCodeAt(0)) % 65_521, 0);
}

/**
 * Letters on a tint of their colour; grey without a hue. The picture follows the colour scheme of the page that
 * shows it, and is opaque, so that it stays legible where a browser doesn't pass the scheme on.
 */
export function drawAvatar(text: string, hue?: number): string {
  const [light, dark] = hue === undefined ? GREY : (HUES[hue % HUES.length] ?? GREY);
  // Grey needs more, or it would vanish on a hovered row.
  const tint = hue === undefined ? 0.2 : 0.14;
  const letters = characters(text.replace(/\p{Cc}/gu, ''))
    .slice(0, 4)
    .join('');
  const ems = characters(letters).reduce((sum, character) => sum + (/^[ -~]$/.test(character) ? 0.7 : 1), 0);
  const fontSize = Math.min(40, Math.round(76 / ems));
  const escaped = letters.replace(/[<>&]/g, (character) => `&#${character.charCodeAt(0)};`);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100" viewBox="0 0 100 100">
<style>svg{color:${light};fill:${SURFACE[0]}}@media (prefers-color-scheme:dark){svg{color:${dark};fill:${SURFACE[1]}}}</style>
<rect width="100" height="100"/>
<rect width="100" height="100" fill="currentColor" opacity="${tint}"/>
<text x="50" y="50" dy=".36em" fill="currentColor" text-anchor="middle" font-size="${fontSize}" font-weight="600" font-family="Inter,system-ui,'PingFang SC','Microsoft YaHei','Noto Sans CJK SC',sans-serif">${escaped}</text>
</svg>`;
}
