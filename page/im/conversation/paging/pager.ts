import { PullMode } from '@/imClient/frames';
import { lastSeqOf, type Message } from '@/imClient/records';
import { MessageWrap } from '../../message/messageWrap';
import { MessageContentTypeConst } from '../../model/contentTypes';
import { SyncMessageOptions } from '../../model/messagePaging';
import { wait } from '../../services/wait';
import type { ConversationHost } from '../conversationHost';
import type { Page, Timeline } from '../list/timeline';
import { sendQueueOf } from '../sending/sendQueue';
import { locatedPageStart } from './pageRules';

interface PagerEvents {
  /** A page is about to enter the list; `isWhole` when all that is held afterwards was read at one moment. */
  beforePage(page: Page, isWhole: boolean): void;
  afterPage(page: Page): void;
}

interface Answer {
  messages: Message[];
  hasNewer: boolean;
  /** It is made of two answers, and something may have changed between them. */
  isJoined?: boolean;
}

/** What happens when a page takes the place of the list. */
interface Arrival {
  /** Before anything is drawn, or the list would show another place first. */
  goThere?(): void;
  afterRender(): void;
}

/** Loads the history page by page. One request counts at a time: a jump makes every earlier answer void. */
export class Pager {
  /** From a request until its answer has been drawn. */
  loading = false;
  /** It only brings up to date what shows already, so nobody waits for it. */
  isQuiet = false;
  /** The oldest message has been loaded. */
  pulldownFinished = false;
  /** False until the first page has come. */
  hasPage = false;
  readonly #host: ConversationHost;
  readonly #timeline: Timeline;
  readonly #events: PagerEvents;
  #request = 0;
  #prepared?: Answer & { newestSeqAtRequest: number };

  constructor(host: ConversationHost, timeline: Timeline, events: PagerEvents) {
    this.#host = host;
    this.#timeline = timeline;
    this.#events = events;
  }

  /** The page with that message in place of the list; for 0, the newest page. False when a later request won. */
  loadAt(locateSeq: number, arrival: Arrival): Promise<boolean> {
    const prepared = this.#prepared;
    const answer = prepared && this.#pageAt(locateSeq, prepared);
    if (answer) return this.#replace(answer, arrival, prepared.newestSeqAtRequest);
    return this.#replace(this.askAt(locateSeq, prepared?.messages.at(-1)?.messageSeq), arrival);
  }

  /** Of what is held, only what a page with that message brings up to date: all else may be gone on another device. */
  keepAt(locateSeq: number): void {
    const stored = this.#timeline.loaded.list.filter(({ messageSeq }) => messageSeq > 0);
    this.#forgetOlder(this.#startAt(locateSeq) ?? stored.at(-this.#host.env.pageSize)?.messageSeq ?? 0);
  }

  /** The page with that message once more. What is newer stays, unless messages are missing in between. */
  renewAt(locateSeq: number): Promise<boolean> {
    const { newestSeq } = this.#timeline;
    // What is there shows first.
    const answer = wait(this.#host.env.clock, 0).then(() => this.askAt(locateSeq));
    const renewal = this.#run(answer, (page) => {
      if (!this.#timeline.adjoins(page.messages)) return this.#put(page, newestSeq);
      this.#forgetOlder(page.messages[0]?.messageSeq ?? 0);
      this.#add(page);
    });
    this.isQuiet = true;
    return renewal;
  }

  /** A page to either side of that message in place of the list. False when a later request won. */
  loadAround(messageSeq: number, afterRender: () => void): Promise<boolean> {
    const start = messageSeq - 1;
    // Towards older messages, 0 could be taken for "from the newest".
    const halves = Promise.all([start > 0 ? this.#ask(start, PullMode.down) : [], this.#askNewer(start)]);
    const answer = halves.then(([older, newer]) => ({
      ...newer,
      messages: [...older, ...newer.messages],
      isJoined: true,
    }));
    return this.#replace(answer, { afterRender });
  }

  async loadOlder(): Promise<void> {
    const { pagedFrom } = this.#timeline;
    if (this.loading || pagedFrom <= 1) return;
    await this.#run(this.#ask(pagedFrom - 1, PullMode.down), (messages) => {
      const page = this.#pageOf(messages, false);
      this.pulldownFinished = page.firstSeq <= 1;
      this.#timeline.addOlder(page);
    });
  }

  async loadNewer(): Promise<void> {
    const { pagedUpTo } = this.#timeline;
    if (this.loading || pagedUpTo <= 0) return;
    await this.#run(this.#askNewer(pagedUpTo), (answer) => this.#add(answer));
  }

