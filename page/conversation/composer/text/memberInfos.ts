import { isRealnameVerified, subscriberDisplayName } from '@/framework/people/displayName';
import { textOf } from '@/imClient/contents';
import type { Subscriber } from '@/imClient/records';

/** One of the names that a member can be mentioned by, and the label that the mention then shows. */
export interface MentionMemberInfo {
  uid: string;
  name: string;
  label: string;
}

export function buildMemberInfos(members: readonly Subscriber[]): MentionMemberInfo[] {
  return members.flatMap((member) => {
    const { uid, name, remark, orgData } = member;
    const label = subscriberDisplayName(member) || uid;
    const isVerified = orgData?.robot !== 1 && isRealnameVerified({ realname_verified: orgData?.realname_verified });
    const realName = isVerified ? textOf(orgData?.real_name).trim() : '';
    const names = new Set([remark || name || uid, name, realName].filter(Boolean));
    return Array.from(names, (known) => ({ uid, name: known, label }));
  });
}

/** A pasted mention is believed only when it shows one of the names of the member whom it would alert. */
export function isMentionOfMember(uid: string, label: string, members: readonly Subscriber[]): boolean {
  const infos = buildMemberInfos(members.filter((member) => member.uid === uid));
  return infos.some((info) => info.name === label || info.label === label);
}
