/*
 * Gives a bot its means to act in one room: plain messages, streamed text, cards with later edits,
 * and the typing sign. Before they write, these check that the answer is still wanted and throw
 * AnswerCalledOff if not, so a bot stops at its next call without checks of its own. What they
 * post is marked with the space of the question, if it has one. A stream also has to be closed
 * when it breaks off, which stream sees to itself.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { StreamFlag } from '@/imClient/frames';
import { type CardKind, maySendCard } from '../domain/botSettings';
import { roomCommand } from '../domain/commands';
import { editMessage } from '../domain/messageChanges';
import { post } from '../domain/posting';
import { spaceOfMessage } from '../domain/reading';
import type { Room } from '../domain/rooms';
import { randomId } from '../domain/secrets';
import { mayWrite } from '../domain/sending';
import { nameOf } from '../domain/users';
import { ContentType } from '../im/protocol';
import type { Service } from '../service';
import type { Payload, StoredMessage, StreamPosition } from '../store/MessageLog';
import type { Voice } from './bot';

/**
 * With u the count goes by code points, so a chunk does not split a surrogate pair, and with s
 * line breaks are matched too and not lost.
 */
const CHUNK = /.{1,24}/gsu;
const CHUNK_INTERVAL_MS = 40;

/** The service stops, the bot may no longer write there, or question or answer was recalled. */
export class AnswerCalledOff extends Error {}

export function voiceIn(service: Service, room: Room, uid: string, question: StoredMessage, stop: AbortSignal): Voice {
  // A direct chat runs through several spaces, and an answer belongs to that of its question.
  const spaceId = spaceOfMessage(room, question);

  const inSpace = (payload: Payload) => ({ ...payload, ...(spaceId && { space_id: spaceId }) });

  function write(content: string, stream?: StreamPosition): StoredMessage {
    return post(service, room, { fromUid: uid, payload: inSpace({ type: ContentType.text, content }), stream });
  }

  function checkGoing(): void {
    // Asked anew at each call, since rights can go and the question can be recalled during an
    // answer. The recall is read from the question object passed in, so a copy of it would not
    // show one.
    if (stop.aborted || !mayWrite(service, room, uid) || question.extra?.revoker) throw new AnswerCalledOff();
  }

  async function pause(ms: number): Promise<void> {
    // An abort makes the sleep reject at once. That error is swallowed, so that checkGoing can
    // report the end as AnswerCalledOff.
    await sleep(ms, undefined, { signal: stop }).catch(() => {});
    checkGoing();
  }

  async function stream(text: string): Promise<void> {
    checkGoing();
    // Empty text matches nothing and still gives one message, with an empty first chunk and the
    // end flag.
    const [first = '', ...rest] = text.match(CHUNK) ?? [];
    const no = randomId();
    const message = write(first, { no, seq: 0, flag: rest.length > 0 ? StreamFlag.start : StreamFlag.end });
    // The next number is read from the first message's own stream position, which post therefore
    // has to move on with each piece.
    const add = (chunk: string, flag: number) => write(chunk, { no, seq: (message.stream?.seq ?? 0) + 1, flag });
    function end(): void {
      // Both the abort listener and the finally block call this; the check keeps a closed stream
      // from being closed again.
      if (message.stream?.flag !== StreamFlag.end) add('', StreamFlag.end);
    }

    // At once, while the state is still there: a stream left open would show its cursor for ever.
    stop.addEventListener('abort', end);
    try {
      for (const [index, chunk] of rest.entries()) {
        await pause(CHUNK_INTERVAL_MS);
        // checkGoing knows of the question alone, so a recall of the answer is looked for here.
        if (message.extra?.revoker) throw new AnswerCalledOff();
        // The last chunk closes the stream itself, so 60 characters go out as 24, 24 and 12 with
        // no empty piece after them.
        add(chunk, index === rest.length - 1 ? StreamFlag.end : StreamFlag.running);
      }
    } finally {
      // The signal can outlive this stream and would otherwise keep its listener.
      stop.removeEventListener('abort', end);
      end();
    }
  }

  function sendCard(kind: CardKind, card: Payload): (edited: Payload) => void {
    checkGoing();
    // Decided once: an edit can't change a message's type.
    const asCard = maySendCard(service, uid, kind);
    // Without the right to send this kind of card, the room gets its plain text, and later edits
    // change that text.
    const payloadOf = (next: Payload) => inSpace(asCard ? next : { type: ContentType.text, content: next.plain });
    const message = post(service, room, { fromUid: uid, payload: payloadOf(card) });
    return (edited) => {
      checkGoing();
      if (message.extra?.revoker) throw new AnswerCalledOff();
      editMessage(service, room, message, uid, payloadOf(edited));
    };
  }

  return {
    pause,
    stream,
    sendCard,
    showTyping() {
      checkGoing();
      roomCommand(service, room, 'typing', { from: uid, param: { from_uid: uid, from_name: nameOf(service, uid) } });
    },
    say(text) {
      checkGoing();
      write(text);
    },
  };
}
