/*
 * Keeps the review queue: one paged list per status, the open tab, the dialog and the action under
 * way. Mounting subscribes to the lists and to changes of space, then loads through `#reset`. The
 * getters derive what is shown from the snapshots of the open tab's lists and store nothing
 * themselves. Actions go through `#run`, which sends, refreshes the lists and only then frees the
 * queue for the next one. `#context` ties an action to the space and the mounting it began in.
 */
import { beginDeed } from '@/framework/controls/deed';
import { PagedList, type PagedListState } from '@/framework/requests/pagedList';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import { getCurrentSpaceId, type RequestScope } from '../client/marketRequest';
import { approveReview, delistPlugin, listReviewRequests, rejectReview } from '../client/reviewApi';
import { messageOf } from '../client/skillRequest';
import type { ReviewRequest } from '../records/reviews';
import { HANDLED_STATUSES, type ReviewStatus, STATUSES } from '../records/vocabulary';

const PAGE_SIZE = 20;

export type QueueTab = 'pending' | 'handled';

type Dialog = { kind: 'detail' | 'reject' | 'delist'; request: ReviewRequest };

const QUEUE_API = { approveReview, delistPlugin, listReviewRequests, rejectReview };

/**
 * What members ask the space to publish, and what became of it. Each status is a list of its own, so the processed tab
 * has three that page and fail apart.
 */
export class ReviewQueueVM extends ProviderListener {
  tab: QueueTab = 'pending';
  dialog?: Dialog;
  /** The request that an action is about. Until the lists are fresh again no other begins. */
  busyId?: string;
  /** Why the last action failed. */
  error = '';

  readonly #api: typeof QUEUE_API;
  readonly #lists = new Map(STATUSES.map((status) => [status, new PagedList<ReviewRequest>(({ id }) => id)]));
  /** Another one after each change of space: nothing of the one before may show in the next. */
  #context = Symbol();
  #removals: (() => void)[] = [];

  constructor(api = QUEUE_API) {
    super();
    this.#api = api;
  }

  /**
   * The subscriptions come before `#reset`, so that the changes of the first load already reach
   * the listener.
   */
  override didMount(): void {
    this.#removals = [...this.#lists.values()].map((list) => list.subscribe(() => this.notifyListener()));
    this.#removals.push(subscribeSpaceEntered(this.#reset));
    this.#reset();
  }

