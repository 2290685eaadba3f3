// A file of its own, so that the pinyin tables are loaded with the composer and not with every message.
import { defaultPinyinConverter, matchesPinyin } from '@/framework/format/chinese/pinyin';
import { subscriberDisplayName } from '@/framework/people/displayName';
import type { Subscriber } from '@/imClient/records';
import { namesOf } from '../channels/channelName';
import { MENTION_LABEL_AIS, MENTION_LABEL_HUMANS, MENTION_UID_AIS, MENTION_UID_HUMANS } from './mentions';

export interface MentionDropdownItem {
  uid: string;
  name: string;
  isBot: boolean;
  sourceSpaceName?: string;
}

interface PickerInput<Member> {
  query: string;
  members?: readonly Member[];
  externalResolver(member: Member): { isExternal: boolean; sourceSpaceName?: string };
  includeBroadcastMentions?: boolean;
}

export function buildMentionDropdownItems<Member extends Pick<Subscriber, 'uid' | 'name' | 'remark' | 'orgData'>>({
  query,
  members = [],
  externalResolver,
  includeBroadcastMentions = true,
}: PickerInput<Member>): MentionDropdownItem[] {
  const typed = query.trim().toLowerCase();
  const broadcasts = [
    { uid: MENTION_UID_HUMANS, name: MENTION_LABEL_HUMANS, isBot: false },
    { uid: MENTION_UID_AIS, name: MENTION_LABEL_AIS, isBot: true },
  ];
  const matches = (name: string) => name.toLowerCase().includes(typed) || matchesPinyin(name, typed);
  // The viewer may know them by a remark, which the others are not to read.
  const listed = members.filter((member) => !typed || namesOf(member).some(matches));
  const found = closestFirst(listed, typed, namesOf).map((member) => {
    const { isExternal, sourceSpaceName = '' } = externalResolver(member);
    return {
      uid: member.uid,
      name: subscriberDisplayName(member),
      isBot: member.orgData?.robot === 1,
      sourceSpaceName: isExternal ? sourceSpaceName : '',
    };
  });
  return includeBroadcastMentions && !typed ? [...broadcasts, ...found] : found;
}

/** What reads as typed, then what begins so, then the rest, each in the order given. */
export function closestFirst<Item>(
  items: readonly Item[],
  typed: string,
  namesOf: (item: Item) => readonly string[],
): readonly Item[] {
  const wanted = typed.toLowerCase();
  if (!wanted) return items;
  const isTyped = (name: string) => name.toLowerCase() === wanted || defaultPinyinConverter(name) === wanted;
  // Nobody can type the blank behind a first name.
  const isWhole = (name: string) => isTyped(name) || name.split(/[\s[(（]/, 1).some(isTyped);
  const begins = (name: string) => matchesPinyin(`^${name}`, `^${wanted}`);
  const rankOf = (names: readonly string[]) => (names.some(isWhole) ? 0 : names.some(begins) ? 1 : 2);
  const ranked = items.map((item) => ({ item, rank: rankOf(namesOf(item)) }));
  return ranked.sort((a, b) => a.rank - b.rank).map(({ item }) => item);
}
