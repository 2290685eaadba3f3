/*
 * Loads a single review request and sends the decision on it. `load` shows the loading state and
 * hands over to `renew`, which asks again without that state; both depend on `#latest` to settle
 * which answer counts. `approve` and `reject` share `#decide`, which needs a request that has
 * already arrived. All calls carry the same `#scope`, and every visible change passes through
 * `#set`, which also notifies the listener.
 */
import { beginDeed } from '@/framework/controls/deed';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getCurrentSpaceId } from '../client/marketRequest';
import { approveReview, getReviewRequest, rejectReview } from '../client/reviewApi';
import { messageOf } from '../client/skillRequest';
import type { ReviewRequest } from '../records/reviews';

const DETAIL_API = { approveReview, getReviewRequest, rejectReview };

/** One request in full. Its space is that of the opening, whatever the window shows later. */
export class ReviewDetailVM extends ProviderListener {
  request?: ReviewRequest;
  isLoading = true;
  error = '';
  isDeciding = false;

  readonly #reviewId: string;
  readonly #api: typeof DETAIL_API;
  readonly #scope = { spaceId: getCurrentSpaceId() };
  readonly #latest = new LatestAnswer();
  #isMounted = false;

  constructor(reviewId: string, api = DETAIL_API) {
    super();
    this.#reviewId = reviewId;
    this.#api = api;
  }

  override didMount(): void {
    this.#isMounted = true;
    this.load();
  }

  override didUnMount(): void {
    this.#isMounted = false;
    this.#latest.drop();
  }

  readonly load = (): void => {
    this.#set({ isLoading: true, error: '' });
    this.renew();
  };

  override renew(): void {
    // Remembers the error as the request leaves, so the answer can tell an old message from a new
    // one. If `error` was '' here and a refused decision has set 'Busy' by the time the answer
    // comes, 'Busy' stays; an unchanged message is cleared.
    const earlier = this.error;
    void this.#latest.run(
      () => this.#api.getReviewRequest(this.#reviewId, this.#scope),
      // A decision that was refused causes this, and is told meanwhile.
      (request) => this.#set({ request, isLoading: false, error: this.error === earlier ? '' : this.error }),
      (failure) => this.#set({ isLoading: false, error: messageOf(failure, t('skillMarket.common.loadFailed')) }),
    );
  }

  /** Both answer whether the service took the decision and the dialog is still there. If it didn't, `error` says why. */
  approve(): Promise<boolean> {
    return this.#decide(
      () => this.#api.approveReview(this.#reviewId, this.#scope),
      t('skillMarket.review.approveFailed'),
    );
  }

  reject(reason: string): Promise<boolean> {
    return this.#decide(
      () => this.#api.rejectReview(this.#reviewId, reason, this.#scope),
      t('skillMarket.review.actionFailed'),
    );
  }

  async #decide(send: () => Promise<void>, failedText: string): Promise<boolean> {
    // Before the request has loaded, `request?.status` is undefined, so nothing is sent then
    // either.
    if (this.isDeciding || this.request?.status !== 'pending') return false;
    this.#set({ isDeciding: true, error: '' });
    const complain = beginDeed('skillMarket.review.actionFailed');
    const error = await send().then(
      () => '',
      (failure: unknown) => messageOf(failure, failedText),
    );
    this.#set({ isDeciding: false, error });
    // A mounted dialog shows `error` itself. After unmounting, the failure goes to `complain`,
    // unless the user has moved on to another space.
    if (this.#isMounted) return error === '';
    // Who has left would take it for done.
    if (error && this.#scope.spaceId === getCurrentSpaceId()) complain(error);
    return false;
  }

  #set(change: Partial<ReviewDetailVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
