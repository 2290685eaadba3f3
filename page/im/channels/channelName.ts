import { getCurrentImChannelInfo, getCurrentImChannelSubscribers } from '@/framework/im/currentImChannels';
import { type NameFields, verifiedName } from '@/framework/people/displayName';
import { t } from '@/framework/text/i18n';
import { CHANNEL_TYPE_PERSON, type ChannelRef, owningGroupOf } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import type { ChannelInfo, Subscriber } from '@/imClient/records';
import { friendRemark } from './friendRemarks';

/** Empty when there is none. A title that only repeats the id is no name. */
export function getImChannelDisplayName(info: ChannelInfo | undefined): string {
  if (!info) return '';
  const title = textOf(info.title).trim();
  const chosen = textOf(info.orgData.remark).trim() || textOf(info.orgData.displayName).trim();
  return chosen || (title === info.channel.channelID ? '' : title);
}

/** What a record says of somebody. That of a group's member has their nickname there as `remark`. */
export interface NamedRecord {
  uid: string;
  name?: string;
  remark?: string;
  orgData?: NameFields;
}

/**
 * All names of somebody: the viewer's own remark, the nickname in the group, the verified real name, the account's. The
 * first is what the viewer reads, and each finds the person. What others get to read must not come from here.
 */
export function namesOf({ uid, name, remark, orgData }: NamedRecord): string[] {
  const info = getCurrentImChannelInfo({ channelID: uid, channelType: CHANNEL_TYPE_PERSON });
  const known = info?.orgData;
  const title = info?.title === uid ? '' : info?.title;
  const personal = [known?.remark ?? friendRemark(uid), remark, verifiedName(known), verifiedName(orgData)];
  const names = [...personal, known?.displayName, title, name, orgData?.name];
  return [...new Set(names.map((each) => textOf(each).trim()).filter(Boolean))];
}

/** As the viewer knows somebody in that chat. The name of a record counts for strangers alone. */
export function personName(uid: string, recorded = '', chat?: ChannelRef): string {
  const member = memberOf(uid, chat);
  return namesOf({ ...member, uid, name: member?.name || recorded })[0] ?? '';
}

/** As the viewer knows a group's member. */
export function memberName(member: Subscriber): string {
  return namesOf(member)[0] ?? member.uid;
}

/** The record of somebody in the chat's group, as far as the client holds it. */
export function memberOf(uid: string, chat: ChannelRef | undefined): Subscriber | undefined {
  const group = chat && owningGroupOf(chat);
  return group && getCurrentImChannelSubscribers(group).find((member) => member.uid === uid);
}

/** The viewer's remark for somebody, or else the name that is given, which may be their nickname in a group. */
export function remarkOr(uid: string, name = ''): string {
  return namesOf({ uid, remark: name })[0] ?? '';
}

/** The name, or why there is none. */
export function channelNameText({ info, loading }: { info?: ChannelInfo; loading: boolean }): string {
  return getImChannelDisplayName(info) || t(loading ? 'base.chatPage.loadingName' : 'base.chatPage.nameUnavailable');
}
