/*
 * Translates the client's message calls into calls on the domain: reading pages, listing files,
 * changing messages and syncing what has changed since. A route as a rule turns the channel in the
 * request into a room for the caller first, then works within that room, and leaves it to the
 * domain function to decide who may do what. The sync routes take the last version or sequence
 * that the client holds, along with a capped limit.
 */
import { clearHistory, filesIn, readPage, syncExtras, syncReactions } from '../domain/history';
import {
  addReadReceipts,
  deleteMessage,
  editMessage,
  findMessage,
  getMessage,
  revokeMessage,
  toggleReaction,
} from '../domain/messageChanges';
import { invalid, notFound } from '../domain/Refusal';
import { finishOwnReminders, syncReminders } from '../domain/reminders';
import { findRoom } from '../domain/rooms';
import type { Api } from '../http/api';
import type { Fields } from '../http/Fields';
import { channelIn, keywordIn, pageOf, roomIn } from '../http/requestParts';
import { isStorablePayload, parseRecord } from '../im/protocol';

const MAX_PAGE_SIZE = 1000;
const MAX_EMOJI_LENGTH = 64;

/**
 * A limit of 0 counts as none given, hence `||` and not `??`. With a fallback of 30, both a
 * missing limit and 0 give 30, while 5000 is cut to 1000.
 */
const limitIn = (body: Fields, fallback: number) => Math.min(body.optionalCount('limit') || fallback, MAX_PAGE_SIZE);

export function messageRoutes(api: Api): void {
  api.post('message/channel/sync', (call) => {
    const { service, uid, body } = call;
    // Without bounds and pull mode, as when a chat is first opened, this gives the newest page.
    const messages = readPage(service, roomIn(call), uid, {
      startSeq: body.count('start_message_seq', 0),
      endSeq: body.count('end_message_seq', 0),
      limit: limitIn(body, 30),
      pullMode: body.optionalCount('pull_mode'),
    });
    return { messages };
  });

  api.post('message/channel/files', (call) => {
    const { service, uid, body } = call;
    const category = body.optionalText('category');
    const matches = keywordIn(body);
    // Filtering comes before paging, so the totals and `has_more` count only files that match. The
    // category `all` means the same as none.
    const files = filesIn(service, roomIn(call), uid, call.spaceId).filter(
      (file) => matches(file.name) && (!category || category === 'all' || file.category === category),
    );
    const { list, ...paging } = pageOf(files, body, 20);
    return { ...paging, files: list };
  });

  api.post('message/extra/sync', (call) =>
    syncExtras(call.service, roomIn(call), call.uid, call.body.count('extra_version', 0), limitIn(call.body, 100)),
  );

  api.post('message/revoke', (call) => {
    const { service, uid, query } = call;
    // This call carries its channel and message in the query, so the room must be read from there
    // and not from the body.
    const room = roomIn(call, query);
    revokeMessage(service, room, getMessage(service, room, query.text('message_id')), uid);
  });

  api.post('message/edit', (call) => {
    const { service, uid, body } = call;
    const room = roomIn(call);
    const edit = body.all.content_edit;
    // The edit may arrive as JSON text or as an object; both are checked alike before anything is
    // stored.
    const payload = typeof edit === 'string' ? parseRecord(edit) : edit;
    if (!isStorablePayload(payload)) throw invalid('content_edit');
    editMessage(service, room, getMessage(service, room, body.text('message_id')), uid, payload);
  });

  api.post('message/readed', (call) =>
    addReadReceipts(call.service, roomIn(call), call.uid, call.body.texts('message_ids')),
  );

  // A message that never arrived here, such as a failed one, has nothing to delete.
  api.delete('message', (call) => {
    const { service, uid, body } = call;
    // Each item names its own channel. All messages are found before the first is deleted, so an
    // item whose channel is refused stops the call while nothing has been changed.
    const messages = body
      .items()
      .flatMap((item) => findMessage(service, roomIn(call, item), item.optionalText('message_id') ?? '') ?? []);
    for (const message of messages) deleteMessage(service, message, uid);
  });

  api.post('message/offset', (call) =>
    clearHistory(call.service, roomIn(call), call.uid, call.body.count('message_seq', 0)),
  );

  // `channel_ids` narrows nothing: a client keeps one version for all channels and would miss the others for good.
  api.post('message/reminder/sync', ({ service, uid, body }) =>
    syncReminders(service, uid, body.count('version', 0), limitIn(body, 100)),
  );
  api.post('message/reminder/done', ({ service, uid, body }) =>
    finishOwnReminders(service, uid, body.texts().map(Number)),
  );

  api.post('reactions', ({ service, uid, body }) => {
    // A missing room is answered here with a 404. `toggleReaction` gets the bare id, unlike
    // revoking and editing, so finding the message is left to it.
    const room = findRoom(service, uid, channelIn(body));
    if (!room) throw notFound('channel');
    return toggleReaction(service, room, body.text('message_id'), uid, body.text('emoji', MAX_EMOJI_LENGTH));
  });

  api.post('reaction/sync', (call) =>
    syncReactions(call.service, roomIn(call), call.uid, call.body.count('seq', 0), limitIn(call.body, 200)),
  );
}
