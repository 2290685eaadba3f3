/*
 * Control routes that set up library data from outside the client. One shares a task's summary
 * into a channel, the other adds a number of documents for an owner. Sharing first stores the
 * snapshot and then sends the card that refers to it, so the card never names a share that is not
 * there yet.
 */
import { Refusal } from '../../domain/Refusal';
import { enterRoom } from '../../domain/rooms';
import { sendMessage } from '../../domain/sending';
import { getUser } from '../../domain/users';
import type { Api } from '../../http/api';
import { channelIn } from '../../http/requestParts';
import { getTask } from '../tasks';
import { addDocuments } from './documentLists';
import { shareSummary } from './shares';

/** More than a client shows of a share. */
const MAX_CONTENT_LENGTH = 500_000;

export function libraryControlRoutes(api: Api): void {
  // No screen of the client shares a summary.
  api.site.post('__control/summary/share', ({ service, body }) => {
    const task = getTask(service, body.text('task_id'));
    const channel = channelIn(body);
    // The task's creator enters the room and sends the card, whoever makes the call.
    const room = enterRoom(service, task.creatorUid, channel);
    const payload = shareSummary(service, task, room, { content: body.optionalText('content', MAX_CONTENT_LENGTH) });
    // A refused message comes back as a reason code without a message, which is turned into an
    // error here.
    const { reasonCode, message } = sendMessage(service, channel, { fromUid: task.creatorUid, payload });
    if (!message) throw new Refusal(400, 'err.control.refused', `The card was refused with reason code ${reasonCode}`);
    return { share_id: payload.share_id, message_id: message.id };
  });

  api.site.post('__control/summary/documents', ({ service, body }) => {
    const ownerUid = getUser(service, body.text('owner')).uid;
    addDocuments(service, { ownerUid, spaceId: body.text('space_id'), count: body.count('count') });
  });
}
