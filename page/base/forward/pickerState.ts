// What the picker shows and what can be done with it: the same for the page's dialog and for a remote surface.
import type { ForwardItem, GrantRole } from '@/im/services/overlayHost';
import type { ForwardTab } from './filter';

export interface Bot {
  uid: string;
  name: string;
}

export interface ReviewedBot extends Bot {
  selected: boolean;
}

/** The bots of one owner, or those of one target whose owner is unknown. */
export interface BotGroupState {
  uid: string;
  name: string;
  bots: ReviewedBot[];
}

/** Who would be granted access. Empty until it is `ready` for the present selection. */
export interface BotReviewState {
  ready: boolean;
  error: boolean;
  peopleCount: number;
  botCount: number;
  groups: BotGroupState[];
  retry(): void;
  toggleBot(uid: string): void;
}

export interface GrantState {
  canGrant: boolean;
  disabledReason?: string;
  enabled: boolean;
  role: GrantRole;
  /** Known once the review is ready, and only with a group among the targets. */
  targetMemberCount?: number;
  /** Present while the grant is switched on. */
  bots?: BotReviewState;
  onEnabledChange(enabled: boolean): void;
  onRoleChange(role: GrantRole): void;
}

export interface PickerState {
  title?: string;
  /** Those of the tab that match the keyword. */
  items: readonly ForwardItem[];
  /** All candidates, and whatever is selected. */
  allItems: readonly ForwardItem[];
  /** In the order of selection. */
  selectedIDs: readonly string[];
  inputValue: string;
  keyword: string;
  activeTab: ForwardTab;
  loading: boolean;
  loadError: boolean;
  canConfirm: boolean;
  /** This and `botPreview` are present when a document is forwarded. */
  grant?: GrantState;
  /** By the uid of their owner. */
  botPreview?: ReadonlyMap<string, readonly Bot[]>;
  onInputChange(text: string): void;
  onTabChange(tab: ForwardTab): void;
  onToggleSelect(item: ForwardItem): void;
  onItemVisible(item: ForwardItem): void;
  onRetry(): void;
  onConfirm(): void;
  onCancel(): void;
}
