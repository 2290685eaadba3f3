/*
 * Takes the press of a submit button on a bot's card. The request passes checks on the room, the
 * message and its sender, then a look at whether this very submission was taken before; only then
 * are the action and inputs read. What the bot answers replaces the card by an edit, and the
 * caller learns just that the submission was accepted. Actions are looked up in the card as last
 * edited, so an answer can withdraw its own buttons.
 */
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { editMessage, getMessage } from '../domain/messageChanges';
import { forbidden, invalid, notFound, Refusal } from '../domain/Refusal';
import { enterRoom } from '../domain/rooms';
import { mayWrite } from '../domain/sending';
import { users } from '../domain/users';
import type { Call } from '../http/api';
import type { Fields } from '../http/Fields';
import { channelIn } from '../http/requestParts';
import { ContentType } from '../im/protocol';
import type { StoredMessage } from '../store/MessageLog';
import { rowKey, table } from '../store/table';
import type { Bot } from './bot';
import { silencedBots } from './engine';

const MAX_TOKEN_LENGTH = 64;
const MAX_FIELD_BYTES = 4096;
const MAX_TOTAL_BYTES = 16_384;

/** The submissions that were taken, by caller, message and the client's token. */
const taken = table<true>('cardActions');

/** A user has pressed a submit action. The card's bot answers, if at all, by editing the card. */
export function takeCardAction({ service, uid, body }: Call, bots: Map<string, Bot>) {
  const room = enterRoom(service, uid, channelIn(body));
  if (!mayWrite(service, room, uid)) throw forbidden();
  const message = getMessage(service, room, body.text('message_id'));
  // A recalled message is treated like one that doesn't exist.
  if (message.extra?.revoker) throw notFound('message');
  if (message.payload.type !== ContentType.interactiveCard) throw invalid('message_id');
  const { fromUid } = message;
  // Only a bot can answer a submission, so a card that a person posted is refused.
  if (!users(service).get(fromUid)?.robot) throw forbidden();

  // Before the action is looked for: the answer to the first try has usually removed it.
  const key = rowKey(uid, message.id, body.text('client_token', MAX_TOKEN_LENGTH));
  // A repeated request is accepted again but doesn't reach the bot a second time.
  if (taken(service).has(key)) return { accepted: true, replay: true };

  // Both parts are checked before the submission is noted as taken, so a refused one can be sent
  // again with the same token.
  const submission = { data: getSubmitAction(message, body.text('action_id')).data, inputs: inputsIn(body) };
  taken(service).set(key, true);
  // A bot that is silenced or may not write here leaves the card as it is; the submission is
  // accepted all the same.
  const listens = !silencedBots(service).has(fromUid) && mayWrite(service, room, fromUid);
  const answer = listens && bots.get(fromUid)?.answerCard?.(submission);
  // The edit stays in the space of the original card, whatever the bot's payload says.
  if (answer) editMessage(service, room, message, fromUid, { ...answer, space_id: message.payload.space_id });
  return { accepted: true, replay: false };
}

/** In the card as it reads now. */
function getSubmitAction({ payload, extra }: StoredMessage, id: string): JsonObject {
  const action = findSubmitAction((extra?.edit?.payload ?? payload).card, id);
  if (action) return action;
  // In a card that was never edited, the id can't have existed, so the request is wrong. After an
  // edit it may have been there before, hence the 409 below.
  if (!extra?.edit) throw invalid('action_id');
  throw new Refusal(409, 'err.server.card.action_gone', '卡片已更新', 'This card has changed meanwhile.');
}

function findSubmitAction(card: unknown, id: string): JsonObject | undefined {
  const nodes = [card];
  // The loop also visits what is pushed while it runs, so it walks the whole card level by level
  // without recursion.
  for (const node of nodes) {
    if (isJsonObject(node) && node.type === 'Action.Submit') {
      // A submit action with another id isn't searched any deeper. Of two with the same id, the
      // one on the higher level wins.
      if (node.id === id) return node;
    } else if (typeof node === 'object' && node !== null) {
      for (const child of Object.values(node)) nodes.push(child);
    }
  }
  return undefined;
}

function inputsIn(body: Fields): Record<string, string> {
  const entries = Object.entries(body.has('inputs') ? body.record('inputs') : {});
  let total = 0;
  for (const [id, value] of entries) {
    // Sizes are in UTF-8 bytes, not characters: 1366 Chinese characters of 3 bytes make 4098, just
    // over the limit.
    if (typeof value !== 'string' || Buffer.byteLength(value) > MAX_FIELD_BYTES) throw invalid('inputs');
    // The ids count too. Four values of 4096 bytes fill the total of 16384 exactly, so their ids
    // push it over.
    total += Buffer.byteLength(id + value);
  }
  if (total > MAX_TOTAL_BYTES) throw invalid('inputs');
  return Object.fromEntries(entries) as Record<string, string>;
}
