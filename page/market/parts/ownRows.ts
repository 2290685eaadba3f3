import type { PluginReviewState } from '../records/reviews';
import type { DisplayStatus } from '../records/vocabulary';
import { resolveReviewRowState } from '../rules/rowActions';
import type { ListedPlugin } from './listedPlugin';
import type { MineTableRow } from './MineTable';

/** What the table shows of a plugin of one's own, and what decides on its actions. */
export interface OwnPlugin
  extends Pick<
    MineTableRow,
    | 'id'
    | 'type'
    | 'trackItemType'
    | 'icon'
    | 'name'
    | 'spokenName'
    | 'description'
    | 'category'
    | 'version'
    | 'visibility'
    | 'views'
    | 'downloads'
  > {
  listingState?: string;
  displayStatus?: DisplayStatus;
  reviewId?: string;
}

/** What the records of all kinds say alike. */
export function ownPluginOf(record: Pick<ListedPlugin, 'id' | 'name'> & Partial<ListedPlugin>) {
  const { id, name, category, version, visibility, viewCount: views, installCount: downloads } = record;
  const { listingState, displayStatus, reviewId } = record;
  return { id, name, category, version, visibility, views, downloads, listingState, displayStatus, reviewId };
}

interface OwnRowActions {
  onOpen(): void;
  onDelete(): void;
  onPublish(): void;
  onCancelReview(reviewId: string): void;
  onEdit?: () => void;
  onUpgrade?: () => void;
}

/** The row of a plugin of one's own, with just the actions that its state allows. */
export function toOwnRow(
  { listingState, displayStatus, reviewId, ...plugin }: OwnPlugin,
  review: PluginReviewState | undefined,
  on: OwnRowActions,
  busy = false,
): MineTableRow {
  const state = resolveReviewRowState(plugin.visibility, listingState, displayStatus, review);
  const openReview = reviewId?.trim() || state.pending?.id.trim();
  return {
    ...plugin,
    status: state.status,
    rejectReason: state.rejectReason,
    onOpen: on.onOpen,
    actions: {
      publish: state.canPublish ? on.onPublish : undefined,
      upgrade: state.canUpgrade ? on.onUpgrade : undefined,
      cancelReview: state.canCancelReview && openReview ? () => on.onCancelReview(openReview) : undefined,
      edit: state.canEdit ? on.onEdit : undefined,
      delete: on.onDelete,
    },
    busy,
  };
}
