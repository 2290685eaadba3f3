// The review workflow and the listing, for plugins of every kind.
import {
  type ListingResult,
  mapListingResult,
  mapReviewPolicy,
  mapReviewRequest,
  type PluginRelation,
  type ReviewPolicy,
  type ReviewRequest,
  type WireListingResult,
  type WireReviewPolicy,
  type WireReviewRequest,
} from '../records/reviews';
import type { ReviewStatus } from '../records/vocabulary';
import type { RequestScope } from './marketRequest';
import { type CursorPage, cursorToPage, nextCursorOf } from './paging';
import { withReviewInvalidation } from './reviewChanges';
import { request, requestEnvelope } from './skillRequest';

/** "space": what waits for the space's reviewers; "mine": what the user submitted. */
export type ReviewListMode = 'space' | 'mine';

export interface ReviewListOptions extends RequestScope {
  status?: ReviewStatus;
  /**
   * Counts from 1; 0, a negative number or none at all gives the first page.
   */
  page?: number;
  /**
   * When absent, the service chooses. The next cursor is then worked out with the size its reply
   * names, or else with 20.
   */
  pageSize?: number;
}

/**
 * Optional fields that are absent drop out of the JSON, so the service can tell them from empty
 * ones.
 */
export interface ReviewRequestInput {
  pluginId: string;
  version: string;
  changelog: string;
  parseTaskId?: string;
  manifestJson?: unknown;
  pluginJson?: unknown;
  relations?: readonly PluginRelation[];
}

export interface PublishInput {
  pluginId: string;
  version?: string;
  changelog?: string;
}

const REQUESTS = '/plugins/review_requests';

/**
 * With 100 to a page and a total of 250, page 1 leads to "2", since 100 < 250, and page 3 to null,
 * since 300 is not. An empty page doesn't end the list by itself.
 */
export async function listReviewRequests(
  mode: ReviewListMode,
  { status, page, pageSize, ...scope }: ReviewListOptions = {},
): Promise<CursorPage<ReviewRequest>> {
  const asked = { page: cursorToPage(page), size: pageSize };
  const query = { mode, status, page: asked.page, page_size: pageSize };
  // After the filters are taken out, `scope` holds just the signal and the space, which belong to
  // the request and not to its query.
  const { data, pagination } = await requestEnvelope<WireReviewRequest[] | null>({ path: REQUESTS, query, ...scope });
  const items = (data ?? []).map(mapReviewRequest);
  const nextCursor = nextCursorOf(pagination, asked, items.length);
  // Without a total from the service, the items of this page are counted instead.
  return { items, nextCursor, total: pagination?.total ?? items.length };
}

export async function getReviewRequest(reviewId: string, scope?: RequestScope): Promise<ReviewRequest> {
  return mapReviewRequest(await request<WireReviewRequest>({ path: pathOf(reviewId), ...scope }));
}

/** Its status is "approved" when the space's automatic review has approved it at once. */
export const createReviewRequest = withReviewInvalidation(
  async (input: ReviewRequestInput, scope?: RequestScope): Promise<ReviewRequest> => {
    // The `?.` keeps two cases apart: without `relations` the field is left out, while an empty
    // list is sent as an empty list.
    const body = {
      plugin_id: input.pluginId,
      version: input.version,
      changelog: input.changelog,
      parse_task_id: input.parseTaskId,
      manifest_json: input.manifestJson,
      plugin_json: input.pluginJson,
      relations: input.relations?.map((relation) => ({
        target_plugin_id: relation.targetPluginId,
        relation_type: relation.relationType,
        sort_order: relation.sortOrder,
        relation_id: relation.relationId,
        data: relation.data,
      })),
    };
    return mapReviewRequest(await request<WireReviewRequest>({ method: 'POST', path: REQUESTS, body, ...scope }));
  },
);

/**
 * The wrapper tells the subscribers of `subscribeReviewsChanged` once the request is over, also
 * when it failed. A mounted `ReviewRequests` then reads its list again, so callers needn't refresh
 * it.
 */
export const approveReview = withReviewInvalidation(async (reviewId: string, scope?: RequestScope): Promise<void> => {
  await request({ method: 'POST', path: `${pathOf(reviewId)}/approve`, ...scope });
});

export const rejectReview = withReviewInvalidation(
  async (reviewId: string, reason: string, scope?: RequestScope): Promise<void> => {
    // The reason is sent even when it is empty, unlike that of `delistPlugin`.
    await request({ method: 'POST', path: `${pathOf(reviewId)}/reject`, body: { reason }, ...scope });
  },
);

/** For the applicant, who withdraws the request. */
export const cancelReview = withReviewInvalidation(async (reviewId: string, scope?: RequestScope): Promise<void> => {
  await request({ method: 'POST', path: `${pathOf(reviewId)}/cancel`, ...scope });
});

/**
 * An empty version or changelog counts as absent: `{ pluginId: 'a', version: '' }` sends only
 * `plugin_id`.
 */
export const publishPlugin = withReviewInvalidation(
  ({ pluginId, version, changelog }: PublishInput, scope?: RequestScope): Promise<ListingResult> =>
    changeListing(
      'publish',
      { plugin_id: pluginId, version: version || undefined, changelog: changelog || undefined },
      scope,
    ),
);

/**
 * The reason defaults to the empty text, which is then left out of the body, so passing '' is the
 * way to give a scope without a reason.
 */
export const delistPlugin = withReviewInvalidation(
  (pluginId: string, reason = '', scope?: RequestScope): Promise<ListingResult> =>
    changeListing('delist', { plugin_id: pluginId, reason: reason || undefined }, scope),
);

/**
 * Doesn't announce the change itself. Whatever calls it has to be wrapped in
 * `withReviewInvalidation`, as both callers are, or open lists would keep their old state.
 */
async function changeListing(deed: 'publish' | 'delist', body: unknown, scope?: RequestScope): Promise<ListingResult> {
  return mapListingResult(
    await request<WireListingResult>({ method: 'POST', path: `/plugins/${deed}`, body, ...scope }),
  );
}

const POLICY = '/plugin_review_policies';

export async function getReviewPolicy(scope?: RequestScope): Promise<ReviewPolicy> {
  return mapReviewPolicy(await request<WireReviewPolicy>({ path: POLICY, ...scope }));
}

/**
 * Answers the policy from the service's reply, so the caller can show it without reading it again.
 */
export async function updateReviewPolicy(enabled: boolean, scope?: RequestScope): Promise<ReviewPolicy> {
  const body = { is_auto_approve_enabled: enabled };
  return mapReviewPolicy(await request<WireReviewPolicy>({ method: 'PATCH', path: POLICY, body, ...scope }));
}

/**
 * Escapes the id so that it stays one segment: "r/1" gives `/plugins/review_requests/r%2F1`, to
 * which the deeds add their own ending.
 */
const pathOf = (reviewId: string): string => `${REQUESTS}/${encodeURIComponent(reviewId)}`;
