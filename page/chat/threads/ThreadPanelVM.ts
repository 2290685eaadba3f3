/*
 * Loads one thread and keeps it in step with its row in the list model. The answer is stored here
 * and also laid over the list, and reading the thread merges the two again, so a change made
 * through either side shows in both. Mounting starts the load; unmounting drops the pending answer
 * and aborts the signal under which it is asked for.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg, isNotFound } from '@/framework/rest/normalizeApiError';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { ThreadStatus } from '@/im/model/threads';
import { insist } from '@/im/services/insist';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { awaitThreadReactivation } from '@/im/threads/archiveState';
import { systemClock } from '@/imClient/clock';
import type { ThreadListVM } from './ThreadListVM';

/** The one thread that the panel shows. It and its row in the list always say the same. */
export class ThreadPanelVM extends ProviderListener {
  readonly list: ThreadListVM;
  readonly shortId: string;
  failure: { notFound: boolean; reason: string } | undefined;

  readonly #latest = new LatestAnswer();
  #record: ThreadRecord | undefined;
  #mounted = false;
  #closed = new AbortController();

  constructor(list: ThreadListVM, shortId: string) {
    super();
    this.list = list;
    this.shortId = shortId;
  }

  /** Absent while it loads. Only the group's first threads have a row. */
  get thread(): ThreadRecord | undefined {
    // The row is spread last, so its fields win: a record that says active under a row just
    // archived reads as archived. Without a record the answer is undefined, even if a row exists.
    return this.#record && { ...this.#record, ...this.list.find(this.shortId) };
  }

  override didMount(): void {
    this.#mounted = true;
    // An aborted controller stays aborted, so each mount needs a new one.
    this.#closed = new AbortController();
    void this.load();
  }

  override didUnMount(): void {
    this.#mounted = false;
    this.#latest.drop();
    this.#closed.abort();
  }

  override renew(): void {
    void this.load();
  }

  async load(): Promise<void> {
    this.failure = undefined;
    this.notifyListener();
    const ask = () => ZERuv.dataSource.channelDataSource.threadGet(this.list.groupNo, this.shortId);
    await this.#latest.run(
      // A lost request mustn't take away the field in which the user is writing already.
      () => insist(systemClock, ask, this.#closed.signal),
      (thread) => {
        this.#record = thread;
        // The list must get the answer too, or an older row would cover the fresh fields.
        this.update(thread);
      },
      (error) => {
        this.failure = { notFound: isNotFound(error), reason: extractErrorMsg(error) };
        this.notifyListener();
      },
    );
  }

  update(fields: Partial<ThreadRecord>): void {
    this.#record &&= { ...this.#record, ...fields };
    this.list.update(this.shortId, fields);
    this.notifyListener();
  }

  readonly onMessageSent = async (): Promise<void> => {
    if (this.thread && this.thread.status !== ThreadStatus.Archived) return;
    const ids = { groupNo: this.list.groupNo, shortId: this.shortId };
    const active = await awaitThreadReactivation(ids, () => this.#mounted);
    if (active) this.update(active);
  };
}
