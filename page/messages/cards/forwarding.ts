/*
 * Works out what content a message carries when it is forwarded alone, or throws when its card
 * must stay where it is. A summary card with a share id is refused outright. An interactive card
 * is searched for inputs and submit actions, and one that passes is stamped with the first trusted
 * sender found. Other content goes on as it is, except that a quote loses its place in the old
 * chat.
 */
import { InteractiveCardForwardBlockedError } from '@/im/conversation/sending/mergeforward';
import { getEffectiveContent as getShownContent } from '@/im/message/effectiveContent';
import { type MessageContent, textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import type { Message } from '@/imClient/records';
import { SummaryCardContent } from '../summary/summaryCardContent';
import { classifyCardSender, isTrustedCardSender } from './cardSender';
import { InteractiveCardContent } from './interactiveCardContent';

export class SummaryCardForwardBlockedError extends Error {
  override readonly name = 'SummaryCardForwardBlockedError';

  constructor() {
    super('summary share cards cannot be forwarded without creating a new grant');
  }
}

/** What is sent when the message is forwarded by itself. Throws for a card that may not be forwarded. */
export function getEffectiveContent(message: Message): MessageContent {
  const content = getShownContent(message);
  if (content instanceof SummaryCardContent && content.shareId) throw new SummaryCardForwardBlockedError();
  if (!(content instanceof InteractiveCardContent)) return withPlacelessQuote(content);

  if (!isInteractiveCardForwardable(content)) throw new InteractiveCardForwardBlockedError();
  // The message's own sender is tried first, then the origin recorded by an earlier forward, so a
  // card keeps its trusted origin even when an ordinary user passes it on.
  const origin = [message.fromUID, content.forwardedFromUID].find((uid) =>
    isTrustedCardSender(classifyCardSender(uid)),
  );
  return origin ? cloneInteractiveCardContentForForward(content, origin) : content;
}

/** A quote names the place of its message in the chat that it was sent to. Elsewhere, another message stands there. */
function withPlacelessQuote(content: MessageContent): MessageContent {
  if (!content.reply) return content;
  // The original serves as prototype, so `instanceof`, methods and the other fields still work
  // through it. Only `reply` is shadowed, and the message on display keeps its real `messageSeq`.
  const forwarded: MessageContent = Object.create(content);
  return Object.assign(forwarded, { reply: { ...content.reply, messageSeq: 0 } });
}

export function isInteractiveCardForwardable({ card }: InteractiveCardContent): boolean {
  return !hasForwardUnsafeInteraction(card);
}

const CHILD_LISTS = ['body', 'items', 'columns', 'rows', 'cells', 'actions'];

/** Walks without recursion: the sender decides how deep a card is. */
function hasForwardUnsafeInteraction(card: unknown): boolean {
  const elements = [card];
  // An array's iterator checks the length at every step, so elements pushed inside the loop are
  // visited too.
  for (const element of elements) {
    if (!isJsonObject(element)) continue;
    const type = textOf(element.type);
    // One match anywhere blocks the whole card: `Input.Text` by its prefix, `Action.Submit` by its
    // full name.
    if (type.startsWith('Input.') || type === 'Action.Submit') return true;
    // Either may be undefined; the object check above skips it on its turn.
    elements.push(element.selectAction, element.inlineAction);
    for (const children of CHILD_LISTS.map((key) => element[key]).filter(Array.isArray)) {
      // Pushed one by one, because spreading a very long list into one call could exceed the
      // engine's limit on arguments.
      for (const child of children) elements.push(child);
    }
  }
  return false;
}

function cloneInteractiveCardContentForForward(content: InteractiveCardContent, uid: string): InteractiveCardContent {
  const copy = new InteractiveCardContent();
  // The uid comes after the spread, so it replaces an origin that the card already carried.
  copy.decodeJSON({ ...content.encodeJSON(), forwarded_from_uid: uid });
  return copy;
}
