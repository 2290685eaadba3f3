/*
 * Adds control routes for the messaging side: sending one message or a great many, editing,
 * sending commands to users, and stopping, starting or emptying the IM server. They act in the
 * name of a user given in the request or, for an edit, of the message's own sender. Single
 * messages go through sendMessage, which can refuse them, while bulk ones are posted straight to
 * the room. The server handled here is the one that the reset also stops and starts.
 */
import { command } from '../domain/commands';
import { endLogins } from '../domain/logins';
import { editMessage } from '../domain/messageChanges';
import { postMany } from '../domain/posting';
import { invalid, notFound, Refusal } from '../domain/Refusal';
import { enterRoom, roomOfKey } from '../domain/rooms';
import { sendMessage } from '../domain/sending';
import { getUser } from '../domain/users';
import type { Api } from '../http/api';
import { channelIn } from '../http/requestParts';
import type { ImServer } from '../im/ImServer';
import { ContentType } from '../im/protocol';

const MAX_MESSAGES_AT_ONCE = 100_000;

export function imControlRoutes(api: Api, im: ImServer): void {
  // With the sender's rights, but with any payload: also those that only bots and the service can send.
  api.site.post('__control/message', ({ service, body }) => {
    const streamNo = body.optionalText('stream_no');
    const timestamp = body.optionalCount('timestamp');
    // The time is in seconds, and a Date reaches 8,640,000,000,000 of them from 1970. One more
    // gives an invalid date, whose getTime is NaN.
    if (timestamp && Number.isNaN(new Date(timestamp * 1000).getTime())) throw invalid('timestamp');
    const { reasonCode, message } = sendMessage(service, channelIn(body), {
      fromUid: getUser(service, body.text('from')).uid,
      payload: body.record('payload'),
      clientMsgNo: body.optionalText('client_msg_no'),
      setting: body.optionalCount('setting'),
      timestamp,
      unstored: body.optionalFlag('no_persist') === 1,
      stream: streamNo
        ? { no: streamNo, seq: body.count('stream_seq', 0), flag: body.count('stream_flag', 0) }
        : undefined,
    });
    // A refusal comes back as a reason code without a message, not as an exception, so it is
    // turned into a 400 here for the test to see.
    if (!message)
      throw new Refusal(400, 'err.control.refused', `The message was refused with reason code ${reasonCode}`);
    return { message_id: message.id, message_seq: message.seq, client_msg_no: message.clientMsgNo };
  });

  api.site.post('__control/messages', ({ service, body }) => {
    const [fromUid, count, text] = [body.text('from'), body.count('count'), body.text('text')];
    if (count > MAX_MESSAGES_AT_ONCE) throw invalid('count');
    // Replaces each {n}, so "Note {n}" becomes "Note 7" for number 7 and the messages can be told
    // apart.
    const payload = (number: number) => ({ type: ContentType.text, content: text.replaceAll('{n}', String(number)) });
    postMany(service, enterRoom(service, fromUid, channelIn(body)), { fromUid, count, payload });
  });

  api.site.post('__control/edit', ({ service, body }) => {
    const message = service.store.messages.find(body.text('message_id'));
    // The message knows its room just by key. A missing message and a missing room give the same
    // refusal.
    const room = message && roomOfKey(service, message.roomKey);
    if (!room) throw notFound('message');
    // Made as the message's own sender, so the caller names no user.
    editMessage(service, room, message, message.fromUid, body.record('payload'));
  });

  api.site.post('__control/command', ({ service, body }) => {
    // Accepts one uid or a list of them, as command takes a list.
    const to = Array.isArray(body.all.to) ? body.texts('to') : [body.text('to')];
    command(service, to, body.text('cmd'), body.has('param') ? body.record('param') : {}, {
      channel_id: body.optionalText('channel_id'),
      channel_type: body.optionalCount('channel_type'),
      from_uid: body.optionalText('from_uid'),
    });
  });

  api.site.post('__control/im', ({ service, body }) => {
    const action = body.text('action');
    const uid = body.optionalText('uid');
    if (action === 'stop') im.stop();
    else if (action === 'start') im.start();
    else if (action === 'kick') endLogins(service, (login) => !uid || login.uid === uid);
    else throw invalid('action');
  });
}
