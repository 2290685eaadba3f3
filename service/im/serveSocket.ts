/*
 * Takes one socket from its first frame to its end. A client has to send a `connect` frame with a
 * valid token in time; until then `connection` is undefined, and any frame but a ping or a connect
 * closes the socket. Afterwards each `send` frame goes through `acknowledge`, which checks it, has
 * it stored and always returns an answer. Closing the socket, from whichever side, takes the user
 * offline again.
 */
import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import { MessageReasonCode, type SendackFrame, type ServerFrame } from '@/imClient/frames';
import { findLogin } from '../domain/logins';
import { goOffline, goOnline } from '../domain/presence';
import { sendMessage } from '../domain/sending';
import { nowInSeconds } from '../domain/time';
import type { Service } from '../service';
import type { Connection } from './Connections';
import { isNoticeType, isStorablePayload, numberOf, parseRecord, textOf } from './protocol';

type Frame = Record<string, unknown>;

const CONNECT_TIMEOUT_MS = 10_000;
const PROTOCOL_ERROR = 1002;

/** Speaks the IM protocol on one socket. Frames are handled without waiting, so their order is that of storing. */
export function serveSocket(service: Service, socket: WebSocket, transport: Duplex): void {
  let connection: Connection | undefined;
  // Stopped by a successful connect or by the close. Pings are answered before the login but don't
  // extend the time.
  const connectTimer = setTimeout(() => socket.terminate(), CONNECT_TIMEOUT_MS);

  function send(frame: ServerFrame): void {
    // All frames of one turn leave in one write, which is what keeps a burst cheap.
    if (!transport.writableCorked) {
      // Later frames of the same turn find the stream corked and join the waiting data, so there
      // is one uncork for each cork.
      transport.cork();
      process.nextTick(() => transport.uncork());
    }
    socket.send(JSON.stringify(frame));
  }

  function connect({ uid, token, deviceFlag }: Frame): void {
    const login = typeof token === 'string' ? findLogin(service, token) : undefined;
    // All three must fit: a valid token sent with another user's id or another device flag is
    // refused like an unknown one.
    if (!login || login.uid !== uid || login.deviceFlag !== deviceFlag) {
      send({ t: 'connack', reasonCode: MessageReasonCode.reasonAuthFail });
      socket.close();
      return;
    }
    clearTimeout(connectTimer);
    connection = { login, send, close: () => socket.close() };
    // Sent before going online, so that the client sees its acceptance ahead of any frame which
    // that step causes.
    send({ t: 'connack', reasonCode: MessageReasonCode.reasonSuccess });
    goOnline(service, connection);
  }

  socket.on('message', (data) => {
    // A kicked client may go on talking until the closing handshake is over.
    if (socket.readyState !== socket.OPEN) return;
    // Text that holds no JSON object gives undefined and matches no branch but the last. A second
    // connect on an accepted connection is ignored, so a socket can't change its user.
    const frame = parseRecord(String(data));
    if (frame?.t === 'ping') send({ t: 'pong' });
    else if (frame?.t === 'connect' && !connection) connect(frame);
    else if (frame?.t === 'send' && connection) send(acknowledge(service, connection, frame));
    else if (!connection) socket.close(PROTOCOL_ERROR);
  });
  // Terminating leads to the close event, where the cleaning up is done. Without a listener the
  // error would be thrown.
  socket.on('error', () => socket.terminate());
  socket.on('close', () => {
    clearTimeout(connectTimer);
    // A socket that was never accepted has not gone online, so there is nothing to take back.
    if (connection) goOffline(service, connection);
  });
}

function acknowledge(service: Service, connection: Connection, frame: Frame): SendackFrame {
  const { payload } = frame;
  const clientSeq = typeof frame.clientSeq === 'number' ? frame.clientSeq : 0;
  const clientMsgNo = typeof frame.clientMsgNo === 'string' ? frame.clientMsgNo : '';
  // What a refusal reports: no id and sequence 0. The client's own two values are returned so that
  // it can match the answer to its message.
  const ack = {
    t: 'sendack',
    clientSeq,
    clientMsgNo,
    messageId: '',
    messageSeq: 0,
    timestamp: nowInSeconds(),
  } as const;

  // The message number is required because a repeated send is recognised by it. Notice types are
  // refused here since only the service may write them.
  if (!clientMsgNo || !isStorablePayload(payload) || isNoticeType(payload.type)) {
    return { ...ack, reasonCode: MessageReasonCode.reasonPayloadDecodeError };
  }
  try {
    const channel = { id: textOf(frame.channelId), type: numberOf(frame.channelType) };
    // The sender comes from the login, never from the frame. The setting is cut to one byte: 257
    // becomes 1, and a missing one, which is NaN, becomes 0.
    const draft = {
      fromUid: connection.login.uid,
      payload,
      clientSeq,
      clientMsgNo,
      setting: numberOf(frame.setting) & 0xff,
    };
    const { reasonCode, message } = sendMessage(service, channel, draft, connection);
    if (!message) return { ...ack, reasonCode };
    return { ...ack, reasonCode, messageId: message.id, messageSeq: message.seq, timestamp: message.timestamp };
  } catch (error) {
    // The client still gets an answer under its own numbers, instead of the error leaving the
    // event handler.
    service.log(`A message could not be stored: ${error}`);
    return { ...ack, reasonCode: MessageReasonCode.reasonSystemError };
  }
}
