import { defaultPinyinConverter } from '@/framework/format/chinese/pinyin';
import { getLetterFromPinyin, type LetterRow, withLetterMarks } from '../lists/letterIndex';

export interface IndexTableItem {
  /** The person's uid. */
  id: string;
  name: string;
  avatar?: string;
  robot?: boolean;
}

const letters = new WeakMap<IndexTableItem, string>();

function letterOf(item: IndexTableItem): string {
  const letter = letters.get(item) ?? getLetterFromPinyin(defaultPinyinConverter(item.name));
  letters.set(item, letter);
  return letter;
}

/** The items whose name holds the text, under "#" and then A to Z. Within a letter they keep their order. */
export function pickerRows(items: readonly IndexTableItem[], text = ''): LetterRow<IndexTableItem>[] {
  const wanted = text.trim().toLowerCase();
  const rows = items
    .filter(({ name }) => name.toLowerCase().includes(wanted))
    .map((item) => ({ item, letter: letterOf(item) }));
  return withLetterMarks(rows.sort((a, b) => a.letter.charCodeAt(0) - b.letter.charCodeAt(0)));
}
