/*
 * Creates, lists, changes and ends groups, and hands out their invites and notes. `detailsIn` and
 * `rulesIn` turn the fields of a request into a `GroupChange`, which `changeGroup` checks against
 * the caller's role and applies; disbanding and writing the note go the same way. The caller's own
 * preferences are kept apart, under the group's room, and leaving or transferring belongs to the
 * membership functions.
 */
import { FALLBACK_PALETTE } from '@shared/groupAvatar';
import { getCategory } from '../domain/categories';
import { follow, followListOf, groupChannel } from '../domain/followLists';
import { changeGroup, createGroup, type GroupChange } from '../domain/groupChanges';
import { leaveGroup, transferOwnership } from '../domain/groupMembership';
import { type Group, getGroup, groupsOf, homeOfGroup, requireRole } from '../domain/groups';
import { createInvite } from '../domain/invites';
import { noteRecord, revisedNote } from '../domain/notes';
import { changePreferences } from '../domain/preferences';
import { groupRecord } from '../domain/profiles';
import { invalid, Refusal } from '../domain/Refusal';
import { groupRoom } from '../domain/rooms';
import { isoTime, nowInSeconds } from '../domain/time';
import type { Api, Call } from '../http/api';
import type { Fields } from '../http/Fields';
import { groupIn, pageOf, preferencesIn } from '../http/requestParts';

const MAX_NAME_LENGTH = 64;
const MAX_AVATAR_TEXT_LENGTH = 16;
/**
 * Seven days, or 604800 seconds, in the unit of `nowInSeconds`, to which it is added.
 */
const INVITE_SECONDS = 7 * 24 * 60 * 60;

export function groupRoutes(api: Api): void {
  api.post('group/create', ({ service, uid, body }) => {
    const spaceId = body.optionalText('space_id') ?? '';
    const categoryId = body.optionalText('category_id');
    // Looked up before the group is created, so that an unknown category fails without leaving a
    // group behind.
    const category = categoryId ? getCategory(followListOf(service, uid, spaceId), categoryId) : undefined;
    const group = createGroup(service, uid, {
      members: body.texts('members'),
      spaceId,
      name: body.optionalText('name', MAX_NAME_LENGTH)?.trim() ?? '',
      avatarText: body.optionalText('avatar_text', MAX_AVATAR_TEXT_LENGTH),
      avatarColor: body.optionalCount('avatar_color'),
    });
    // Following needs the number of the group, so it can only come after the creation.
    if (category) follow(service, followListOf(service, uid, spaceId), groupChannel(group.no), category);
    return groupRecord(service, group, uid);
  });

  // `iconBack` is taken out and sent as `icon_back`; the other fields of a color pass unchanged.
  api.get('group/avatar_palette', () => ({
    colors: FALLBACK_PALETTE.map(({ iconBack, ...color }) => ({ ...color, icon_back: iconBack })),
  }));

  api.get('group/my', ({ service, uid, query }) => {
    const spaceId = query.optionalText('space_id');
    // The space of a group depends on who asks: a guest finds it under their own space, not under
    // the group's. Without `space_id` the groups of every space are listed.
    const groups = groupsOf(service, uid).filter(
      (group) => !group.disbanded && (!spaceId || homeOfGroup(group, uid) === spaceId),
    );
    // The full count serves as the page size, so a query without a limit gets all groups.
    return pageOf(groups, query, groups.length).list.map((group) => groupRecord(service, group, uid));
  });

  api.get('groups/:no', (call) => groupRecord(call.service, groupIn(call), call.uid));

  api.put('groups/:no', (call) => {
    const change = { ...detailsIn(call.body), ...rulesIn(call.body) };
    // Counts keys, not values, so clearing the uploaded avatar is a change although its value is
    // `undefined`.
    if (Object.keys(change).length === 0) throw invalid('body');
    changeGroup(call.service, groupIn(call), call.uid, change);
  });

  // Holds the caller's own preferences and, from a manager, the rules of the group.
  api.put('groups/:no/setting', (call) => {
    const { service, uid, body } = call;
    const group = groupIn(call);
    // Both are read before anything is written, so a malformed field in either stops the whole
    // request.
    const [rules, preferences] = [rulesIn(body), preferencesIn(body)];
    // Skipped when no rule was sent, because `changeGroup` asks for a higher role and would keep
    // plain members from saving their preferences. It runs first, so a refused rule leaves the
    // preferences unchanged too.
    if (Object.keys(rules).length > 0) changeGroup(service, group, uid, rules);
    changePreferences(service, groupRoom(group), uid, preferences);
  });

  api.post('groups/:no/exit', ({ service, uid, param }) => leaveGroup(service, getGroup(service, param('no')), uid));
  // Disbanding only sets a flag; the group stays stored and readable, and `group/my` filters it
  // out.
  api.delete('groups/:no/disband', (call) => changeGroup(call.service, groupIn(call), call.uid, { disbanded: true }));
  api.post('groups/:no/transfer/:uid', (call) =>
    transferOwnership(call.service, groupIn(call), call.uid, call.param('uid')),
  );

  api.get('groups/:no/qrcode', (call) => {
    const group = groupIn(call);
    requireRole(group, call.uid, 'member');
    // An invite is made for a space together with the group, so a group without a space can't have
    // one.
    if (!group.spaceId) {
      throw new Refusal(400, 'err.server.group.no_space', '该群聊不支持邀请链接', 'This group has no invite link.');
    }
    const expiresAt = nowInSeconds() + INVITE_SECONDS;
    const invite = createInvite(call.service, call.origin, { spaceId: group.spaceId, groupNo: group.no, expiresAt });
    // The first ten characters of the ISO time are its date, so the client gets the day without
    // the hour.
    return { ...invite, qrcode: invite.invite_url, expire: isoTime(expiresAt).slice(0, 10) };
  });

  api.get('groups/:no/md', (call) => noteRecord(groupIn(call).note));
  api.put('groups/:no/md', (call) => writeNote(call, groupIn(call), call.body.optionalText('content') ?? ''));
  // Deleting is writing an empty text, so it needs the same role as any other change of the note.
  api.delete('groups/:no/md', (call) => writeNote(call, groupIn(call), ''));
}

