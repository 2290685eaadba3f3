import type { EventRecord } from './eventRecord';

export const BATCH_PATH = '/v1/e/b';
const FLUSH_SIZE = 20;
const MAX_RETRY = 3;
const FIRST_RETRY_MS = 500;

/** Posts one batch and tells whether it was taken. It never rejects. */
export type PostBatch = (events: EventRecord[], options: { keepalive: boolean }) => Promise<boolean>;

/** Gathers event records and sends them in batches, with a few retries. */
export class EventQueue {
  droppedCount = 0;
  /** While the page is hidden or being left, records wait for the timer or for `flushOnUnload`. */
  unloading = false;

  #queue: EventRecord[] = [];
  /** Raised by `discard`, so that a batch that is under way is not tried again. */
  #generation = 0;
  readonly #retryTimers = new Set<ReturnType<typeof setTimeout>>();
  readonly #post: PostBatch;

  constructor(post: PostBatch) {
    this.#post = post;
  }

  get length(): number {
    return this.#queue.length;
  }

  enqueue(record: EventRecord, { immediate = false } = {}): void {
    this.#queue.push(record);
    if (!this.unloading && (immediate || this.#queue.length >= FLUSH_SIZE)) this.flush();
  }

  flush(): void {
    if (this.#queue.length > 0) void this.#sendBatch(this.#queue.splice(0), 0);
  }

  /** One try that may outlive the page. */
  flushOnUnload(): void {
    if (this.#queue.length > 0) void this.#post(this.#queue.splice(0), { keepalive: true });
  }

  discard(): void {
    this.#generation++;
    this.#queue = [];
    for (const timer of this.#retryTimers) clearTimeout(timer);
    this.#retryTimers.clear();
  }

  async #sendBatch(events: EventRecord[], retries: number): Promise<void> {
    const generation = this.#generation;
    if (await this.#post(events, { keepalive: false })) return;
    if (retries >= MAX_RETRY || generation !== this.#generation) {
      this.droppedCount += events.length;
      return;
    }
    const retry = () => {
      this.#retryTimers.delete(timer);
      void this.#sendBatch(events, retries + 1);
    };
    const timer = setTimeout(retry, FIRST_RETRY_MS * 2 ** retries);
    this.#retryTimers.add(timer);
  }
}
