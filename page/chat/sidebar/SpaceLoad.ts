import { ZERuv } from '@/framework/app/ZERuv';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';

/** What a reload may take before grey rows replace the old ones. */
const PATIENCE_MS = 200;

/**
 * Something of the current space that is always loaded as a whole. A full load shows that it runs and that it failed;
 * a quiet one does neither. No answer counts after a newer one, a local change, another space or the end.
 */
export class SpaceLoad<Data> {
  data: Data;
  failed = false;
  /** A full load is under way. */
  isLoading = false;
  /** There is nothing to show yet, or a full load takes long. */
  showsLoading = true;

  readonly #empty: Data;
  readonly #request: (spaceId: string) => Promise<Data>;
  readonly #onChange: () => void;
  readonly #loads = new LatestAnswer();
  readonly #quietLoads = new LatestAnswer();
  #isCurrent = () => false;
  #patience?: ReturnType<typeof setTimeout>;

  constructor(empty: Data, request: (spaceId: string) => Promise<Data>, onChange: () => void) {
    this.data = this.#empty = empty;
    this.#request = request;
    this.#onChange = onChange;
  }

  /** Forgets what it has, and loads for the space and session of this moment. */
  start(): void {
    this.stop();
    this.#isCurrent = captureCurrentImConversationSyncContext();
    this.#settle(this.#empty);
    this.showsLoading = Boolean(ZERuv.shared.currentSpaceId);
    void this.reload();
  }

  stop(): void {
    this.#isCurrent = () => false;
    this.#loads.drop();
    this.#quietLoads.drop();
    clearTimeout(this.#patience);
  }

  /** Never rejects. */
  async reload({ silent = false } = {}): Promise<void> {
    const spaceId = ZERuv.shared.currentSpaceId;
    if (!spaceId || !this.#isCurrent()) return;
    if (!silent) this.#beginFullLoad();
    await (silent ? this.#quietLoads : this.#loads).run(
      () => this.#request(spaceId),
      (data) => {
        if (!this.#isCurrent()) return;
        this.#settle(data);
        this.#onChange();
      },
      () => {
        if (silent || !this.#isCurrent()) return;
        this.#settle(this.data);
        this.failed = true;
        this.#onChange();
      },
    );
  }

  /** A change made here. The answers that are on their way don't know of it. */
  commit(data: Data): void {
    this.#quietLoads.drop();
    this.#settle(data);
    this.#onChange();
  }

  /** A change that the next answer may replace. */
  patch(data: Data): void {
    this.data = data;
    this.#onChange();
  }

  #beginFullLoad(): void {
    this.#quietLoads.drop();
    // After a failure there are no rows to leave standing.
    this.showsLoading ||= this.failed;
    this.isLoading = true;
    this.failed = false;
    clearTimeout(this.#patience);
    this.#patience = setTimeout(() => {
      this.showsLoading = true;
      this.#onChange();
    }, PATIENCE_MS);
    this.#onChange();
  }

  #settle(data: Data): void {
    this.#loads.drop();
    clearTimeout(this.#patience);
    this.data = data;
    this.failed = false;
    this.isLoading = false;
    this.showsLoading = false;
  }
}
