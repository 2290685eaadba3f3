/*
 * Serves the HTML pages behind invitations. For a group it takes two steps: a manager asks the API
 * for a review address that carries the group and the invitation number, and the page route then
 * goes by that address instead of a login. The join page takes a single step, from the invite code
 * to the name of the space or a 404.
 */
import { getGroup, requireRole } from '../domain/groups';
import { findInvite } from '../domain/invites';
import { checkPresigned, presign } from '../domain/presigning';
import type { Api } from '../http/api';
import { plainPage } from '../http/plainPage';
import { groupIn } from '../http/requestParts';

const REVIEW_PAGE = 'web/group_invite.html';
const MAX_INVITE_NO_LENGTH = 128;

/** The pages to which invitations in a chat lead. They name the invitation, and decide nothing. */
export function invitationPageRoutes(api: Api): void {
  api.get('groups/:no/member/h5confirm', (call) => {
    const group = groupIn(call);
    requireRole(group, call.uid, 'manager');
    // The number is carried as text and not looked up; `<b>7` gets an address too, and the page
    // shows it escaped.
    const grant = { group_no: group.no, invite_no: call.query.text('invite_no', MAX_INVITE_NO_LENGTH) };
    return { url: presign(call.service, call.origin, `/${REVIEW_PAGE}`, grant) };
  });

  api.site.get(REVIEW_PAGE, ({ service, query, http }) => {
    // Comes before the group is read, because nothing else on this route decides who may see its
    // name.
    checkPresigned(service, http.req.url);
    const { name } = getGroup(service, query.text('group_no'));
    const sentence = `A request to join ${name}. Reviewing it is not part of this service.`;
    return http.html(plainPage(`Invitation ${query.text('invite_no')}`, sentence));
  });

  // Beside "v1/", wherever the client finds that.
  for (const path of ['web/join_org.html', 'api/web/join_org.html']) {
    api.site.get(path, ({ service, query, http }) => {
      const code = query.optionalText('code') ?? '';
      const space = findInvite(service, code)?.space;
      if (!space)
        return http.html(plainPage('Unknown invitation', `The code “${code}” is unknown or has expired.`), 404);
      return http.html(plainPage(space.name, `You are invited. Join with the invite code “${code}”.`));
    });
  }
}
