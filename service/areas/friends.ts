/*
 * Connects the friend routes to the domain, with the signed-in uid as the acting side. A request
 * made with `friend/apply` is accepted through `friend/sure` by its token, and clients learn of
 * changes by syncing from a version they name. People and app bots are applied for at the same
 * address.
 */
import { appBots, applyForApp } from '../domain/appBots';
import {
  acceptFriendship,
  askForFriendship,
  deleteRequest,
  endFriendship,
  markRequestsSeen,
  requestRecords,
  setBlocked,
  syncFriends,
} from '../domain/friends';
import { changePreferences } from '../domain/preferences';
import { changeRelation } from '../domain/relations';
import { directRoom } from '../domain/rooms';
import { getUser } from '../domain/users';
import type { Api } from '../http/api';
import { keywordIn, pageOf, preferencesIn } from '../http/requestParts';

const MAX_GREETING_LENGTH = 200;

export function friendRoutes(api: Api): void {
  api.get('friend/sync', ({ service, uid, query }) => {
    const matches = keywordIn(query);
    // The keyword is matched after the sync, against the friend's name or the remark. A version
    // left out counts as 0.
    return syncFriends(service, uid, query.count('version', 0)).filter((friend) => matches(friend.name, friend.remark));
  });

  api.post('friend/apply', ({ service, uid, body }) => {
    const toUid = body.text('to_uid');
    // App bots branch off before the other fields are read, so the limit on the greeting applies
    // only to people.
    if (appBots(service).has(toUid)) return applyForApp(service, uid, toUid);
    askForFriendship(service, uid, {
      toUid,
      remark: body.optionalText('remark', MAX_GREETING_LENGTH) ?? '',
      vercode: body.optionalText('vercode') ?? '',
      spaceId: body.optionalText('space_id'),
    });
  });
  api.get('friend/apply', ({ service, uid, query }) => pageOf(requestRecords(service, uid), query, 100).list);
  api.delete('friend/apply/:uid', ({ service, uid, param }) => deleteRequest(service, uid, param('uid')));
  api.post('friend/sure', ({ service, uid, body }) => acceptFriendship(service, uid, body.text('token')));
  api.delete('friends/:uid', ({ service, uid, param }) => endFriendship(service, uid, param('uid')));
  api.delete('user/reddot/friendApply', ({ service, uid }) => markRequestsSeen(service, uid));

  api.put('friend/remark', ({ service, uid, body }) => {
    // Looked up first, so that an unknown uid stops the request before a preference is written.
    const other = getUser(service, body.text('uid'));
    // The remark is kept as the caller's preference for the direct room of the two, not in the
    // friendship. A body without a remark clears it.
    changePreferences(service, directRoom(uid, other.uid), uid, { remark: preferencesIn(body).remark ?? '' });
    // Raises the version, so that the next sync of the friends brings the remark.
    changeRelation(service, uid, other.uid, {});
  });

  api.post('user/blacklist/:uid', ({ service, uid, param }) => setBlocked(service, uid, param('uid'), true));
  api.delete('user/blacklist/:uid', ({ service, uid, param }) => setBlocked(service, uid, param('uid'), false));
}
