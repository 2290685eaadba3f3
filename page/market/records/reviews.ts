import type { WireRelation } from './plugins';
import {
  type DisplayStatus,
  type ListingState,
  type ReviewStatus,
  toDisplayStatus,
  toListingState,
} from './vocabulary';

/** A request to list a plugin, or a new version of it, in a space. */
export interface ReviewRequest {
  id: string;
  pluginId: string;
  pluginName: string;
  pluginType: string;
  pluginIconUrl?: string;
  /** The plugin's state now, not at the time of the request. */
  pluginListingState?: ListingState;
  status: ReviewStatus;
  kind: string;
  version: string;
  /** The listed version. */
  currentVersion?: string;
  changelog?: string;
  readmeContent?: string;
  /** As submitted. */
  frozenRelations?: PluginRelation[];
  applicantName: string;
  reviewerName?: string;
  reason?: string;
  submittedAt: string;
  reviewedAt?: string;
}

export interface PluginRelation {
  relationId?: string;
  targetPluginId: string;
  targetPluginType?: string;
  relationType: string;
  sortOrder?: number;
  data?: unknown;
}

/** What publishing and delisting answer. */
export interface ListingResult {
  pluginId: string;
  listingState: ListingState;
  /** "pending_review" when the plugin went to review. */
  displayStatus: DisplayStatus;
  reviewId?: string;
}

export interface ReviewPolicy {
  isAutoApproveEnabled: boolean;
  updatedAt?: string;
}

export interface WireReviewRequest {
  review_id: string;
  plugin_id: string;
  plugin_name?: string;
  plugin_type?: string;
  plugin_icon?: string;
  plugin_listing_state?: string;
  status: ReviewStatus;
  kind: string;
  version: string;
  current_version?: string;
  changelog?: string;
  readme_content?: string;
  frozen_relations?: WireRelation[] | null;
  applicant_name?: string;
  reviewer_name?: string;
  reason?: string;
  submitted_at: string;
  reviewed_at?: string;
}

export function mapReviewRequest(request: WireReviewRequest): ReviewRequest {
  return {
    id: request.review_id,
    pluginId: request.plugin_id,
    pluginName: request.plugin_name ?? '',
    pluginType: request.plugin_type ?? '',
    pluginIconUrl: request.plugin_icon,
    pluginListingState: toListingState(request.plugin_listing_state),
    status: request.status,
    kind: request.kind,
    version: request.version,
    currentVersion: request.current_version,
    changelog: request.changelog,
    readmeContent: request.readme_content,
    frozenRelations: request.frozen_relations?.map(mapRelation),
    applicantName: request.applicant_name ?? '',
    reviewerName: request.reviewer_name,
    reason: request.reason,
    submittedAt: request.submitted_at,
    reviewedAt: request.reviewed_at,
  };
}

function mapRelation(relation: WireRelation): PluginRelation {
  return {
    relationId: relation.relation_id,
    targetPluginId: relation.target_plugin_id,
    targetPluginType: relation.target_plugin_type,
    relationType: relation.relation_type,
    sortOrder: relation.sort_order,
    data: relation.data,
  };
}

export interface WireListingResult {
  plugin_id: string;
  listing_state?: string;
  display_status?: string;
  review_id?: string;
}

export function mapListingResult(result: WireListingResult): ListingResult {
  return {
    pluginId: result.plugin_id,
    listingState: toListingState(result.listing_state) ?? 'draft',
    displayStatus: toDisplayStatus(result.display_status) ?? 'draft',
    ...(result.review_id && { reviewId: result.review_id }),
  };
}

export interface WireReviewPolicy {
  is_auto_approve_enabled: boolean;
  updated_at?: string;
}

export function mapReviewPolicy(policy: WireReviewPolicy): ReviewPolicy {
  const { is_auto_approve_enabled: isAutoApproveEnabled, updated_at: updatedAt } = policy;
  return { isAutoApproveEnabled, ...(updatedAt && { updatedAt }) };
}

/** The requests of one plugin that its owner should know of. */
export interface PluginReviewState {
  pending?: ReviewRequest;
  rejected?: ReviewRequest;
}

/**
 * The first pending and the first rejected request of each plugin, in the order of the list. A pending one hides the
 * rejection before it.
 */
export function deriveSkillReviewState(requests: readonly ReviewRequest[]): Map<string, PluginReviewState> {
  const states = new Map<string, PluginReviewState>();
  for (const request of requests) {
    const state = states.get(request.pluginId) ?? {};
    states.set(request.pluginId, state);
    if (request.status === 'pending') state.pending ??= request;
    if (request.status === 'rejected') state.rejected ??= request;
  }
  for (const state of states.values()) if (state.pending) delete state.rejected;
  return states;
}

/** What the service stores of an asset now, which a request freezes. */
export interface ReviewSnapshot {
  relations: readonly PluginRelation[];
  content: { manifestJson: unknown; pluginJson: unknown };
}
