import { defaultPinyinConverter } from '@/framework/format/chinese/pinyin';
import { namesOf } from '@/im/channels/channelName';
import { buildLetterIndex, type LetterRow } from '../lists/letterIndex';
import { type Entry, entriesOf, type FilterMode, type GroupEntry, groupName, plainName, type Roster } from './roster';

export interface SearchResults {
  keyword: string;
  contacts: Entry[];
  groups: GroupEntry[];
}

/** One roster, ready to be listed by letter and searched. What costs time is done when it is first needed, and once. */
export class DirectoryIndex {
  readonly roster: Roster;
  readonly entries: Record<FilterMode, Entry[]>;
  readonly #letterRows: Partial<Record<FilterMode, LetterRow<Entry>[]>> = {};
  readonly #searchTexts = new Map<string, string>();

  constructor(roster: Roster, ownUid: string) {
    this.roster = roster;
    this.entries = entriesOf(roster, ownUid);
  }

  rowsOf(mode: FilterMode): LetterRow<Entry>[] {
    this.#letterRows[mode] ??= buildLetterIndex(this.entries[mode], ({ name }) => defaultPinyinConverter(name));
    return this.#letterRows[mode];
  }

  /** By a piece of any name or of its whole pinyin; initials find nothing. */
  search(keyword: string): SearchResults {
    const wanted = keyword.trim().toLowerCase();
    const matches = (name: string) => this.#searchTextOf(name).includes(wanted);
    return {
      keyword,
      contacts: this.entries.all.filter((entry) => namesOf(entry).some(matches)),
      groups: this.roster.myGroups.filter((group) => [group.name, groupName(group)].some(matches)),
    };
  }

  #searchTextOf(name: string): string {
    let text = this.#searchTexts.get(name);
    if (text === undefined) {
      const lowerCase = plainName(name).toLowerCase();
      text = `${lowerCase}\n${defaultPinyinConverter(lowerCase)}`;
      this.#searchTexts.set(name, text);
    }
    return text;
  }
}
