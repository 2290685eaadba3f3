/*
 * Serves the space routes: listing, creating, joining, changing and leaving spaces, and managing
 * their members. Handlers read and limit the fields of the body, call the domain functions, and
 * turn the result into a record seen from the caller's side. Paths with a space id first go
 * through one shared lookup that finds the space and checks the caller's role in it. Joining and
 * previewing work from an invite code instead, since the caller need not be a member yet.
 */
import { acceptInvite, createInvite, previewInvite } from '../domain/invites';
import { changeSpaceRole, createSpace, disbandSpace, leaveSpace, removeSpaceMembers } from '../domain/spaceChanges';
import { getSpace, requireSpaceRole, type Space, SpaceRole, spaceRecord, spacesOf } from '../domain/spaces';
import { getUser, realNameFields } from '../domain/users';
import type { Api, Call } from '../http/api';
import { pageOf } from '../http/requestParts';

const MAX_NAME_LENGTH = 32;
const MAX_DESCRIPTION_LENGTH = 200;

/** The space in the path, in which the caller must have at least that role. */
function spaceIn({ service, uid, param }: Call, role: number = SpaceRole.member): Space {
  // Only the change route asks for more than membership here. Disbanding, removing members and
  // changing roles hand the caller's uid on, so a stricter rule for them has to come from the
  // domain function.
  const space = getSpace(service, param('id'));
  requireSpaceRole(space, uid, role);
  return space;
}

export function spaceRoutes(api: Api): void {
  api.get('space/my', ({ service, uid }) => spacesOf(service, uid).map((space) => spaceRecord(space, uid)));

  api.post('space/create', ({ service, uid, body }) => {
    const space = createSpace(service, uid, {
      name: body.text('name', MAX_NAME_LENGTH).trim(),
      description: body.optionalText('description', MAX_DESCRIPTION_LENGTH) ?? '',
      needsApproval: body.optionalFlag('join_mode') === 1,
    });
    return spaceRecord(space, uid);
  });

  // An open route runs without a login, so there is no uid to pass on and the preview depends on
  // the code alone.
  api.open.get('space/invite/:code', ({ service, param }) => previewInvite(service, param('code')));
  api.post('space/join', ({ service, uid, body }) => acceptInvite(service, uid, body.text('invite_code')));
  api.post('space/:id/invite', (call) => createInvite(call.service, call.origin, { spaceId: spaceIn(call).id }));

  api.get('space/:id', (call) => spaceRecord(spaceIn(call), call.uid));

  api.put('space/:id', (call) => {
    const { body } = call;
    const space = spaceIn(call, SpaceRole.admin);
    // The new values are all worked out before the assignment starts, so a refused field leaves
    // the space untouched. Absent fields keep their value: without join_mode an approval rule
    // stays on, with 0 it goes off.
    Object.assign(space, {
      name: body.has('name') ? body.text('name', MAX_NAME_LENGTH).trim() : space.name,
      description: body.optionalText('description', MAX_DESCRIPTION_LENGTH) ?? space.description,
      needsApproval: Boolean(body.optionalFlag('join_mode') ?? space.needsApproval),
    });
    return spaceRecord(space, call.uid);
  });

  api.delete('space/:id', (call) => disbandSpace(call.service, spaceIn(call), call.uid));
  api.post('space/:id/leave', (call) => leaveSpace(call.service, spaceIn(call), call.uid));

  // The page is cut before the users are looked up, so a large space costs at most one page of
  // lookups. Inside the map, uid is the member and no longer the caller.
  api.get('space/:id/members', (call) =>
    pageOf(spaceIn(call).members, call.query, 50).list.map(({ uid, role }) => {
      const user = getUser(call.service, uid);
      return {
        uid,
        role,
        name: user.name,
        avatar: '',
        robot: user.robot ? 1 : 0,
        is_deleted: 0,
        ...realNameFields(user),
      };
    }),
  );

  api.post('space/:id/members/remove', (call) =>
    removeSpaceMembers(call.service, spaceIn(call), call.uid, call.body.texts('uids')),
  );
  // Two uids meet here: call.uid is the one who acts, the uid in the path is the member whose role
  // changes.
  api.put('space/:id/members/:uid/role', (call) =>
    changeSpaceRole(spaceIn(call), call.uid, call.param('uid'), call.body.count('role')),
  );
}
