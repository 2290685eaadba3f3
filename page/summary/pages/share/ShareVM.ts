/*
 * Loads one shared summary with getSummaryShare and tells its listeners whenever the outcome
 * changes. Two fields carry three states: a snapshot, a failure, or neither while the first answer
 * is awaited. load clears what is shown before it asks, whereas renew asks quietly, and both end
 * in #show, which sets the two fields together before it notifies.
 */
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getSummaryShare } from '../../service/calls/tasks';
import type { SummaryShareSnapshot } from '../../service/records';

/** One shared summary, as it was when it was shared. */
export class ShareVM extends ProviderListener {
  snapshot?: SummaryShareSnapshot;
  hasFailed = false;

  readonly #shareId: string;
  readonly #latest = new LatestAnswer();

  constructor(shareId: string) {
    super();
    this.#shareId = shareId;
  }

  override didMount(): void {
    void this.load();
  }

  override didUnMount(): void {
    this.#latest.drop();
  }

  readonly load = (): Promise<void> => {
    this.#show(undefined, false);
    return this.#ask();
  };

  /** What was shared never changes. */
  override renew(): void {
    // A failure stays in view until the new answer is in, without a return to the loading state.
    if (!this.snapshot) void this.#ask();
  }

  #ask(): Promise<void> {
    return this.#latest.run(
      () => getSummaryShare(this.#shareId),
      ({ snapshot }) => this.#show(snapshot, false),
      () => this.#show(undefined, true),
    );
  }

  #show(snapshot: SummaryShareSnapshot | undefined, hasFailed: boolean): void {
    this.snapshot = snapshot;
    this.hasFailed = hasFailed;
    this.notifyListener();
  }
}
