import type { PluginReviewState, ReviewRequest } from '../records/reviews';
import type { DisplayStatus, ListingState, Visibility } from '../records/vocabulary';

/** What the owner may do with a plugin now, and what its row shows of the reviews. Deleting is always allowed. */
export interface ReviewRowState {
  status: DisplayStatus;
  pending?: ReviewRequest;
  rejected?: ReviewRequest;
  rejectReason?: string;
  canEdit: boolean;
  /** What the space has listed takes a new version instead of an edit. */
  canUpgrade: boolean;
  canCancelReview: boolean;
  canPublish: boolean;
}

/** The two states are independent: a listed plugin can be under review with its next version. */
export function resolveReviewRowState(
  visibility: Visibility | string | undefined,
  listingState: ListingState | string | undefined,
  displayStatus: DisplayStatus | undefined,
  { pending, rejected }: PluginReviewState = {},
): ReviewRowState {
  const status = displayStatus ?? 'draft';
  const isPending = status === 'pending_review';
  const isListedInSpace = listingState === 'published' && visibility === 'space';
  return {
    status,
    pending,
    rejected,
    rejectReason: status === 'rejected' ? rejected?.reason : undefined,
    canEdit: !isPending && !isListedInSpace,
    canUpgrade: !isPending && isListedInSpace,
    canCancelReview: isPending,
    canPublish: !isPending && listingState !== 'published',
  };
}
