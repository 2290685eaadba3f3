/*
 * Turns stored users, groups, members and threads into flat objects for the wire, put together
 * afresh at each call. The viewer's uid shapes much of the result: relations, preferences, contact
 * data, rights and unread counts are looked up for that person. `profileRecord` extends
 * `userRecord`, and both take the fields about a home outside the current space from
 * `originFields`. Most flags go out as 1 or 0, but some member and thread fields are real
 * booleans.
 */
import type { Service } from '../service';
import { isSwitchedOn } from './appConfig';
import { canManage, findMember, type Group, type GroupMember, GroupRole, presentMembers, readersOf } from './groups';
import { previewOf, senderNameOf } from './messageRecords';
import { noteRecord } from './notes';
import { preferencesOf } from './preferences';
import { unreadMessages } from './reading';
import { relationTo } from './relations';
import { ChannelType, directRoom, groupRoom, threadRoom } from './rooms';
import { sign } from './secrets';
import { findSpaceMember, isInSpace, shareASpace, spaces, spacesOf } from './spaces';
import { type Thread, threadChannelId } from './threads';
import { isoTime } from './time';
import { getUser, nameOf, realNameFields, type User } from './users';

// People, groups and threads as the REST interface shows them to one viewer.

const Follow = { stranger: 0, friend: 1 } as const;
/**
 * `blocked` and `disbanded` share the 2: users and members use the first, groups the second, so
 * the number has a meaning only together with the kind of record.
 */
const Status = { normal: 1, blocked: 2, disbanded: 2 } as const;

const flag = (value: unknown) => (value ? 1 : 0);

/** Shows that whoever asks for a friendship has really come across the user. */
export function vercodeOf(service: Service, uid: string): string {
  // Derived from the uid alone by signing, so it needs no storage and comes out the same for each
  // viewer.
  return sign(service, 'vercode', uid).slice(0, 24);
}

function sharesContact(service: Service, { uid }: User, viewer: string): boolean {
  // Users always see their own contact data. For anybody else the switch must be on and both must
  // share a space.
  return viewer === uid || (isSwitchedOn(service, 'profile_contact_info_on') && shareASpace(service, viewer, uid));
}

/** What tells somebody from outside the space in which the viewer is. */
function originFields(service: Service, user: User, viewer: string, currentSpaceId: string) {
  // Without a current space there is nothing to be outside of, so the user counts as internal and
  // no home is named.
  if (!currentSpaceId || isInSpace(service, currentSpaceId, user.uid)) return { is_external: 0 };
  // The first space stands for the home. It is undefined for a user without spaces, and then the
  // id and name below are undefined too.
  const home = spacesOf(service, user.uid)[0];
  // A stranger without any space has no home to tell by, and can't be written to either.
  const isStranger = !relationTo(service, viewer, user.uid).friend && !user.robot;
  // Friends and bots from outside get 0 here, yet their home space is still named.
  return { is_external: flag(isStranger), home_space_id: home?.id, home_space_name: home?.name };
}

export function userRecord(service: Service, user: User, viewer: string, currentSpaceId = '') {
  const mine = relationTo(service, viewer, user.uid);
  // The same relation seen from the other side. A friendship that they had with the viewer and
  // that has ended, `wasFriend` true and `friend` false, gives `be_deleted` 1; two who never were
  // friends give 0.
  const theirs = relationTo(service, user.uid, viewer);
  // For a person this holds no object, and spreading it below adds no fields.
  const botFields = user.robot && {
    username: user.uid,
    bot_description: user.description ?? '',
    bot_creator_uid: user.creatorUid ?? '',
    bot_creator_name: user.creatorUid ? nameOf(service, user.creatorUid) : '',
    bot_commands: user.commands && JSON.stringify(user.commands),
  };
  // Goes only into `extra`; `profileRecord` is what puts these fields at the top level.
  const origin = user.robot ? undefined : originFields(service, user, viewer, currentSpaceId);
  return {
    uid: user.uid,
    name: user.name,
    logo: '',
    sex: user.sex,
    short_no: user.shortNo,
    email: sharesContact(service, user, viewer) ? user.email : undefined,
    robot: flag(user.robot),
    category: '',
    online: flag(user.seemsOnline || service.connections.isOnline(user.uid)),
    last_offline: user.lastOffline ?? 0,
    follow: mine.friend ? Follow.friend : Follow.stranger,
    status: mine.blocked ? Status.blocked : Status.normal,
    be_deleted: flag(theirs.wasFriend && !theirs.friend),
    be_blacklist: flag(theirs.blocked),
    vercode: vercodeOf(service, user.uid),
    ...realNameFields(user),
    ...preferencesOf(service, directRoom(viewer, user.uid), viewer),
    ...botFields,
    extra: { short_no: user.shortNo, sex: user.sex, ...realNameFields(user), ...botFields, ...origin },
  };
}

