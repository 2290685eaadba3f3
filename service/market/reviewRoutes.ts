/*
 * Serves the listing of plugins in a space: publishing, delisting, review requests with their
 * decisions, and the space's policy on automatic approval. The handlers read the body, leave the
 * changes of state to the functions of `reviews`, and then build the answer from the plugin or
 * review that results. Lists give short review records; the route for a single request adds the
 * content under review.
 */
import { invalid } from '../domain/Refusal';
import { sha256 } from '../domain/secrets';
import { nameOf } from '../domain/users';
import type { Call, RouteSet } from '../http/api';
import type { Fields } from '../http/Fields';
import { SKILL_MD, textIn } from './attachments';
import { compareTexts, pageOfList } from './catalogue';
import { getOwnPlugin, type Plugin, plugins, requireSpaceAdmin, type Viewer, viewerOf } from './plugins';
import { iconAddress, relationRecord } from './records';
import { contentIn, importedContent } from './requestedContent';
import { displayStatusOf, openReviewOf, type Review, reviews } from './reviewStates';
import { approve, cancel, delist, getReview, policyOf, publish, reject, setPolicy, submitVersion } from './reviews';

const MAX_REASON_LENGTH = 1000;
/**
 * In order of preference: the first of these with any text becomes the readme of a review.
 */
const READMES = [SKILL_MD, 'README.md', 'AGENTS.md'];

export function reviewRoutes(market: RouteSet): void {
  market.post('plugins/publish', (call) => {
    const { body } = call;
    // Both may be missing here and then reach `publish` as undefined, whereas a review request
    // must bring a version and a changelog.
    const wanted = { version: body.optionalText('version'), changelog: body.optionalText('changelog') };
    return { data: listingRecord(call, publish(viewerOf(call), body.text('plugin_id'), wanted)) };
  });
  market.post('plugins/delist', (call) => {
    // Delisting works without a reason; rejecting a request demands one.
    const reason = call.body.optionalText('reason', MAX_REASON_LENGTH);
    return { data: listingRecord(call, delist(viewerOf(call), call.body.text('plugin_id'), reason)) };
  });

  market.get('plugins/review_requests', (call) => {
    const viewer = viewerOf(call);
    return pageOfList(listReviews(viewer, call.query), call.query, (review) => reviewRecord(viewer, review));
  });
  market.post('plugins/review_requests', (call) => {
    const { body } = call;
    const viewer = viewerOf(call);
    const plugin = getOwnPlugin(viewer, body.text('plugin_id'));
    // An uploaded package wins over JSON in the body. `body` is passed twice because content and
    // relations both lie at its top here. The plugin serves as the stored content, so what the
    // body leaves out is taken from its present state.
    const content = body.has('parse_task_id') ? importedContent(call, plugin) : contentIn(body, body, plugin);
    const submission = { version: body.text('version'), changelog: body.text('changelog'), content };
    return { data: reviewRecord(viewer, submitVersion(viewer, plugin, submission)) };
  });
  market.get('plugins/review_requests/:id', (call) => {
    const viewer = viewerOf(call);
    const review = getReview(viewer, call.param('id'));
    // Only this route sends the readme, hashes and relations; the list does without them.
    return { data: { ...reviewRecord(viewer, review), ...contentRecord(viewer, review) } };
  });

  market.post('plugins/review_requests/:id/approve', (call) => {
    approve(viewerOf(call), call.param('id'));
    return { data: null };
  });
  market.post('plugins/review_requests/:id/reject', (call) => {
    reject(viewerOf(call), call.param('id'), call.body.text('reason', MAX_REASON_LENGTH));
    return { data: null };
  });
  market.post('plugins/review_requests/:id/cancel', (call) => {
    cancel(viewerOf(call), call.param('id'));
    return { data: null };
  });

  market.get('plugin_review_policies', (call) => ({ data: policyRecord(call) }));
  market.patch('plugin_review_policies', (call) => {
    // Has to come before `setPolicy`: the check inside `policyRecord` would refuse only after the
    // policy had changed.
    requireSpaceAdmin(viewerOf(call));
    const approvesAll = call.body.optionalFlag('is_auto_approve_enabled');
    // A missing flag is refused, not read as "off", so that an incomplete request can't switch
    // approval.
    if (approvesAll === undefined) throw invalid('is_auto_approve_enabled');
    // The flag is a number here and the policy wants a boolean: 1 gives true, 0 gives false.
    setPolicy(call.service, call.spaceId, approvesAll === 1);
    return { data: policyRecord(call) };
  });
}

