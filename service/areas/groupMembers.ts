/*
 * Lists the members of a group and changes their place in it. Each route finds the group with
 * `groupIn`; the reading ones build their answers with `memberRecord`, which takes the caller's
 * uid as well. Changes of role, blocking and muting get their targets from `subordinates`, which
 * refuses those the caller may not act on, and then go to `changeMembers` as one change for the
 * whole list.
 */
import { addMembers, changeMembers, removeMembers, subordinates } from '../domain/groupMembership';
import { findMember, GroupRole, getMember, presentMembers, rankOf, requireRole } from '../domain/groups';
import { memberRecord } from '../domain/profiles';
import { invalid } from '../domain/Refusal';
import { getUser, nameOf } from '../domain/users';
import type { Api, Call } from '../http/api';
import { groupIn, keywordIn, MAX_REMARK_LENGTH, pageOf } from '../http/requestParts';

export function groupMemberRoutes(api: Api): void {
  api.get('groups/:no/membersync', (call) => {
    const group = groupIn(call);
    const since = call.query.count('version', 0);
    // Sorting by version lets a client go on from the highest one it received. With versions 7, 3
    // and 9 and `since` 3, a limit of 1 gives 7, and asking again from 7 gives 9. `filter` has
    // made a new array, so the sort leaves the group's own order alone.
    const changed = group.members.filter((member) => member.version > since).sort((a, b) => a.version - b.version);
    // The versions choose the batch. It is told in the order of joining, so that a new nickname moves nobody.
    const batch = new Set(pageOf(changed, call.query, 100).list);
    // Runs over all members, removed ones included, because a client must hear of a removal too.
    return group.members.flatMap((member) =>
      batch.has(member) ? memberRecord(call.service, group, member, call.uid) : [],
    );
  });

  api.get('groups/:no/members', (call) => {
    const { service, query } = call;
    const group = groupIn(call);
    const matches = keywordIn(query);
    // Unlike the sync, this lists only those present. The highest rank comes first, and as the
    // sort is stable, members of equal rank keep their order.
    const members = presentMembers(group)
      .filter((member) => matches(nameOf(service, member.uid), member.remark))
      .sort((a, b) => rankOf(b) - rankOf(a));
    return pageOf(members, query, 100).list.map((member) => memberRecord(service, group, member, call.uid));
  });

  api.post('groups/:no/members', (call) =>
    addMembers(call.service, groupIn(call), call.uid, call.body.texts('members')),
  );
  api.delete('groups/:no/members', (call) =>
    removeMembers(call.service, groupIn(call), call.uid, call.body.texts('members')),
  );

  api.get('groups/:no/members/:uid', (call) => {
    const group = groupIn(call);
    // A stranger is an ordinary answer here, with `exists` false, where `getMember` would refuse.
    const member = findMember(group, call.param('uid'));
    return { exists: Boolean(member), member: member && memberRecord(call.service, group, member, call.uid) };
  });

  // Members set their own name in the group; muting (`forbidden`) is for those above them.
  api.put('groups/:no/members/:uid', (call) => {
    const { service, uid, body } = call;
    const group = groupIn(call);
    // Both conditions count. Someone who sends `forbidden` about themselves, even as 0, goes
    // through `subordinates` and is refused, so the muted can't free themselves.
    const isOwnRemark = call.param('uid') === uid && !body.has('forbidden');
    const members = isOwnRemark ? [requireRole(group, uid, 'member')] : subordinates(group, uid, [call.param('uid')]);
    // Spreading `false` adds no key, so a field that wasn't sent stays as it was. A remark alone
    // doesn't touch the muting.
    changeMembers(service, group, members, {
      ...(body.has('remark') && { remark: body.optionalText('remark', MAX_REMARK_LENGTH) }),
      ...(body.has('forbidden') && { muted: body.optionalFlag('forbidden') === 1 }),
    });
  });

  api.post('groups/:no/managers', (call) => setRole(call, GroupRole.manager));
  api.delete('groups/:no/managers', (call) => setRole(call, GroupRole.member));
  api.post('groups/:no/blacklist/add', (call) => setBlocked(call, true));
  api.post('groups/:no/blacklist/remove', (call) => setBlocked(call, false));
  api.put('groups/:no/bot_admin/:uid', (call) => setBotAdmin(call, true));
  api.delete('groups/:no/bot_admin/:uid', (call) => setBotAdmin(call, false));
}

function setRole(call: Call, role: number): void {
  const group = groupIn(call);
  // `subordinates` would also let managers act on those below them, so the owner's right is
  // checked separately.
  requireRole(group, call.uid, 'owner');
  // `texts()` has no field name because the body itself is the list of uids.
  changeMembers(call.service, group, subordinates(group, call.uid, call.body.texts()), { role });
}

function setBlocked(call: Call, blocked: boolean): void {
  const group = groupIn(call);
  // Needs no `requireRole`, since `subordinates` already checks the caller's rank against each
  // target.
  changeMembers(call.service, group, subordinates(group, call.uid, call.body.texts('uids')), { blocked });
}

function setBotAdmin(call: Call, botAdmin: boolean): void {
  const group = groupIn(call);
  // The target is taken by `getMember`, which knows nothing of the caller, so the role has to be
  // checked here.
  requireRole(group, call.uid, 'manager');
  const member = getMember(group, call.param('uid'));
  // Only a robot can be a bot admin; a person's uid is refused as invalid.
  if (!getUser(call.service, member.uid).robot) throw invalid('uid');
  changeMembers(call.service, group, [member], { botAdmin });
}
