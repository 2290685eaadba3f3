import type { Cancel } from '@/imClient/clock';
import { PlainTextContent } from '@/imClient/contents';
import type { MessageWrap } from '../../message/messageWrap';
import type { ConversationHost } from '../conversationHost';
import type { Timeline } from '../list/timeline';
import { isNonTerminalProgressCard, resolveProgressCard } from './progressCard';

const CARD_FALLBACK_MIN_IDLE_SEC = 3;

/**
 * An agent sometimes posts its final reply and leaves its progress card running. When no update of the card follows
 * the reply, the card is shown as finished, on this client only.
 */
export class ProgressFallback {
  readonly #host: ConversationHost;
  readonly #timeline: Timeline;
  readonly #timers = new Map<MessageWrap, Cancel>();

  constructor(host: ConversationHost, timeline: Timeline) {
    this.#host = host;
    this.#timeline = timeline;
  }

  noteArrival(message: MessageWrap): void {
    this.#stamp(message);
    const { content, send, fromUID } = message;
    const isFinalReply = content instanceof PlainTextContent && content.text.trim() && !message.message.streamNo;
    const card = isFinalReply && !send ? this.#latestCardOf(fromUID) : undefined;
    if (card && isRunning(card)) this.#schedule(card);
  }

  /** The agent's own word counts again, also after a local finish. */
  noteEdit(card: MessageWrap): void {
    this.#cancel(card);
    this.#stamp(card);
    card.localFallbackApplied = false;
  }

  stop(): void {
    for (const card of this.#timers.keys()) this.#cancel(card);
  }

  get #nowSec(): number {
    return this.#host.env.clock.now() / 1000;
  }

  #stamp(message: MessageWrap): void {
    if (resolveProgressCard(message)) message.progressUpdatedAtSec = this.#nowSec;
  }

  #latestCardOf(uid: string): MessageWrap | undefined {
    const { pending, loaded } = this.#timeline;
    return pending.cardsBySender.get(uid)?.at(-1) ?? loaded.cardsBySender.get(uid)?.at(-1);
  }

  /** Every update cancels the timer, so when it fires the card has been idle for at least that long. */
  #schedule(card: MessageWrap): void {
    card.progressUpdatedAtSec ??= this.#nowSec;
    const updatedAtSec = card.progressUpdatedAtSec;
    const finish = () => {
      this.#timers.delete(card);
      if (this.#latestCardOf(card.fromUID) !== card || !isRunning(card)) return;
      card.localFallbackApplied = true;
      card.touch();
      const idle = `${(this.#nowSec - updatedAtSec).toFixed(1)}s`;
      console.debug(
        '[interactive-card] client fallback finalized stuck progress card',
        card.fromUID,
        card.messageID,
        idle,
      );
      this.#host.notify();
    };
    this.#cancel(card);
    this.#timers.set(card, this.#host.env.clock.after(CARD_FALLBACK_MIN_IDLE_SEC * 1000, finish));
  }

  #cancel(card: MessageWrap): void {
    this.#timers.get(card)?.();
    this.#timers.delete(card);
  }
}

function isRunning(card: MessageWrap): boolean {
  return !card.localFallbackApplied && isNonTerminalProgressCard(resolveProgressCard(card));
}