  /**
   * Waits for the newest page, on which the place of the next one depends. Mostly it will do for that as well. Else the
   * page with that place is awaited, too, so that whatever the user does meanwhile can still count.
   */
  prepare(newest: Promise<Message[]>, locateSeq = () => 0): Promise<boolean> {
    const newestSeqAtRequest = this.#timeline.newestSeq;
    const answer = newest.then((messages) => {
      const [seq, page] = [locateSeq(), { messages, hasNewer: false }];
      return this.#pageAt(seq, page) ?? (seq > 0 ? this.askAt(seq, messages.at(-1)?.messageSeq) : page);
    });
    return this.#run(answer, (page) => {
      this.#prepared = { ...page, newestSeqAtRequest };
    });
  }

  /** Nothing if that message lies elsewhere. */
  #pageAt(locateSeq: number, page: Answer): Promise<Answer> | undefined {
    const [first, last] = [page.messages[0], page.messages.at(-1)];
    if (!first || !last) return undefined;
    const endsBefore = page.hasNewer && (locateSeq === 0 || locateSeq > last.messageSeq);
    const beginsAfter = locateSeq > 0 && locateSeq < first.messageSeq;
    return endsBefore || beginsAfter ? undefined : Promise.resolve(page);
  }

  /** Makes the running request void. */
  cancel(): void {
    this.#request++;
    this.loading = false;
  }

  /** The history was cleared, and a page that is under way would bring it back. */
  endHistory(): void {
    this.cancel();
    this.hasPage = true;
    this.pulldownFinished = true;
  }

  #replace(
    answer: Promise<Answer>,
    { goThere, afterRender }: Arrival,
    newestSeqAtRequest = this.#timeline.newestSeq,
  ): Promise<boolean> {
    const apply = (page: Answer) => {
      this.#put(page, newestSeqAtRequest);
      goThere?.();
    };
    return this.#run(answer, apply, afterRender);
  }

  #put({ messages, hasNewer, isJoined }: Answer, newestSeqAtRequest: number): void {
    const { channel, env } = this.#host;
    const page = this.#pageOf(messages, !isJoined);
    const queue = sendQueueOf(env.im);
    const unsent = queue.unsentCopies(channel, env);
    this.hasPage = true;
    this.pulldownFinished = page.firstSeq <= 1;
    this.#timeline.replace({ page, hasNewer, unsent, newestSeqAtRequest });
    // What has got its place only now keeps it in the next page.
    for (const { clientMsgNo, order } of unsent) {
      const queued = queue.find(clientMsgNo);
      if (queued) queued.order = order;
    }
    this.#events.afterPage(page);
  }

  #add({ messages, hasNewer }: Answer): void {
    const page = this.#pageOf(messages, false);
    this.#timeline.addNewer(page, hasNewer && this.#timeline.hasNewer);
    this.#events.afterPage(page);
  }

  #forgetOlder(messageSeq: number): void {
    this.#timeline.forgetOlder(messageSeq);
    this.pulldownFinished = this.#timeline.pagedFrom <= 1;
  }

  async #run<Result>(answer: Promise<Result>, apply: (result: Result) => void, afterRender?: () => void) {
    const request = ++this.#request;
    this.#prepared = undefined;
    const isCurrent = () => request === this.#request;
    const finish = () => {
      this.loading = false;
      this.#host.notify();
    };
    this.loading = true;
    this.isQuiet = false;
    this.#host.notify();
    try {
      const result = await answer;
      if (!isCurrent()) return false;
      apply(result);
    } catch (failure) {
      if (!isCurrent()) return false;
      finish();
      throw failure;
    }
    this.#host.notify(() => {
      if (!isCurrent()) return;
      finish();
      afterRender?.();
    });
    return true;
  }

  #ask(startMessageSeq: number, pullMode?: PullMode): Promise<Message[]> {
    const { channel, env } = this.#host;
    const options = new SyncMessageOptions({ startMessageSeq, pullMode, limit: env.pageSize });
    return env.conversationProvider.syncMessages(channel, options);
  }

  #startAt(locateSeq: number, answeredUpTo = 0): number | undefined {
    const lastSeq = Math.max(lastSeqOf(this.#host.conversation()), this.#timeline.newestSeq, answeredUpTo);
    return locatedPageStart(locateSeq, lastSeq, this.#host.env.pageSize);
  }

  /** The newest page, unless the message lies further back. */
  askAt(locateSeq: number, answeredUpTo?: number): Promise<Answer> {
    const start = this.#startAt(locateSeq, answeredUpTo);
    if (start !== undefined) return this.#askNewer(start);
    return this.#ask(0).then((messages) => ({ messages, hasNewer: false }));
  }

  /**
   * Only a short page proves that the end was reached. The conversation's last message doesn't: after an outage it
   * may be behind the service, and live messages would then be appended after a gap.
   */
  async #askNewer(startMessageSeq: number): Promise<Answer> {
    const messages = await this.#ask(startMessageSeq, PullMode.up);
    return { messages, hasNewer: messages.length >= this.#host.env.pageSize };
  }

  #pageOf(answer: Message[], isWhole: boolean): Page {
    const { channel, env } = this.#host;
    sendQueueOf(env.im).forgetStored(channel, answer);
    const page = {
      messages: answer
        .filter(({ isDeleted, contentType }) => !isDeleted && contentType !== MessageContentTypeConst.rtcData)
        .map((message) => new MessageWrap(message, env)),
      firstSeq: answer[0]?.messageSeq ?? 0,
      lastSeq: answer.at(-1)?.messageSeq ?? 0,
    };
    this.#events.beforePage(page, isWhole);
    return page;
  }
}
