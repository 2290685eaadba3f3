import { FURTHER_READINGS, USUAL_READINGS } from './pinyinTable';
import { toSimplized } from './toSimplized';

const usualReadings = byCharacter(USUAL_READINGS);
const furtherReadings = byCharacter(FURTHER_READINGS);

/**
 * The key by which names are sorted, grouped under letters and searched: 张三 gives `ZhangSan`, "Li 四" `Li-Si`.
 * It knows simplified characters only, so pass a name through `toSimplized` first.
 */
export function getPinyin(text: string): string {
  return text
    .replace(/[^a-zA-Z0-9 -]/g, (character) => capitalize(usualReadings.get(character)?.[0] ?? ''))
    .replace(/[ -]+/g, '-');
}

/** Ten thousand names are made of far fewer characters, so each is converted once. */
const convertedCharacters = new Map<string, string>();

/** The pinyin of a text in either script, in lower case: 張三 gives `zhangsan`. Lists search it by substring. */
export function defaultPinyinConverter(text: string): string {
  let pinyin = '';
  for (const character of text) {
    let piece = convertedCharacters.get(character);
    if (piece === undefined) {
      piece = getPinyin(toSimplized(character)).toLowerCase();
      convertedCharacters.set(character, piece);
    }
    if (piece !== '-' || !pinyin.endsWith('-')) pinyin += piece;
  }
  return pinyin;
}

/**
 * Whether the query spells a run of the name's characters, each by itself or by the beginning of any of its readings:
 * 张小明 is found by "zhangxiaoming", "zxm", "xiaom" and "张xm". Case, blanks and apostrophes don't count.
 */
export function matchesPinyin(name: string, query: string): boolean {
  const typed = comparable(query).replaceAll('ü', 'v');
  if (!typed) return false;

  // How much of the query the runs that end at the present character have spelled; a run may begin anywhere.
  let positions = new Set<number>();
  for (const character of comparable(name)) {
    const spellings = spellingsOf(character);
    const next = new Set<number>();
    for (const position of positions.add(0)) {
      for (const spelling of spellings) {
        for (let end = 0; end < spelling.length && spelling[end] === typed[position + end]; end++) {
          next.add(position + end + 1);
        }
      }
    }
    if (next.has(typed.length)) return true;
    positions = next;
  }
  return false;
}

function spellingsOf(character: string): string[] {
  const readings = [...(usualReadings.get(character) ?? []), ...(furtherReadings.get(character) ?? [])];
  // People type ü as v or as u, whichever their input method taught them.
  const withEitherU = readings.flatMap((reading) => [
    reading,
    reading.replace('v', 'u'),
    reading.replace(/^([ln])ue$/, '$1ve'),
  ]);
  return [...new Set([character.replace('ü', 'v'), ...withEitherU])];
}

function comparable(text: string): string {
  return toSimplized(text)
    .toLowerCase()
    .replace(/[\s'’]/g, '');
}

function byCharacter(table: Record<string, string>): Map<string, string[]> {
  const readings = new Map<string, string[]>();
  for (const [syllable, characters] of Object.entries(table)) {
    for (const character of characters) readings.set(character, [...(readings.get(character) ?? []), syllable]);
  }
  return readings;
}

function capitalize(syllable: string): string {
  return syllable.charAt(0).toUpperCase() + syllable.slice(1);
}
