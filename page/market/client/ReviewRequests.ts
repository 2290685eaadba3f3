import { subscribeBus } from '@/framework/app/bus';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { deriveSkillReviewState, type PluginReviewState, type ReviewRequest } from '../records/reviews';
import { listReviewRequests, type ReviewListMode, type ReviewListOptions } from './reviewApi';
import { subscribeReviewsChanged } from './reviewChanges';

interface ReviewQuery extends Pick<ReviewListOptions, 'status' | 'pageSize'> {
  mode: ReviewListMode;
}

/** How many of the user's own requests are looked at for the state of their plugins. */
const OWN_REQUESTS = 100;

/**
 * The first page of a list of review requests. It is read again whenever an operation may have changed a review, and
 * keeps what it has when that fails.
 */
export class ReviewRequests extends ProviderListener {
  items: readonly ReviewRequest[] = [];
  total = 0;
  isLoading = false;

  readonly #query: ReviewQuery;
  readonly #list: typeof listReviewRequests;
  readonly #latest = new LatestAnswer();
  #running = new AbortController();
  #enabled: boolean;
  #removals: (() => void)[] = [];
  #states?: { of: readonly ReviewRequest[]; byPlugin: ReadonlyMap<string, PluginReviewState> };

  constructor(query: ReviewQuery, { enabled = true, list = listReviewRequests } = {}) {
    super();
    this.#query = query;
    this.#enabled = enabled;
    this.#list = list;
  }

  /** What the user submitted, for the state of their own plugins. */
  static ofUser(options?: { enabled?: boolean; list?: typeof listReviewRequests }): ReviewRequests {
    return new ReviewRequests({ mode: 'mine', pageSize: OWN_REQUESTS }, options);
  }

  /** The pending and the rejected request of each plugin. The same map until the list changes. */
  get stateByPlugin(): ReadonlyMap<string, PluginReviewState> {
    if (this.#states?.of !== this.items) {
      this.#states = { of: this.items, byPlugin: deriveSkillReviewState(this.items) };
    }
    return this.#states.byPlugin;
  }

  override didMount(): void {
    this.#removals = [
      subscribeReviewsChanged(this.refresh),
      subscribeBus('vz:outdated', this.refresh),
      subscribeSpaceEntered(() => {
        this.#clear();
        this.refresh();
      }),
    ];
    this.refresh();
  }

  override didUnMount(): void {
    for (const remove of this.#removals.splice(0)) remove();
    this.#drop();
  }

  /** While disabled it asks for nothing and is empty. */
  setEnabled(enabled: boolean): void {
    if (enabled === this.#enabled) return;
    this.#enabled = enabled;
    if (enabled) this.refresh();
    else this.#clear();
  }

  readonly refresh = (): void => {
    if (!this.#enabled) return;
    this.#drop();
    this.#running = new AbortController();
    this.isLoading = true;
    const { mode, ...options } = this.#query;
    void this.#latest.run(
      () => this.#list(mode, { ...options, signal: this.#running.signal }),
      ({ items, total }) => this.#show(items, total),
      () => {
        this.isLoading = false;
      },
    );
  };

  #drop(): void {
    this.#latest.drop();
    this.#running.abort();
    this.isLoading = false;
  }

  #clear(): void {
    this.#drop();
    this.#show([], 0);
  }

  #show(items: readonly ReviewRequest[], total: number): void {
    this.items = items;
    this.total = total;
    this.isLoading = false;
    this.notifyListener();
  }
}
