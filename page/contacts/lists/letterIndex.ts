const OTHER_LETTER = '#';

export interface LetterRow<Item> {
  item: Item;
  letter: string;
  /** On the first row of each letter. */
  showLetter: boolean;
}

/** "A" to "Z", or "#" for whatever else a pinyin begins with. */
export function getLetterFromPinyin(pinyin: string): string {
  return /^[a-z]/i.test(pinyin) ? pinyin.charAt(0).toUpperCase() : OTHER_LETTER;
}

/** For items that stand letter by letter already. */
export function withLetterMarks<Item>(rows: readonly { item: Item; letter: string }[]): LetterRow<Item>[] {
  return rows.map(({ item, letter }, index) => ({ item, letter, showLetter: letter !== rows[index - 1]?.letter }));
}

/** From A to Z, with "#" last. Items with the same pinyin keep their order. */
export function buildLetterIndex<Item>(items: readonly Item[], pinyinOf: (item: Item) => string): LetterRow<Item>[] {
  const rows = items.map((item) => {
    const pinyin = pinyinOf(item);
    const letter = getLetterFromPinyin(pinyin);
    return { item, letter, key: letter === OTHER_LETTER ? `~${pinyin}` : pinyin };
  });
  // A pinyin holds only "-", digits and small letters. Their codes are in order, and "~" follows them all.
  return withLetterMarks(rows.sort((a, b) => (a.key < b.key ? -1 : Number(a.key > b.key))));
}
