// Draws the pictures of page/public/emoji/ and page/public/identity_icon/. Run it again after changing the tables
// of page/im/emoji/builtInEmoji.js or updating the picture set.
import { mkdirSync, writeFileSync } from 'node:fs';
import { chars, icons, info } from '@iconify-json/fluent-emoji-flat';
import { chromium } from 'playwright-core';
import { BUILTIN_CUSTOM_EMOJIS, UNICODE_EMOJIS } from '../page/im/emoji/builtInEmoji.js';
import { findChromium } from './lib/install.js';

/**
 * The closing slash matters: without it, relative paths would resolve beside the folder instead of
 * inside it.
 */
const PUBLIC = new URL('../page/public/', import.meta.url);
/** Sharp on a dense screen up to the size of an emoji that stands alone in a message. */
const EMOJI_PIXELS = 80;

/** @type {Record<string, string>} */
const CUSTOM_MOTIFS = { custom_mission: '🎯', custom_action: '🚀', custom_taste: '💎', custom_shangfang: '🗡' };

/**
 * Width and height set the pixels of the finished picture, and the viewBox the units of the
 * drawing: 54 pixels over 18 units gives 3 pixels per unit, as does 144 over 48.
 */
const IDENTITY_ICONS = {
  official: `<svg xmlns="http://www.w3.org/2000/svg" width="54" height="54" viewBox="0 0 18 18">
    <circle cx="9" cy="9" r="8" fill="#2f7de1"/>
    <path d="m5.5 9.2 2.4 2.4 4.6-4.9" fill="none" stroke="#fff" stroke-width="1.7" stroke-linecap="round" stroke-linejoin="round"/></svg>`,
  visitor: `<svg xmlns="http://www.w3.org/2000/svg" width="144" height="72" viewBox="0 0 48 24">
    <rect x="1" y="2" width="46" height="20" rx="10" fill="#7a8494"/>
    <g fill="none" stroke="#fff" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round">
    <circle cx="18" cy="9" r="2.6"/><path d="M13 18a5 4.2 0 0 1 10 0M27 12h8m-3-3 3 3-3 3"/></g></svg>`,
};

const LICENCE = `The pictures in this folder are drawn from ${info.name} (${info.author.url}).

MIT License

Copyright (c) ${info.author.name}.

Permission is hereby granted, free of charge, to any person obtaining a copy of this software and associated
documentation files (the "Software"), to deal in the Software without restriction, including without limitation the
rights to use, copy, modify, merge, publish, distribute, sublicense, and/or sell copies of the Software, and to permit
persons to whom the Software is furnished to do so, subject to the following conditions:

The above copyright notice and this permission notice shall be included in all copies or substantial portions of the
Software.

THE SOFTWARE IS PROVIDED "AS IS", WITHOUT WARRANTY OF ANY KIND, EXPRESS OR IMPLIED, INCLUDING BUT NOT LIMITED TO THE
WARRANTIES OF MERCHANTABILITY, FITNESS FOR A PARTICULAR PURPOSE AND NONINFRINGEMENT. IN NO EVENT SHALL THE AUTHORS OR
COPYRIGHT HOLDERS BE LIABLE FOR ANY CLAIM, DAMAGES OR OTHER LIABILITY, WHETHER IN AN ACTION OF CONTRACT, TORT OR
OTHERWISE, ARISING FROM, OUT OF OR IN CONNECTION WITH THE SOFTWARE OR THE USE OR OTHER DEALINGS IN THE SOFTWARE.
`;

/**
 * @param {string} emoji
 * @returns {string}
 */
function svgOf(emoji) {
  // The set lacks this one hand, so its twin is mirrored.
  if (emoji === '👉') return svgOf('👈').replace(/>(.*)<\/svg>/s, '><g transform="matrix(-1 0 0 1 32 0)">$1</g></svg>');
  // Only the first code point counts, so 🎯 gives 1f3af. The set may list a character under its
  // bare code or with the variation selector fe0f, so both are tried.
  const code = emoji.codePointAt(0)?.toString(16);
  const name = chars[`${code}`] ?? chars[`${code}-fe0f`] ?? '';
  // An alias has no drawing of its own and leads to its parent's; any other name is looked up as
  // it is.
  const icon = icons.icons[icons.aliases?.[name]?.parent ?? name];
  // A custom emoji without an entry in CUSTOM_MOTIFS arrives as an empty string, finds no icon and
  // stops the script here as well.
  if (!icon) throw new Error(`The picture set has no ${emoji} (${code})`);
  // An icon states its size only where it differs from that of the whole set.
  const box = `0 0 ${icon.width ?? icons.width} ${icon.height ?? icons.height}`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${EMOJI_PIXELS}" height="${EMOJI_PIXELS}" viewBox="${box}">${icon.body}</svg>`;
}

/**
 * Runs in the browser.
 * @param {string} svg
 */
async function toBase64Png(svg) {
  // Playwright sends this function to the page as source text, so it can use its argument and the
  // browser's globals, but no constant or import of this module.
  const image = new Image();
  // Unescaped, the # of a colour would begin the URL's fragment and cut the drawing short.
  image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
  // The size and the pixels are there only once the image is decoded.
  await image.decode();
  const canvas = Object.assign(document.createElement('canvas'), { width: image.width, height: image.height });
  canvas.getContext('2d')?.drawImage(image, 0, 0);
  // Drops the prefix up to the comma, which leaves the bare base64 that writeFileSync decodes.
  return canvas.toDataURL().replace(/^.*,/, '');
}

/**
 * The drawings are all put together before the browser starts, so an emoji that the set lacks ends
 * the script before any file is written.
 */
const pictures = [
  ...UNICODE_EMOJIS.map(({ key, baseId }) => ({ path: `emoji/${baseId}`, svg: svgOf(key) })),
  ...BUILTIN_CUSTOM_EMOJIS.map(({ baseId }) => ({ path: `emoji/${baseId}`, svg: svgOf(CUSTOM_MOTIFS[baseId] ?? '') })),
  ...Object.entries(IDENTITY_ICONS).map(([name, svg]) => ({ path: `identity_icon/${name}`, svg })),
];

const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const page = await browser.newPage();
  for (const { path, svg } of pictures) {
    // An identity icon's path leads to another folder than an emoji's, so the folder is derived
    // from each file and made if need be.
    const file = new URL(`${path}.png`, PUBLIC);
    mkdirSync(new URL('.', file), { recursive: true });
    writeFileSync(file, await page.evaluate(toBase64Png, svg), 'base64');
  }
  // Comes after the loop, which has made the emoji folder by then.
  writeFileSync(new URL('emoji/LICENSE.txt', PUBLIC), LICENCE);
} finally {
  // Also runs when a picture fails, so that no browser process stays behind.
  await browser.close();
}
console.log(`${pictures.length} pictures written`);