function writeNote({ service, uid }: Call, group: Group, content: string) {
  changeGroup(service, group, uid, { note: revisedNote(group.note, content) });
  // Relies on `changeGroup` having updated this same `group`; read any earlier, the record would
  // show the old note.
  return noteRecord(group.note);
}

/**
 * A field that wasn't sent adds no key and stays as it is, while one sent without a value can
 * clear the old one. The name is the exception: `text` demands it, and setting it also marks the
 * group as named.
 */
function detailsIn(body: Fields): GroupChange {
  return {
    ...(body.has('name') && { name: body.text('name', MAX_NAME_LENGTH).trim(), isNamed: true }),
    ...(body.has('notice') && { notice: body.optionalText('notice') }),
    ...(body.has('avatar_text') && { avatarText: body.optionalText('avatar_text', MAX_AVATAR_TEXT_LENGTH) }),
    ...(body.has('avatar_color') && { avatarColor: body.optionalCount('avatar_color') }),
    ...(body.optionalFlag('clear_uploaded_avatar') === 1 && { avatarKey: undefined }),
  };
}

/**
 * A rule that wasn't sent stays as it is; one sent with anything but 1 is switched off.
 * `allow_no_mention` is stored the other way round, so 1 makes `botsNeedMention` false.
 */
function rulesIn(body: Fields): GroupChange {
  const isOn = (name: string) => body.optionalFlag(name) === 1;
  return {
    ...(body.has('forbidden') && { allMuted: isOn('forbidden') }),
    ...(body.has('invite') && { onlyManagersInvite: isOn('invite') }),
    ...(body.has('forbidden_add_friend') && { forbidsAddingFriends: isOn('forbidden_add_friend') }),
    ...(body.has('allow_no_mention') && { botsNeedMention: !isOn('allow_no_mention') }),
  };
}
