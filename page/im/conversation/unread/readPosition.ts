import { PullMode } from '@/imClient/frames';
import type { Message } from '@/imClient/records';
import { SyncMessageOptions } from '../../model/messagePaging';
import type { ConversationHost } from '../conversationHost';
import type { Timeline } from '../list/timeline';
import { countUnread, isCounted, type ToldCount } from './countUnread';

const MOST_PAGES = 4;
const LONGEST_PAGE = 300;
/** So many messages that were read or don't count find room in a page beside the unread ones. */
const READ_BESIDE = 10;

/** Collects what is known about how far the user has read. What follows from it is calculated anew each time. */
export class ReadPosition {
  readonly #host: ConversationHost;
  readonly #timeline: Timeline;
  readonly #uncounted = new Set<number>();
  #told?: ToldCount;
  #seenSeq = 0;

  constructor(host: ConversationHost, timeline: Timeline) {
    this.#host = host;
    this.#timeline = timeline;
  }

  /** The last message that was read. */
  get seq(): number {
    return this.#count().readSeq;
  }

  /** Nothing while nobody has said from where to count. */
  get unread(): number | undefined {
    return this.#count().unread;
  }

  get knowsUncounted(): boolean {
    return this.#uncounted.size > 0;
  }

  get newestSeq(): number {
    return Math.max(this.#timeline.newestSeq, this.#told?.upToSeq ?? 0);
  }

  /** Reading never takes the position back, so a word that would is an old one. */
  hear(told: ToldCount): void {
    if (!this.#told || this.#count(told).readSeq >= this.seq) this.#told = told;
  }

  /** Where nobody has counted yet, the unread messages are the last ones up to there. */
  countFrom(unread: number, upToSeq: number): void {
    this.#told ??= { unread, upToSeq };
  }

  see(messageSeq: number): void {
    if (!(messageSeq > this.#seenSeq)) return;
    this.#seenSeq = messageSeq;
    for (const passed of this.#uncounted) if (passed <= messageSeq) this.#uncounted.delete(passed);
  }

  /** Takes a stretch of the history. What it leaves out, nobody can read. */
  learn(messages: readonly Message[], firstSeq: number, lastSeq: number): void {
    const { channel, env } = this.#host;
    const counted = new Set(messages.flatMap((each) => (isCounted(channel, each, env) ? each.messageSeq : [])));
    for (let seq = Math.max(firstSeq, this.#seenSeq + 1); seq <= lastSeq; seq++) {
      if (!counted.has(seq)) this.#uncounted.add(seq);
    }
  }

  /**
   * Reads back from the end until it has met the last read message, since only then it is known which of those after it
   * don't count. What lies beyond its pages is taken to count. Answers the newest page.
   */
  async survey(): Promise<Message[]> {
    const { channel, env } = this.#host;
    const newest = await this.askNewest();
    let startMessageSeq = 0;
    let page = newest;
    for (let pages = 1; ; pages++) {
      const [first, last] = [page[0], page.at(-1)];
      if (!first || !last) break;
      this.learn(page, first.messageSeq, startMessageSeq || last.messageSeq);
      if (first.messageSeq <= Math.max(this.seq, 1) || pages === MOST_PAGES) break;
      startMessageSeq = first.messageSeq - 1;
      const request = { startMessageSeq, limit: LONGEST_PAGE, pullMode: PullMode.down };
      page = await env.conversationProvider.syncMessages(channel, new SyncMessageOptions(request));
    }
    return newest;
  }

  /** The page from the end that should hold all unread messages. */
  askNewest(): Promise<Message[]> {
    const { channel, env } = this.#host;
    const limit = Math.min(Math.max(env.pageSize, (this.unread ?? 0) + READ_BESIDE), LONGEST_PAGE);
    return env.conversationProvider.syncMessages(channel, new SyncMessageOptions({ limit }));
  }

  #count(told = this.#told) {
    return countUnread({
      told,
      seenSeq: this.#seenSeq,
      uncounted: this.#uncounted,
      newestSeq: this.#timeline.newestSeq,
    });
  }
}
