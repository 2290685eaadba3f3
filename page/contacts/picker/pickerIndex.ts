import { defaultPinyinConverter } from '@/framework/format/chinese/pinyin';
import { type NamedRecord, namesOf } from '@/im/channels/channelName';
import { getLetterFromPinyin, type LetterRow, withLetterMarks } from '../lists/letterIndex';

export interface IndexTableItem extends Pick<NamedRecord, 'orgData'> {
  /** The person's uid. */
  id: string;
  name: string;
  avatar?: string;
  robot?: boolean;
}

/**
 * Those whom the text finds by a piece of any name, as the viewer knows them, under "#" and then A to Z. Within a letter
 * they keep their order.
 */
export function pickerRows(items: readonly IndexTableItem[], text = ''): LetterRow<IndexTableItem>[] {
  const wanted = text.trim().toLowerCase();
  const rows = items.flatMap((item) => {
    const names = namesOf({ ...item, uid: item.id });
    if (!names.join('\n').toLowerCase().includes(wanted)) return [];
    const name = names[0] ?? item.name;
    return { item: { ...item, name }, letter: getLetterFromPinyin(defaultPinyinConverter(name)) };
  });
  return withLetterMarks(rows.sort((a, b) => a.letter.charCodeAt(0) - b.letter.charCodeAt(0)));
}
