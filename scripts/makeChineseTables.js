// Writes the pinyin and script tables of page/framework/format/chinese/. The page needs a small part of what the two
// libraries hold, so it ships these tables instead. Run it again after updating either library.
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { Converter } from 'opencc-js/t2cn';
import { pinyin } from 'pinyin-pro';

/** Where the library's first reading is not the one under which people look for a name. */
const PREFERRED_READINGS = new Map(Object.entries({ 曾: 'zeng', 长: 'chang', 沈: 'shen', 翟: 'zhai', 朴: 'piao' }));

/** Popular in given names, though outside GB 2312. */
const NAME_CHARACTERS = '喆堃玥珺旻昇赟祎璟瑄垚犇燊镕翀弢甯浛沄芃彧珅琍瑢婧嫚晞暐炘烜珮玙禛翾芮蒨霂骉龑'.split('');

function gb2312Characters() {
  const decoder = new TextDecoder('gbk');
  const characters = [];
  for (let row = 0xb0; row <= 0xf7; row++) {
    for (let cell = 0xa1; cell <= 0xfe; cell++) characters.push(decoder.decode(Uint8Array.of(row, cell)));
  }
  // The five unassigned cells at the end of the first level decode to private-use characters.
  return characters.filter((character) => /\p{Script=Han}/u.test(character));
}

/**
 * The toneless readings of a character, the usual one first.
 * @param {string} character
 */
function readingsOf(character) {
  const usual = PREFERRED_READINGS.get(character) ?? pinyin(character, { toneType: 'none' });
  const all = pinyin(character, { toneType: 'none', multiple: true, type: 'array' });
  const spelled = [usual, ...all].map((reading) => reading.replace('üe', 'ue').replace('ü', 'v').replace('ê', 'e'));
  return [...new Set(spelled)].filter((reading) => /^[a-z]+$/.test(reading));
}

/**
 * @param {string[]} characters
 * @param {(character: string) => string[]} readings
 */
function bySyllable(characters, readings) {
  /** @type {Record<string, string>} */
  const table = {};
  for (const character of characters.toSorted()) {
    for (const syllable of readings(character)) table[syllable] = (table[syllable] ?? '') + character;
  }
  return JSON.stringify(Object.fromEntries(Object.entries(table).sort(([a], [b]) => (a < b ? -1 : 1))));
}

/**
 * Traditional characters with their simplified forms in GB 2312.
 * @param {Set<string>} gb2312
 */
function scriptPairs(gb2312) {
  const converters = /** @type {const} */ (['t', 'tw', 'hk']).map((from) => Converter({ from, to: 'cn' }));
  const pairs = [];
  for (let code = 0x4e00; code <= 0x9fff; code++) {
    const traditional = String.fromCharCode(code);
    const simplified = converters.map((convert) => convert(traditional)).find((form) => form !== traditional);
    if (!simplified || !gb2312.has(simplified)) continue;
    // 乾 also is a simplified character with a reading of its own: in a name it must not become 干.
    if (gb2312.has(traditional) && readingsOf(traditional)[0] !== readingsOf(simplified)[0]) continue;
    pairs.push({ traditional, simplified });
  }
  return pairs;
}

/**
 * @param {string} name
 * @param {string[]} declarations
 */
function writeTable(name, ...declarations) {
  const path = fileURLToPath(new URL(`../page/framework/format/chinese/${name}`, import.meta.url));
  writeFileSync(path, `${['// Written by scripts/makeChineseTables.js.', ...declarations].join('\n\n')}\n`);
  execFileSync('npx', ['biome', 'format', '--write', path], { stdio: 'inherit' });
}

const gb2312 = new Set(gb2312Characters());
const furtherCharacters = [...new Set([...gb2312, ...NAME_CHARACTERS])];
const pairs = scriptPairs(gb2312);

writeTable(
  'pinyinTable.ts',
  `/** The characters of GB 2312, each under its usual reading. */
  export const USUAL_READINGS = ${bySyllable([...gb2312], (character) => readingsOf(character).slice(0, 1))};`,
  `/** Their other readings, and characters beyond GB 2312 that are popular in names. */
  export const FURTHER_READINGS = ${bySyllable(furtherCharacters, (character) => readingsOf(character).slice(gb2312.has(character) ? 1 : 0))};`,
);
writeTable(
  'scriptTable.ts',
  `export const TRADITIONAL = '${pairs.map((pair) => pair.traditional).join('')}';`,
  `/** The simplified form of the traditional character at the same position. */
  export const SIMPLIFIED = '${pairs.map((pair) => pair.simplified).join('')}';`,
);
