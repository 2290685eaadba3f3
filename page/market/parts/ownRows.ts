import { t } from '@/framework/text/i18n';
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
    | 'description'
    | 'category'
    | 'version'
    | 'visibility'
    | 'views'
    | 'downloads'
  > {
  /** Names the row and its buttons, where that isn't the shown name. */
  spokenName?: string;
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
  { spokenName, listingState, displayStatus, reviewId, ...plugin }: OwnPlugin,
  review: PluginReviewState | undefined,
  actions: OwnRowActions,
  busy = false,
): MineTableRow {
  const state = resolveReviewRowState(plugin.visibility, listingState, displayStatus, review);
  const openReview = reviewId?.trim() || state.pending?.id.trim();
  const name = spokenName ?? plugin.name;
  const values = { name };
  return {
    ...plugin,
    ariaLabel: name,
    status: state.status,
    rejectReason: state.rejectReason,
    busy,
    onOpen: actions.onOpen,
    onDelete: actions.onDelete,
    deleteAria: t('skillMarket.plugin.ariaDelete', { values }),
    onPublish: state.canPublish ? actions.onPublish : undefined,
    publishAria: t('skillMarket.plugin.ariaPublish', { values }),
    onUpgrade: state.canUpgrade ? actions.onUpgrade : undefined,
    upgradeAria: t('skillMarket.plugin.ariaUpgrade', { values }),
    onCancelReview: state.canCancelReview && openReview ? () => actions.onCancelReview(openReview) : undefined,
    cancelReviewAria: t('skillMarket.plugin.ariaCancelReview', { values }),
    onEdit: state.canEdit ? actions.onEdit : undefined,
    editAria: t('skillMarket.plugin.ariaEdit', { values }),
  };
}