function policyRecord(call: Call) {
  // The GET route relies on this check, having none of its own.
  requireSpaceAdmin(viewerOf(call));
  const { approvesAll, updatedAt } = policyOf(call.service, call.spaceId);
  return { is_auto_approve_enabled: approvesAll, updated_at: updatedAt };
}

/**
 * Called after the change, so it shows the state that resulted: a `review_id` means that a request
 * is now waiting, and no id that none is.
 */
function listingRecord({ service }: Call, plugin: Plugin) {
  return {
    plugin_id: plugin.id,
    listing_state: plugin.listing,
    display_status: displayStatusOf(service, plugin),
    review_id: openReviewOf(service, plugin)?.id,
  };
}

/** The newest first: those of the whole space for its reviewers, else the caller's own. */
function listReviews(viewer: Viewer, query: Fields): Review[] {
  const { service, uid, spaceId } = viewer;
  const isForSpace = query.optionalText('mode') === 'space';
  // A member who isn't an admin is refused, not quietly given the shorter list of own requests.
  // Any other `mode` gives the caller's own.
  if (isForSpace) requireSpaceAdmin(viewer);
  const status = query.optionalText('status');
  // The sort is stable, so requests with equal times keep the reversed order of the table: A
  // before B there comes out as B, A. Without the reversal such ties would show the earlier entry
  // first. A status that no review has gives an empty list, not a refusal.
  return [...reviews(service).values()]
    .filter((review) => review.spaceId === spaceId && (isForSpace || review.applicantUid === uid))
    .filter((review) => !status || review.status === status)
    .reverse()
    .sort((a, b) => compareTexts(b.submittedAt, a.submittedAt));
}

function reviewRecord(viewer: Viewer, review: Review) {
  const { service } = viewer;
  const { reviewerUid } = review;
  // A decision without a reviewer came from the space's policy and is reported as 'auto'. Pending
  // and canceled requests were never decided, so they get no source.
  const isDecided = review.status === 'approved' || review.status === 'rejected';
  // Name, type and icon come from the review itself, so the record still works once the plugin is
  // deleted; only `plugin_listing_state` is then undefined.
  return {
    review_id: review.id,
    plugin_id: review.pluginId,
    plugin_name: review.pluginName,
    plugin_type: review.pluginType,
    plugin_icon: iconAddress(viewer, review.pluginIcon) || undefined,
    plugin_listing_state: plugins(service).get(review.pluginId)?.listing,
    space_id: review.spaceId,
    target_scope: 'space',
    status: review.status,
    kind: review.kind,
    version: review.version,
    current_version: review.listedVersion,
    changelog: review.changelog,
    applicant_id: review.applicantUid,
    applicant_name: nameOf(service, review.applicantUid),
    reviewer_id: reviewerUid,
    reviewer_name: reviewerUid && nameOf(service, reviewerUid),
    reason: review.reason,
    decision_source: isDecided ? (reviewerUid ? 'manual' : 'auto') : undefined,
    submitted_at: review.submittedAt,
    reviewed_at: review.reviewedAt,
  };
}

function contentRecord({ service }: Viewer, { pluginType, content }: Review) {
  // The other types get undefined instead of an empty list, even if their content holds relations.
  const hasRelations = pluginType === 'expert' || pluginType === 'expert_team';
  // The hashes cover the JSON text, so the same fields in another order give another hash. The
  // relations are those of the review's content, but each target's type is looked up now and is
  // undefined if that plugin is gone.
  return {
    readme_content: READMES.map((path) => textIn(content, path)).find(Boolean),
    manifest_hash: sha256(JSON.stringify(content.manifestJson)),
    plugin_hash: sha256(JSON.stringify(content.pluginJson)),
    frozen_relations: hasRelations
      ? content.relations.map((relation) => ({
          ...relationRecord(relation),
          target_plugin_type: plugins(service).get(relation.targetId)?.type,
        }))
      : undefined,
  };
}