/** What the profile adds: the phone, the space that two friends share, and the home of somebody from outside. */
export function profileRecord(service: Service, user: User, viewer: string, currentSpaceId: string) {
  // The first of the user's spaces that also holds the viewer. If they share several, the order of
  // `spacesOf` decides which name is shown.
  const common = spacesOf(service, user.uid).find((space) => findSpaceMember(space, viewer));
  const isFriend = relationTo(service, viewer, user.uid).friend;
  const phone = sharesContact(service, user, viewer) ? user.phone : undefined;
  // A hidden phone leaves both phone fields undefined, while country code 49 and number 151 give
  // `+49 151`. The shared space is named only between friends; others get an empty text even if
  // they share one.
  return {
    ...userRecord(service, user, viewer, currentSpaceId),
    phone: phone && `+${phone.countryCode} ${phone.number}`,
    phone_country_code: phone?.countryCode,
    source_desc: isFriend ? (common?.name ?? '') : '',
    ...originFields(service, user, viewer, currentSpaceId),
  };
}

export function groupRecord(service: Service, group: Group, viewer: string) {
  // Both the count and the external flag rest on this list, and a single member with a
  // `sourceSpaceId` is enough to mark the group as external.
  const members = presentMembers(group);
  // Built apart because it goes out twice, at the top level and as `extra`. A viewer who isn't
  // found in the group still gets the role `member`, so the role is no proof of membership.
  const details = {
    space_id: group.spaceId,
    member_count: members.length,
    group_type: 0,
    role: findMember(group, viewer)?.role ?? GroupRole.member,
    is_external_group: flag(members.some((member) => member.sourceSpaceId)),
    is_named: flag(group.isNamed),
    is_upload_avatar: flag(group.avatarKey),
    avatar_text: group.avatarText ?? '',
    avatar_color: group.avatarColor ?? '',
    forbidden_add_friend: flag(group.forbidsAddingFriends),
    allow_no_mention: flag(!group.botsNeedMention),
    has_group_md: flag(group.note?.content),
    group_md_version: noteRecord(group.note).version,
    group_md_updated_at: group.note?.updatedAt ?? null,
    can_edit_group_md: flag(canManage(group, viewer)),
    can_manage_bot_admin: flag(canManage(group, viewer)),
  };
  // The notice is blank for a viewer who isn't among the readers, while the name and the details
  // go out regardless.
  return {
    group_no: group.no,
    name: group.name,
    logo: '',
    notice: readersOf(group).includes(viewer) ? group.notice : '',
    status: group.disbanded ? Status.disbanded : Status.normal,
    forbidden: flag(group.allMuted),
    invite: flag(group.onlyManagersInvite),
    ...preferencesOf(service, groupRoom(group), viewer),
    ...details,
    // Of the channel information, clients keep only `extra` whole.
    extra: details,
  };
}

export function memberRecord(service: Service, group: Group, member: GroupMember, viewer: string) {
  const user = getUser(service, member.uid);
  // Someone who joined from another space has that one as home, everybody else the group's own.
  // The `home_space` fields can therefore be filled while the `source_space` fields stay empty.
  const home = spaces(service).get(member.sourceSpaceId ?? group.spaceId);
  return {
    uid: user.uid,
    group_no: group.no,
    name: user.name,
    remark: member.remark,
    role: member.role,
    version: member.version,
    status: member.blocked ? Status.blocked : Status.normal,
    is_deleted: flag(member.removed),
    forbidden: flag(member.muted),
    robot: flag(user.robot),
    bot_admin: flag(member.botAdmin),
    bot_owned_by_me: Boolean(user.robot) && user.creatorUid === viewer,
    created_at: member.joinedAt ?? '',
    invite_uid: member.invitedBy ?? '',
    vercode: group.forbidsAddingFriends ? '' : vercodeOf(service, user.uid),
    is_external: flag(member.sourceSpaceId),
    source_space_id: member.sourceSpaceId ?? '',
    source_space_name: member.sourceSpaceId ? (home?.name ?? '') : '',
    home_space_id: home?.id ?? '',
    home_space_name: home?.name ?? '',
    ...realNameFields(user),
  };
}

export function threadRecord(service: Service, group: Group, thread: Thread, viewer: string) {
  const room = threadRoom(service, thread);
  // These are all stored messages of the thread. The count and the preview thus include ones that
  // the viewer has deleted or cleared, which `unreadMessages` leaves out.
  const { messages } = service.store.messages.room(room.key);
  const last = messages.at(-1);
  // `is_member` looks only at the thread's own list, but `member_count` skips those whom
  // `findMember` doesn't find in the group: three in the thread, one of them not found, makes 2.
  return {
    short_id: thread.shortId,
    group_no: group.no,
    group_name: group.name,
    channel_id: threadChannelId(thread),
    channel_type: ChannelType.thread,
    name: thread.name,
    status: thread.status,
    creator_uid: thread.creatorUid,
    creator_name: nameOf(service, thread.creatorUid),
    source_message_id: thread.sourceMessageId,
    created_at: thread.createdAt,
    updated_at: thread.updatedAt,
    is_member: thread.members.includes(viewer),
    member_count: thread.members.filter((uid) => findMember(group, uid)).length,
    message_count: messages.length,
    unread_count: unreadMessages(service, room, viewer).length,
    last_message_at: last && isoTime(last.timestamp),
    last_message_content: previewOf(last),
    last_message_sender_name: last ? senderNameOf(service, last) : '',
    has_thread_md: Boolean(thread.note?.content),
    thread_md_version: noteRecord(thread.note).version,
    can_edit_thread_md: viewer === thread.creatorUid || canManage(group, viewer),
    thread_md_updated_at: thread.note?.updatedAt ?? null,
    mute: preferencesOf(service, room, viewer).mute,
  };
}
