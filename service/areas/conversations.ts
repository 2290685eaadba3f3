/*
 * Serves a user's conversation list: syncing it, setting unread counts, hiding conversations, and
 * storing drafts with the reading position. Handlers work out the room and the space that a
 * request is about and leave the state to the domain functions. Clearing and hiding act within the
 * current space, so that a direct chat can differ from one space to the next.
 */
import { deleteConversation, savePosition, setUnread, syncConversations, syncPositions } from '../domain/conversations';
import { notFound } from '../domain/Refusal';
import { type Channel, enterRoom, findRoom } from '../domain/rooms';
import { getSpace, isInSpace, requireSpaceRole } from '../domain/spaces';
import type { Api, Call } from '../http/api';
import { roomIn } from '../http/requestParts';
import { numberOf } from '../im/protocol';

const MAX_RECENT_MESSAGES = 100;

const channelInPath = ({ param }: Call): Channel => ({ id: param('id'), type: Number(param('type')) });

/** Empty for a user who isn't in the space that the request names. */
function currentSpaceOf({ service, spaceId, uid }: Call): string {
  return isInSpace(service, spaceId, uid) ? spaceId : '';
}

export function conversationRoutes(api: Api): void {
  api.post('conversation/sync', ({ service, uid, query, body }) => {
    const spaceId = query.optionalText('space_id') ?? '';
    // A space named here has to admit the user, or the sync is refused. `currentSpaceOf` falls
    // back to no space instead.
    if (spaceId) requireSpaceRole(getSpace(service, spaceId), uid);
    return syncConversations(service, uid, spaceId, Math.min(body.count('msg_count', 1), MAX_RECENT_MESSAGES));
  });

  api.put('conversation/clearUnread', (call) => {
    setUnread(call.service, roomIn(call), call.uid, call.body.count('unread', 0), currentSpaceOf(call));
  });

  // Open to those who were removed from the group too: the row is still in their list.
  api.delete('conversations/:id/:type', (call) => {
    const room = findRoom(call.service, call.uid, channelInPath(call));
    if (!room) throw notFound('channel');
    // The last message the window knew of. Newer ones must stay visible, so the number goes along
    // with the deletion.
    const upToSeq = call.query.optionalCount('message_seq');
    deleteConversation(call.service, room, call.uid, { spaceId: currentSpaceOf(call), upToSeq });
  });

  api.post('conversations/:id/:type/extra', (call) => {
    const { service, uid, login, body } = call;
    // Fields left out go in as 0 or an empty draft, so a client has to send the whole position
    // each time. `keep_offset_y` isn't read as a count, because it may be negative or a fraction,
    // such as -3.5. The login is passed because it decides which windows hear of the change.
    return savePosition(service, enterRoom(service, uid, channelInPath(call)), login, {
      browse_to: body.count('browse_to', 0),
      keep_message_seq: body.count('keep_message_seq', 0),
      keep_offset_y: numberOf(body.all.keep_offset_y) || 0,
      draft: body.optionalText('draft') ?? '',
    });
  });

  api.post('conversation/extra/sync', ({ service, uid, body }) =>
    syncPositions(service, uid, body.count('version', 0)),
  );
}
