import { defaultPinyinConverter } from '@/framework/format/chinese/pinyin';
import { namesOf } from '@/im/channels/channelName';
import { textOf } from '@/imClient/contents';
import type { Subscriber } from '@/imClient/records';

export type MemberSearch = (query: string) => Subscriber[];

/** Finds members by any part of their id or names, or of the pinyin of these. The first query builds the index. */
export function createChannelSettingMemberSearch(members: readonly Subscriber[]): MemberSearch {
  let index: { member: Subscriber; text: string }[] | undefined;
  return (query) => {
    const wanted = query.trim().toLowerCase();
    index ??= members.map((member) => ({ member, text: searchTextOf(member) }));
    return index.filter(({ text }) => text.includes(wanted)).map(({ member }) => member);
  };
}

/** One value on each line, so that no query matches across two. */
function searchTextOf(member: Subscriber): string {
  const names = [member.uid, textOf(member.orgData?.real_name), ...namesOf(member)];
  const values = names.map((value) => value.trim().toLowerCase());
  return [...values, ...values.map(defaultPinyinConverter)].join('\n');
}
