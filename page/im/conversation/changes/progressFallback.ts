import type { Cancel } from '@/imClient/clock';
import { PlainTextContent } from '@/imClient/contents';
import type { ImClient } from '@/imClient/ImClient';
import type { MessageWrap } from '../../message/messageWrap';
import type { ConversationHost } from '../conversationHost';
import type { Timeline } from '../list/timeline';
import { isCardEdit, isNonTerminalProgressCard, resolveProgressCard } from './progressCard';

const CARD_FALLBACK_MIN_IDLE_SEC = 3;

/** At which edit each card was finished, by its message id: a page or another view brings a new object. */
const finishedCards = new WeakMap<ImClient, Map<string, number>>();

/**
 * An agent sometimes posts its final reply and leaves its progress card running. When no update of the card follows
 * the reply, the card is shown as finished, on this client only.
 */
export class ProgressFallback {
  readonly #host: ConversationHost;
  readonly #timeline: Timeline;
  readonly #finished: Map<string, number>;
  readonly #timers = new Map<string, Cancel>();

  constructor(host: ConversationHost, timeline: Timeline) {
    const { im } = host.env;
    this.#host = host;
    this.#timeline = timeline;
    this.#finished = finishedCards.get(im) ?? new Map<string, number>();
    finishedCards.set(im, this.#finished);
  }

  noteArrival(message: MessageWrap): void {
    this.#stamp(message);
    const card = this.#runningCardBefore(message);
    if (card) this.#schedule(card);
  }

  /** The agent may have ended while nobody followed its chat. */
  notePage(messages: readonly MessageWrap[]): void {
    for (const message of messages) {
      const card = this.#runningCardBefore(message);
      if (card && card.remoteExtra.editedAt <= message.timestamp) this.#schedule(card);
    }
  }

  /** The agent's own word counts again, also after a local finish. */
  noteEdit(card: MessageWrap): void {
    this.#cancel(card.messageID);
    this.#stamp(card);
    this.catchUpOn(card);
  }

  catchUpOn(message: MessageWrap): void {
    message.localFallbackApplied = this.#finished.get(message.messageID) === editOf(message);
  }

  stop(): void {
    for (const messageId of this.#timers.keys()) this.#cancel(messageId);
  }

  get #nowSec(): number {
    return this.#host.env.clock.now() / 1000;
  }

  #stamp(message: MessageWrap): void {
    if (resolveProgressCard(message)) message.progressUpdatedAtSec = this.#nowSec;
  }

  /** The one that a final reply has left running. */
  #runningCardBefore({ content, send, fromUID, message, messageSeq }: MessageWrap): MessageWrap | undefined {
    const isFinalReply = content instanceof PlainTextContent && content.text.trim() && !message.streamNo;
    const card = isFinalReply && !send ? this.#latestCardOf(fromUID) : undefined;
    return card && card.messageSeq < messageSeq && isRunning(card) ? card : undefined;
  }

  #latestCardOf(uid: string): MessageWrap | undefined {
    const { pending, loaded } = this.#timeline;
    return pending.cardsBySender.get(uid)?.at(-1) ?? loaded.cardsBySender.get(uid)?.at(-1);
  }

  /** An update cancels the timer or comes with a page, so a card that is finished has been idle for that long. */
  #schedule(scheduled: MessageWrap): void {
    scheduled.progressUpdatedAtSec ??= this.#nowSec;
    const { messageID, fromUID, progressUpdatedAtSec } = scheduled;
    const edit = editOf(scheduled);
    const finish = () => {
      this.#timers.delete(messageID);
      const card = this.#latestCardOf(fromUID);
      if (card?.messageID !== messageID || editOf(card) !== edit || !isRunning(card)) return;
      this.#finished.set(messageID, edit);
      card.localFallbackApplied = true;
      card.touch();
      const idle = `${(this.#nowSec - progressUpdatedAtSec).toFixed(1)}s`;
      console.debug('[interactive-card] client fallback finalized stuck progress card', fromUID, messageID, idle);
      this.#host.notify();
    };
    this.#cancel(messageID);
    this.#timers.set(messageID, this.#host.env.clock.after(CARD_FALLBACK_MIN_IDLE_SEC * 1000, finish));
  }

  #cancel(messageId: string): void {
    this.#timers.get(messageId)?.();
    this.#timers.delete(messageId);
  }
}

function isRunning(card: MessageWrap): boolean {
  return !card.localFallbackApplied && isNonTerminalProgressCard(resolveProgressCard(card));
}

/** Receipts raise the version of a card that was never edited. */
function editOf({ remoteExtra }: MessageWrap): number {
  return isCardEdit(remoteExtra) ? remoteExtra.extraVersion : 0;
}
