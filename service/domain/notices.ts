/*
 * Turns an event in a group into a message in the group's room. The kind picks the message type
 * and a sentence in two languages; the sentence keeps numbered placeholders, and the names that
 * fill them travel beside it in the payload.
 */
import { ContentType } from '../im/protocol';
import type { Service } from '../service';
import type { Group } from './groups';
import { post } from './posting';
import { groupRoom } from './rooms';
import { nameOf } from './users';

/** "{0}" is the one who acted, "{others}" those concerned. */
const NOTICES = {
  invited: { type: ContentType.membersAdded, zh: '{0}邀请{others}加入群聊', en: '{0} added {others}' },
  joined: { type: ContentType.membersAdded, zh: '{0}通过邀请链接加入群聊', en: '{0} joined by invite link' },
  removed: { type: ContentType.membersRemoved, zh: '{0}将{others}移出群聊', en: '{0} removed {others}' },
  renamed: { type: ContentType.groupChanged, zh: '{0}修改了群名称', en: '{0} renamed the group' },
  announced: { type: ContentType.groupChanged, zh: '{0}更新了群公告', en: '{0} updated the announcement' },
  mutedAll: { type: ContentType.groupChanged, zh: '{0}开启了全员禁言', en: '{0} muted all members' },
  unmutedAll: { type: ContentType.groupChanged, zh: '{0}关闭了全员禁言', en: '{0} unmuted all members' },
  disbanded: { type: ContentType.groupChanged, zh: '{0}解散了群聊', en: '{0} disbanded the group' },
  newOwner: { type: ContentType.newOwner, zh: '{others}已成为新群主', en: '{others} is the new group owner' },
};

export type NoticeKind = keyof typeof NOTICES;

/** A notice is stored once for all readers, so it is written in the language of the group's name. */
export function postNotice(
  service: Service,
  group: Group,
  kind: NoticeKind,
  actor: string,
  others: string[] = [],
): void {
  const { type, zh, en } = NOTICES[kind];
  // One Han character anywhere in the name is enough for the Chinese text.
  const [template, separator] = /\p{Script=Han}/u.test(group.name) ? [zh, '、'] : [en, ', '];
  // With two others, "{0} added {others}" becomes "{0} added {1}, {2}".
  const content = template.replace('{others}', others.map((_, index) => `{${index + 1}}`).join(separator));
  // The actor must come first, even where the text has no "{0}": the placeholders are positions in
  // this list, and the others start at 1.
  const extra = [actor, ...others].map((uid) => ({ uid, name: nameOf(service, uid) }));
  post(service, groupRoom(group), { fromUid: actor, payload: { type, content, extra } });
}
