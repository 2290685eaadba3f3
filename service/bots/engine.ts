/*
 * Listens for sent messages and has the addressed bots answer them. Each message is first judged
 * as a question, then offered to each bot, and an answer joins the queue of its room, so that two
 * bots in one room don't talk over each other while other rooms go on. All answers share one abort
 * signal, which the function returned by startBots sets off.
 */
import { isJsonObject } from '@/imClient/frames';
import { answersWithoutMention } from '../domain/botSettings';
import { peopleIn, type Room, roomOfKey } from '../domain/rooms';
import { nameOf, users } from '../domain/users';
import { ContentType, textOf } from '../im/protocol';
import type { Service } from '../service';
import type { StoredMessage } from '../store/MessageLog';
import { table } from '../store/table';
import type { Bot } from './bot';
import { AnswerCalledOff, voiceIn } from './voice';

export const silencedBots = table<true>('silencedBots', { saved: false });

/** Lets the bots answer what people send them, in each room one answer after the other. Returns the end of it. */
export function startBots(service: Service, bots: Map<string, Bot>): () => void {
  const running = new AbortController();
  const lastAnswers = new Map<string, Promise<void>>();

  function enqueue(room: Room, answer: () => Promise<void>): void {
    // The stored promise already includes the catch, so a failed answer doesn't keep the next one
    // from running.
    const done = (lastAnswers.get(room.key) ?? Promise.resolve())
      .then(answer)
      .catch((error) => {
        // An answer that was called off is a normal end and isn't logged.
        if (!(error instanceof AnswerCalledOff)) service.log(`A bot could not answer: ${error}`);
      })
      .finally(() => {
        // Only the last answer in line may clear the entry. If the first did so while a second was
        // queued, a third would start beside the second.
        if (lastAnswers.get(room.key) === done) lastAnswers.delete(room.key);
      });
    lastAnswers.set(room.key, done);
  }

  function hear(message: StoredMessage): void {
    const room = isQuestion(service, message) ? roomOfKey(service, message.roomKey) : undefined;
    if (!room) return;
    for (const [uid, bot] of bots) {
      if (!isAddressed(service, room, message, uid)) continue;
      const text = textOf(message.payload.content).replaceAll(`@${nameOf(service, uid)}`, '');
      const inGroup = room.kind !== 'direct';
      const fromOwner = !inGroup && users(service).get(uid)?.creatorUid === message.fromUid;
      const question = { text: text.trim(), inGroup, fromOwner };
      // The voice is made when the answer's turn comes, not when the question is heard.
      enqueue(room, () => bot.answer(question, voiceIn(service, room, uid, message, running.signal)));
    }
  }

  service.events.on('sent', hear);
  // Stops hearing before it aborts, so no new answer can join the queue afterwards.
  return () => {
    service.events.off('sent', hear);
    running.abort();
  };
}

/** Bots don't hear each other, or they would never stop; nor what is to be burnt after reading, which they might quote. */
function isQuestion(service: Service, { payload, seq, stream, fromUid }: StoredMessage): boolean {
  const isStoredText = payload.type === ContentType.text && seq > 0 && !stream;
  return isStoredText && payload.flame !== 1 && !users(service).get(fromUid)?.robot;
}

function isAddressed(service: Service, room: Room, { payload: { mention } }: StoredMessage, uid: string): boolean {
  // Being in the map isn't enough: the uid must belong to a robot user who is in this room and
  // isn't silenced.
  if (!users(service).get(uid)?.robot || silencedBots(service).has(uid) || !peopleIn(room).includes(uid)) return false;
  if (room.kind === 'direct' || answersWithoutMention(service, uid, room.group)) return true;
  // The mention comes from the sender's payload, so its shape is checked first. What counts is the
  // uid, not the name typed in the text.
  return isJsonObject(mention) && Array.isArray(mention.uids) && mention.uids.includes(uid);
}