  /**
   * The new context tells a running action that its page is gone, and the emptied `#removals`
   * tells it that this was a departure and not a change of space. The lists are cleared after
   * unsubscribing, so clearing them notifies nobody.
   */
  override didUnMount(): void {
    this.#context = Symbol();
    for (const remove of this.#removals.splice(0)) remove();
    for (const list of this.#lists.values()) list.clear();
  }

  /**
   * The open tab survives a change of space; dialog, running action, error and rows do not.
   */
  readonly #reset = (): void => {
    this.#context = Symbol();
    for (const list of this.#lists.values()) list.clear();
    this.#set({ dialog: undefined, busyId: undefined, error: '' });
    void this.refresh();
  };

  // The lists

  readonly selectTab = (tab: QueueTab): void => {
    this.#set({ tab });
    if (tab === 'handled') void this.#load(HANDLED_STATUSES);
  };

  /** The pending ones are counted on their tab, whichever is open. */
  refresh(): Promise<void> {
    return this.#load(this.tab === 'pending' ? ['pending'] : STATUSES);
  }

  /**
   * The space is read once per load and goes into all pages of it, so a second page can't come
   * from another space than the first.
   */
  async #load(statuses: readonly ReviewStatus[]): Promise<void> {
    const scope = { spaceId: getCurrentSpaceId() };
    await Promise.all(statuses.map((status) => this.#lists.get(status)?.start(this.#pagesOf(status, scope))));
  }

  #pagesOf(status: ReviewStatus, scope: RequestScope) {
    return async (page: number | undefined, signal: AbortSignal) => {
      const options = { status, page, pageSize: PAGE_SIZE, signal, ...scope };
      const { items, nextCursor, total } = await this.#api.listReviewRequests('space', options);
      // A cursor '2' becomes page 2; null or an empty one becomes undefined, which stands for the
      // end of the list.
      return { items, total, next: nextCursor ? Number(nextCursor) : undefined };
    };
  }

  get #shown(): PagedList<ReviewRequest>[] {
    const statuses: readonly ReviewStatus[] = this.tab === 'pending' ? ['pending'] : HANDLED_STATUSES;
    return statuses.flatMap((status) => this.#lists.get(status) ?? []);
  }

  get #states(): PagedListState<ReviewRequest>[] {
    return this.#shown.map((list) => list.getSnapshot());
  }

  /** Of the processed ones the newest first. The service writes all times in one form, which sorts as text. */
  get requests(): readonly ReviewRequest[] {
    // A single list keeps the order in which the service sent it. Several are joined into a new
    // array, so sorting leaves the snapshots untouched: a rejected request of '2026' comes before
    // an approved one of '2025'.
    const [first, ...others] = this.#states;
    if (others.length === 0) return first?.items ?? [];
    return this.#states
      .flatMap(({ items }) => items)
      .sort((a, b) => (a.submittedAt < b.submittedAt ? 1 : a.submittedAt > b.submittedAt ? -1 : 0));
  }

  /**
   * This is the total the service reports, not the number of rows loaded so far, and 0 as long as
   * there is none.
   */
  get pendingCount(): number {
    return this.#lists.get('pending')?.getSnapshot().total ?? 0;
  }

  /**
   * One list still on its first page is enough, even if the others already show rows.
   */
  get isLoading(): boolean {
    return this.#states.some(({ status, step }) => status === 'loading' && step === 'first');
  }

  get isLoadingMore(): boolean {
    return this.#states.some(({ status, step }) => status === 'loading' && step === 'more');
  }

  /**
   * If several lists have failed, the first in the order of the statuses supplies the message.
   */
  get loadError(): string | undefined {
    const failed = this.#states.find(({ status }) => status === 'failed');
    return failed && messageOf(failed.error, t('skillMarket.common.loadFailed'));
  }

  /**
   * Goes ahead only when every shown list is idle. A failed list thus holds back the others too,
   * until `retry` has brought it round.
   */
  readonly loadMore = (): void => {
    if (this.#states.some(({ status }) => status !== 'idle')) return;
    for (const list of this.#shown) void list.loadMore();
  };

  readonly retry = (): void => {
    for (const list of this.#shown) void list.retry();
  };

  // The deeds

  open(kind: Dialog['kind'], request: ReviewRequest): void {
    if (this.busyId === undefined) this.#set({ dialog: { kind, request } });
  }

  readonly closeDialog = (): void => this.#set({ dialog: undefined });

  /**
   * The outcome isn't returned, as no dialog waits for it; a failure shows through `error`.
   */
  approve(request: ReviewRequest): void {
    void this.#run(
      request,
      (scope) => this.#api.approveReview(request.id, scope),
      t('skillMarket.review.actionFailed'),
    );
  }

  /** Both answer why they failed. */
  reject(request: ReviewRequest, reason: string): Promise<string | undefined> {
    const reject = (scope: RequestScope) => this.#api.rejectReview(request.id, reason, scope);
    return this.#run(request, reject, t('skillMarket.review.actionFailed'));
  }

  delist(request: ReviewRequest, reason: string): Promise<string | undefined> {
    const delist = (scope: RequestScope) => this.#api.delistPlugin(request.pluginId, reason, scope);
    return this.#run(request, delist, t('skillMarket.review.delistFailed'));
  }

  /**
   * Carries out one action. The text of a failure is returned and, while the context lasts, also
   * kept in `error`. `busyId` is set before the first await, so a second click in the same moment
   * already finds it.
   */
  async #run(
    request: ReviewRequest,
    act: (scope: RequestScope) => Promise<unknown>,
    failedText: string,
  ): Promise<string | undefined> {
    if (this.busyId !== undefined) return undefined;
    const context = this.#context;
    const spaceId = getCurrentSpaceId();
    this.#set({ busyId: request.id, error: '' });
    const complain = beginDeed('skillMarket.review.actionFailed');
    const error = await act({ spaceId }).then(
      () => undefined,
      (failure: unknown) => messageOf(failure, failedText),
    );
    // The space has changed or the page is gone, so the state now belongs to something else and
    // must not be touched. Only somebody who left the page but is still in the same space is told
    // of the failure.
    if (context !== this.#context) {
      // Who has left the page would take it for done.
      const hasLeft = this.#removals.length === 0 && spaceId === getCurrentSpaceId();
      if (error !== undefined && hasLeft) complain(error);
      return error;
    }
    // After a failure too: somebody else may have decided meanwhile.
    this.#set({ error: error ?? '' });
    // `busyId` stays set during the refresh. Otherwise the row just decided could be acted on
    // again while the old list still shows it as pending.
    await this.refresh();
    // The space may also have changed during the refresh, and then a newer action may own
    // `busyId`.
    if (context !== this.#context) return error;
    // After a failure the dialog stays open, so that the action can be tried again from it.
    this.#set({ busyId: undefined, ...(error === undefined && { dialog: undefined }) });
    return error;
  }

  #set(change: Partial<ReviewQueueVM>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}
